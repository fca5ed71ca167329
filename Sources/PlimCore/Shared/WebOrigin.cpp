#include "PlimCore/Shared/WebOrigin.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/Text/URL.h"

namespace PlimCore {
namespace {

bool isHost(std::string_view text) {
  for (size_t at = 0; at < text.size();) {
    char32_t point = Base::nextCodePoint(text, at);
    if (!Base::isAlphanumeric(point) && point != U'-' && point != U'.' && point != U':') return false;
  }
  return !text.empty();
}

}  // namespace

std::optional<WebOrigin> WebOrigin::of(std::string_view address) {
  std::string whole(Base::trimmed(address));
  if (whole.empty()) return std::nullopt;
  if (whole.find("://") == std::string::npos) whole = "https://" + whole;
  std::optional<Base::URL> url = Base::URL::parse(whole);
  if (!url || !url->host) return std::nullopt;
  std::optional<Scheme> scheme = Base::fromText<Scheme>(url->scheme);
  std::string host = Base::lower(*url->host);
  if (host.ends_with('.')) host.pop_back();
  if (auto ascii = Base::asciiHost(host)) host = *std::move(ascii);
  if (!scheme || !isHost(host)) return std::nullopt;
  std::optional<int> port = url->port;
  if (port == (scheme == Scheme::https ? 443 : 80)) port.reset();
  return WebOrigin{*scheme, std::move(host), port};
}

std::string WebOrigin::text() const {
  Base::URL url;
  url.scheme = Base::textOf(scheme);
  url.host = host;
  url.port = port;
  return url.text();
}

}  // namespace PlimCore
