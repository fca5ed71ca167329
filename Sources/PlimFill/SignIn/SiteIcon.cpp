#include "PlimFill/SignIn/SiteIcon.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/Text/URL.h"

namespace PlimFill::SiteIcon {
namespace {

/// Where a text stands, whatever its case; in ASCII, as HTML's own names are.
size_t findName(std::string_view text, std::string_view name, size_t from) {
  const auto isSame = [](char a, char b) { return (a >= 'A' && a <= 'Z' ? a - 'A' + 'a' : a) == b; };
  const auto found = std::search(text.begin() + from, text.end(), name.begin(), name.end(), isSame);
  return found == text.end() ? text.npos : size_t(found - text.begin());
}

bool isSpace(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

struct Icon {
  std::string url;
  int64_t rank = 0;
};

/// What a "link" tag offers; missing when that is no icon.
std::optional<Icon> iconIn(std::string_view tag, const Base::URL& page) {
  const auto rel = attribute("rel", tag), href = attribute("href", tag);
  if (!rel || !href) return std::nullopt;
  const std::string address = Base::replaced(*href, "&amp;", "&");
  const std::optional<Base::URL> reference = Base::URL::parse(Base::trimmedBlanks(address));
  if (!reference) return std::nullopt;
  const Base::URL url = reference->resolved(page);
  if (url.scheme != "https" && url.scheme != "http") return std::nullopt;

  const std::string lower = Base::lower(*rel);
  const std::vector<std::string_view> words = Base::split(lower, ' ');
  const auto says = [&](std::string_view word) { return std::ranges::find(words, word) != words.end(); };
  const bool isTouch = says("apple-touch-icon") || says("apple-touch-icon-precomposed");
  if (!isTouch && !says("icon")) return std::nullopt;
  const bool isDrawing =
      Base::lower(url.path).ends_with(".svg") || Base::lower(attribute("type", tag).value_or("")) == "image/svg+xml";
  const int64_t width = std::min<int64_t>(size(attribute("sizes", tag).value_or("")), 9999);
  return Icon{url.text(), (isDrawing ? 0 : 100'000) + (isTouch ? 10'000 : 0) + width};
}

}  // namespace

std::optional<PlimCore::WebOrigin> origin(const PlimCore::VaultItem& item) {
  if (const PlimCore::Passkey* passkey = item.kind.passkey()) return PlimCore::WebOrigin::of(passkey->site);
  for (const PlimCore::VaultPlace& place : item.places) {
    if (const PlimCore::VaultSite* site = place.site()) return site->origin;
  }
  return std::nullopt;
}

std::vector<std::string> candidates(std::string_view html, const PlimCore::WebOrigin& origin) {
  const std::optional<Base::URL> page = Base::URL::parse(origin.text() + "/");
  if (!page) return {};
  std::vector<Icon> icons;
  for (const std::string_view tag : links(html)) {
    if (std::optional<Icon> icon = iconIn(tag, *page)) icons.push_back(*std::move(icon));
  }
  std::ranges::stable_sort(icons, std::ranges::greater(), &Icon::rank);
  for (const char* usual : {"apple-touch-icon.png", "favicon.ico"}) icons.push_back({page->text() + usual});
  std::vector<std::string> urls;
  for (Icon& icon : icons) {
    if (std::ranges::find(urls, icon.url) == urls.end()) urls.push_back(std::move(icon.url));
  }
  return urls;
}

std::vector<std::string_view> links(std::string_view html) {
  std::vector<std::string_view> tags;
  for (size_t at = findName(html, "<link", 0); at != html.npos; at = findName(html, "<link", at)) {
    const size_t end = html.find('>', at);
    if (end == html.npos) break;
    tags.push_back(html.substr(at, end - at));
    at = end;
  }
  return tags;
}

std::optional<std::string_view> attribute(std::string_view name, std::string_view tag) {
  for (size_t at = findName(tag, name, 0); at != tag.npos; at = findName(tag, name, at)) {
    const bool begins = at == 0 || isSpace(tag[at - 1]);
    at += name.size();
    const size_t equals = tag.find_first_not_of(' ', at);
    if (!begins || equals == tag.npos || tag[equals] != '=') continue;
    const size_t value = tag.find_first_not_of(' ', equals + 1);
    if (value == tag.npos) return std::nullopt;
    const char quote = tag[value];
    if (quote != '"' && quote != '\'') {
      const auto end = std::find_if(tag.begin() + value, tag.end(), isSpace);
      return tag.substr(value, size_t(end - tag.begin()) - value);
    }
    const size_t end = tag.find(quote, value + 1);
    return end == tag.npos ? std::nullopt : std::optional(tag.substr(value + 1, end - value - 1));
  }
  return std::nullopt;
}

int64_t size(std::string_view sizes) {
  int64_t largest = 0;
  const std::string lower = Base::lower(sizes);
  for (const std::string_view each : Base::split(lower, ' ')) {
    const std::vector<std::string_view> sides = Base::split(each, 'x');
    if (!sides.empty()) largest = std::max(largest, Base::wholeNumber(sides[0]).value_or(0));
  }
  return largest;
}

}  // namespace PlimFill::SiteIcon
