#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "PlimMCP/VaultInput/VaultInputError.h"

namespace PlimMCP {

/// Reads an object whose members are all known, each of one kind. Everything else is `badArguments`. It refers to the
/// value that it reads.
class ClosedObject {
 public:
  explicit ClosedObject(const Base::JSON& json);

  /// It has all of the required members, and no others but these.
  void fields(std::initializer_list<std::string_view> required,
              std::initializer_list<std::string_view> optional = {}) const;
  const Base::JSON& operator[](std::string_view key) const;
  bool has(std::string_view key) const { return object_.contains(key); }

  /// A text that says something, as it is.
  const std::string& text(std::string_view key) const;
  /// The name of a kept item.
  const std::string& name(std::string_view key) const;
  const Base::JSON::Array& list(std::string_view key) const;
  ClosedObject object(std::string_view key) const { return ClosedObject((*this)[key]); }
  template <Base::HasTexts E>
  E choice(std::string_view key) const {
    const std::optional<E> found = Base::fromText<E>(text(key));
    if (!found) refuse();
    return *found;
  }
  /// Its member "v" is 1.
  void version() const;

  [[noreturn]] static void refuse() { throw VaultInputError(VaultInputError::Code::badArguments); }

 private:
  const Base::JSON::Object& object_;
};

/// A text that says something.
const std::string& saidIn(const Base::JSON& json);

}  // namespace PlimMCP
