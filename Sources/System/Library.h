#pragma once

#include <string>

namespace System {

/// A shared library that is loaded when the first of its users is made, so that a program that never needs it neither
/// waits for it nor holds it in memory. It stays for the rest of the program.
class Library {
 public:
  /// Throws std::runtime_error, which names the library, when it is not there.
  explicit Library(const std::string& name);

  /// One of our own, which lie beside the program. Throws too when the program's file was replaced since it started:
  /// the library is then another build's, and would crash it.
  static Library own(const std::string& name);

  /// A function of the library by its name: `library.get<decltype(sws_scale)>("sws_scale")`.
  template <class Function>
  Function* get(const char* name) const {
    return reinterpret_cast<Function*>(find(name));
  }

 private:
  void* find(const char* name) const;

  const std::string name_;
  void* const handle_;
};

}  // namespace System
