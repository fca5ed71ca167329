#include "Base/Text/URL.h"

#include <unicode/idna.h>

#include <algorithm>
#include <memory>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"

namespace Base {
namespace {

bool isScheme(std::string_view text) {
  auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
  return !text.empty() && isLetter(text[0]) && std::ranges::all_of(text, [&](char c) {
    return isLetter(c) || (c >= '0' && c <= '9') || c == '+' || c == '-' || c == '.';
  });
}

/// Reads "user:password@host:port"; false when it is none.
bool readAuthority(std::string_view text, URL& url) {
  if (size_t at = text.rfind('@'); at != std::string_view::npos) {
    std::string_view login = text.substr(0, at);
    size_t colon = login.find(':');
    url.user = std::string(login.substr(0, colon));
    if (colon != std::string_view::npos) url.password = std::string(login.substr(colon + 1));
    text.remove_prefix(at + 1);
  }
  size_t hostEnd;
  if (text.starts_with('[')) {
    size_t close = text.find(']');
    if (close == std::string_view::npos) return false;
    url.host = std::string(text.substr(1, close - 1));
    hostEnd = close + 1;
  } else {
    hostEnd = std::min(text.find(':'), text.size());
    url.host = std::string(text.substr(0, hostEnd));
  }
  std::string_view rest = text.substr(hostEnd);
  if (rest.empty() || rest == ":") return true;
  if (rest[0] != ':' || !std::ranges::all_of(rest.substr(1), [](char c) { return c >= '0' && c <= '9'; })) return false;
  std::optional<int64_t> port = wholeNumber(rest.substr(1));
  if (!port || *port > 65535) return false;
  url.port = static_cast<int>(*port);
  return true;
}

/// The path without "." and "..", as if each part was a folder to go to.
std::string withoutDots(std::string_view path) {
  std::vector<std::string_view> parts;
  const std::vector<std::string_view> given = split(path, '/', true);
  for (std::string_view each : given) {
    if (each == ".." && parts.size() > 1) parts.pop_back();
    if (each != "." && each != "..") parts.push_back(each);
  }
  if (given.back() == "." || given.back() == "..") parts.push_back("");
  return joined(parts, "/");
}

}  // namespace

std::optional<URL> URL::parse(std::string_view text) {
  if (text.empty()) return std::nullopt;
  for (size_t at = 0; at < text.size();) {
    char32_t point = nextCodePoint(text, at);
    if (isWhiteSpace(point) || isControl(point)) return std::nullopt;
  }
  URL url;
  if (size_t hash = text.find('#'); hash != std::string_view::npos) {
    url.fragment = std::string(text.substr(hash + 1));
    text = text.substr(0, hash);
  }
  if (size_t mark = text.find('?'); mark != std::string_view::npos) {
    url.query = std::string(text.substr(mark + 1));
    text = text.substr(0, mark);
  }
  if (size_t colon = text.find(':'); colon != std::string_view::npos && isScheme(text.substr(0, colon))) {
    url.scheme = lower(text.substr(0, colon));
    text.remove_prefix(colon + 1);
  }
  if (text.starts_with("//")) {
    text.remove_prefix(2);
    size_t end = std::min(text.find('/'), text.size());
    if (!readAuthority(text.substr(0, end), url)) return std::nullopt;
    text.remove_prefix(end);
  }
  url.path = std::string(text);
  return url;
}

std::string URL::text() const {
  std::string out = scheme.empty() ? "" : scheme + ":";
  if (host) {
    out += "//";
    if (user) out += *user + (password ? ":" + *password : "") + "@";
    out += host->find(':') == std::string::npos ? *host : "[" + *host + "]";
    if (port) out += ":" + std::to_string(*port);
  }
  out += path;
  if (query) out += "?" + *query;
  if (fragment) out += "#" + *fragment;
  return out;
}

URL URL::resolved(const URL& page) const {
  URL whole = *this;
  if (scheme.empty()) {
    whole.scheme = page.scheme;
    if (!host) {
      whole.user = page.user, whole.password = page.password, whole.host = page.host, whole.port = page.port;
      if (path.empty()) {
        whole.path = page.path;
        if (!query) whole.query = page.query;
      } else if (!path.starts_with('/')) {
        whole.path = page.path.substr(0, page.path.rfind('/') + 1) + path;
        if (!whole.path.starts_with('/')) whole.path.insert(0, "/");
      }
    }
  }
  if (whole.path.starts_with('/')) whole.path = withoutDots(whole.path);
  return whole;
}

namespace {

const icu::IDNA& hostRules() {
  static const std::unique_ptr<const icu::IDNA> rules = [] {
    UErrorCode error = U_ZERO_ERROR;
    return std::unique_ptr<const icu::IDNA>(icu::IDNA::createUTS46Instance(UIDNA_NONTRANSITIONAL_TO_ASCII, error));
  }();
  return *rules;
}

}  // namespace

std::optional<std::string> asciiHost(std::string_view host) {
  if (std::ranges::all_of(host, [](char c) { return static_cast<unsigned char>(c) < 0x80; })) return std::nullopt;
  std::string ascii;
  icu::StringByteSink sink(&ascii);
  icu::IDNAInfo info;
  UErrorCode error = U_ZERO_ERROR;
  hostRules().nameToASCII_UTF8({host.data(), static_cast<int32_t>(host.size())}, sink, info, error);
  if (U_FAILURE(error) || info.hasErrors()) return std::nullopt;
  return ascii;
}

std::string lettersOfHost(std::string_view host) {
  if (host.find("xn--") == host.npos) return std::string(host);
  std::string letters;
  icu::StringByteSink sink(&letters);
  icu::IDNAInfo info;
  UErrorCode error = U_ZERO_ERROR;
  hostRules().nameToUnicodeUTF8({host.data(), static_cast<int32_t>(host.size())}, sink, info, error);
  return U_FAILURE(error) ? std::string(host) : letters;
}

std::vector<std::pair<std::string, std::string>> formFields(std::string_view text) {
  std::vector<std::pair<std::string, std::string>> fields;
  auto decoded = [](std::string_view piece) { return percentDecoded(replaced(piece, "+", " ")).value_or(""); };
  for (std::string_view piece : split(text, '&')) {
    if (piece.starts_with('=')) piece.remove_prefix(1);
    const size_t equals = std::min(piece.find('='), piece.size());
    std::string name = decoded(piece.substr(0, equals));
    if (name.empty()) continue;
    fields.emplace_back(std::move(name), decoded(piece.substr(std::min(equals + 1, piece.size()))));
  }
  return fields;
}

bool isThisMachine(std::string_view host) { return host == "localhost" || host == "127.0.0.1" || host == "::1"; }

bool isSetUp(std::string_view address) {
  const std::optional<URL> url = URL::parse(address);
  std::string host = lower(url && url->host ? *url->host : address);
  if (host.ends_with('.')) host.pop_back();
  return !host.empty() && host != "example" && !host.ends_with(".example");
}

}  // namespace Base
