#include "PlimCore/Vault/PublicSuffixes.h"

#include <algorithm>

#include "Base/Files/Files.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"

namespace PlimCore {
namespace {

constexpr const char* systemList = "/usr/share/publicsuffix/public_suffix_list.dat";

/// Services whose customers sign in on subdomains of their own, so that each of these is a site.
constexpr std::string_view signInServices =
    "okta.com oktapreview.com okta-emea.com okta-gov.com okta.mil onelogin.com "
    "auth0.com au.auth0.com ca.auth0.com eu.auth0.com jp.auth0.com uk.auth0.com us.auth0.com";

std::string withoutComments(std::string_view list) {
  std::string rules;
  for (const std::string_view line : Base::lines(list)) {
    if (!line.starts_with("//")) rules.append(line).append("\n");
  }
  return rules;
}

}  // namespace

PublicSuffixes::PublicSuffixes(std::string_view rules) {
  const std::string lower = Base::lower(rules);
  for (const std::string_view rule : Base::words(lower)) {
    add(rule);
    // Browsers name an internationalised host by its form in ASCII.
    if (const auto ascii = Base::asciiHost(rule)) add(*ascii);
  }
}

void PublicSuffixes::add(std::string_view rule) {
  if (rule.starts_with('!')) {
    exceptions_.emplace(rule.substr(1));
  } else if (rule.starts_with("*.")) {
    wild_.emplace(rule.substr(2));
  } else {
    exact_.emplace(rule);
  }
}

const PublicSuffixes& PublicSuffixes::standard() {
  static const PublicSuffixes all = [] {
    const std::optional<std::string> list = Base::readFile(systemList);
    return PublicSuffixes(list ? withoutComments(*list) + std::string(signInServices) : "");
  }();
  return all;
}

std::string PublicSuffixes::registrable(std::string_view host) const {
  std::string name = Base::lower(host);
  if (isAddress(name) || exact_.empty()) return name;
  const std::vector<std::string_view> labels = Base::split(name, '.', true);
  const size_t suffix = suffixLength(labels);
  if (suffix >= labels.size()) return name;
  return name.substr(size_t(labels[labels.size() - suffix - 1].data() - name.data()));
}

size_t PublicSuffixes::suffixLength(const std::vector<std::string_view>& labels) const {
  const std::string name = Base::joined(labels, ".");
  size_t at = 0;
  for (size_t left = labels.size(); left > 0; left--) {
    const std::string tail = name.substr(at);
    at += labels[labels.size() - left].size() + 1;
    if (exceptions_.contains(tail)) return left - 1;
    if (exact_.contains(tail) || (left > 1 && wild_.contains(name.substr(at)))) return left;
  }
  return 1;
}

bool PublicSuffixes::isAddress(std::string_view host) {
  if (host.find(':') != host.npos) return true;
  const std::u32string points = Base::codePoints(host);
  return std::ranges::all_of(points, [](char32_t each) { return each == U'.' || Base::isNumber(each); });
}

}  // namespace PlimCore
