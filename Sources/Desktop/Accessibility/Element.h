#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace Desktop {

/// One thing in another program's windows: a window, a button, a field. Cheap to copy; equal when it is the same thing.
/// It names that thing for as long as it exists and does not keep it alive.
class Element {
 public:
  /// Names nothing.
  Element() = default;
  /// As the accessibility bus names it: the program's name there and the object's path.
  Element(std::string_view program, std::string_view path);

  explicit operator bool() const { return name_ != nullptr; }
  const std::string& program() const;
  const std::string& path() const;
  /// The same number for as long as the element lives, to be kept in texts that are compared later.
  uint64_t hash() const { return name_ ? name_->hash : 0; }
  bool operator==(const Element& other) const;

 private:
  struct Name {
    std::string program, path;
    uint64_t hash;
  };
  std::shared_ptr<const Name> name_;
};

}  // namespace Desktop

template <>
struct std::hash<Desktop::Element> {
  size_t operator()(const Desktop::Element& element) const { return element.hash(); }
};
