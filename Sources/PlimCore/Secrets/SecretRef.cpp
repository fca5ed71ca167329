#include "PlimCore/Secrets/SecretRef.h"

#include <algorithm>
#include <optional>

namespace PlimCore {
namespace {

constexpr std::pair<SecretRef::Kind, std::string_view> openings[] = {{SecretRef::Kind::seen, "{{secret:"},
                                                                     {SecretRef::Kind::named, "{{vault:"},
                                                                     {SecretRef::Kind::account, "{{account:"},
                                                                     {SecretRef::Kind::oneTime, "{{totp:"},
                                                                     {SecretRef::Kind::given, "{{given:"}};

bool isSmall(char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); }

bool isID(std::string_view text) {
  auto fits = [](char c) { return isSmall(c) || (c >= 'A' && c <= 'Z') || c == '-' || c == '_' || c == '.'; };
  return !text.empty() && text.size() <= SecretRef::maxName && std::ranges::all_of(text, fits);
}

/// The reference that begins there, with its length.
std::optional<std::pair<size_t, SecretRef>> beginning(std::string_view text) {
  for (const auto& [kind, opening] : openings) {
    if (!text.starts_with(opening)) continue;
    size_t end = text.find("}}", opening.size());
    if (end == std::string_view::npos) return std::nullopt;
    std::string_view inner = text.substr(opening.size(), end - opening.size());
    bool byID = kind == SecretRef::Kind::seen || kind == SecretRef::Kind::given;
    if (!(byID ? isID(inner) : SecretRef::isName(inner))) return std::nullopt;
    return std::pair(end + 2, SecretRef{kind, std::string(inner)});
  }
  return std::nullopt;
}

}  // namespace

std::string SecretRef::description() const {
  auto opening = std::ranges::find(openings, kind, &std::pair<Kind, std::string_view>::first);
  return std::string(opening->second) + text + "}}";
}

std::vector<std::pair<Base::Range, SecretRef>> SecretRef::all(std::string_view text) {
  std::vector<std::pair<Base::Range, SecretRef>> found;
  for (size_t at = text.find("{{"); at != std::string_view::npos; at = text.find("{{", at)) {
    if (auto ref = beginning(text.substr(at))) {
      found.push_back({{at, at + ref->first}, std::move(ref->second)});
      at += ref->first;
    } else {
      at++;
    }
  }
  return found;
}

bool SecretRef::isOneRef(std::string_view text) {
  const auto refs = all(text);
  return refs.size() == 1 && refs.front().first.size() == text.size();
}

bool SecretRef::isName(std::string_view text) {
  auto fits = [](char c) { return isSmall(c) || c == '-' || c == '_' || c == '.'; };
  return !text.empty() && text.size() <= maxName && isSmall(text.front()) && std::ranges::all_of(text, fits);
}

}  // namespace PlimCore
