#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// Scheme, host and port of a web page. The host is never empty and as browsers write it: in lower case, without a dot
/// at its end, and "xn--…" for letters beyond ASCII.
struct WebOrigin {
  enum class Scheme { https, http };

  Scheme scheme = Scheme::https;
  std::string host;
  std::optional<int> port;  ///< missing when it is the scheme's own

  /// As a person or an agent types it: https is assumed where no scheme stands. Nothing when it is no web address.
  static std::optional<WebOrigin> of(std::string_view address);
  std::string text() const;

  auto operator<=>(const WebOrigin&) const = default;
};
constexpr auto textsOf(WebOrigin::Scheme) {
  return Base::texts<WebOrigin::Scheme>({{WebOrigin::Scheme::https, "https"}, {WebOrigin::Scheme::http, "http"}});
}

}  // namespace PlimCore
