#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Base {

/// An address in its parts, as written: nothing is decoded, folded or resolved. The host has its brackets taken off.
struct URL {
  std::string scheme;  ///< lower case; empty for a relative address
  std::optional<std::string> user;
  std::optional<std::string> password;
  std::optional<std::string> host;
  std::optional<int> port;
  std::string path;
  std::optional<std::string> query;
  std::optional<std::string> fragment;

  /// Nothing when the text is no address: white space or controls in it, a wrong port, an open bracket, an empty text.
  static std::optional<URL> parse(std::string_view text);
  std::string text() const;
  /// The whole address that this one means on a page of another (RFC 3986, section 5.2).
  URL resolved(const URL& page) const;

  bool operator==(const URL&) const = default;
};

/// An internationalised host name as the network and browsers write it, "xn--…"; missing when it has no such form, as a
/// name in ASCII.
std::optional<std::string> asciiHost(std::string_view host);
/// The same name in its own letters, for looking it up: others can look just like it.
std::string lettersOfHost(std::string_view host);

/// The fields of a query or a form body in their order, decoded ("+" is a space). A name without "=" has an empty
/// value, as has one whose value does not decode; what has no name is left out.
std::vector<std::pair<std::string, std::string>> formFields(std::string_view text);

/// Whether the name of a host means the machine that asks.
bool isThisMachine(std::string_view host);
/// Whether somebody runs what the address, or the name of a host, leads to: nobody can have a name under ".example".
bool isSetUp(std::string_view address);

}  // namespace Base
