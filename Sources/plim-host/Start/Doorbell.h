#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace System {
class LocalLine;
}

namespace plim_host {

/// By it a later start of this program reaches the host that runs with its windows, hands over what it is for, and
/// ends.
class Doorbell {
 public:
  /// Called on a thread of the doorbell; none waits.
  struct Calls {
    std::function<void()> again;                      ///< the same start once more, or another's set-up window shows
    std::function<void()> opened;                     ///< the person opened the application
    std::function<void(const std::string&)> address;  ///< of plim's own kind
  };
  /// `arguments`: those of this host.
  Doorbell(const std::vector<std::string>& arguments, Calls calls);
  ~Doorbell();

  // The other end. False when no host takes it.

  static bool again(const std::vector<std::string>& arguments);
  /// For who shows a set-up window already.
  static bool panel();
  static bool opened();
  static bool address(const std::string& address);

 private:
  std::unique_ptr<System::LocalLine> line_;
};

}  // namespace plim_host
