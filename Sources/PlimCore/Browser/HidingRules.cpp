#include "PlimCore/Browser/HidingRules.h"

#include <unordered_set>

#include "Base/Text/Text.h"

namespace PlimCore {
namespace {

/// Selectors that only an extension of a browser understands, or that would end the rule they are put in.
bool isPlainCSS(std::string_view selector) {
  constexpr std::string_view foreign[] = {":-abp-",   ":has-text(", ":matches-", ":xpath(", ":upward(", ":style(",
                                          ":remove(", "+js(",       "{",         "}",       "/*",       "<"};
  for (std::string_view each : foreign) {
    if (selector.find(each) != std::string_view::npos) return false;
  }
  return !selector.empty();
}

/// Hands the host and each domain above it to `use`.
template <class Use>
void eachDomain(std::string_view host, Use use) {
  while (!host.empty()) {
    use(host);
    size_t dot = host.find('.');
    host = dot == std::string_view::npos ? std::string_view() : host.substr(dot + 1);
  }
}

}  // namespace

HidingRules::HidingRules(std::string_view list) {
  std::unordered_set<std::string_view> never;
  for (std::string_view line : Base::split(list, '\n')) {
    line = Base::trimmed(line);
    const size_t mark = line.find('#');
    if (line.starts_with('!') || mark == std::string_view::npos) continue;
    const std::string_view rest = line.substr(mark);
    const bool allows = rest.starts_with("#@#");
    if (!allows && !rest.starts_with("##")) continue;
    const std::string_view selector = rest.substr(allows ? 3 : 2);
    if (!isPlainCSS(selector)) continue;
    bool onSites = false;
    for (std::string_view name : Base::split(line.substr(0, mark), ',')) {
      const bool except = name.starts_with('~');
      if (except) name.remove_prefix(1);
      (allows || except ? allowed : site)[std::string(name)].emplace_back(selector);
      onSites = onSites || !except;
    }
    if (onSites) continue;
    if (allows) {
      if (mark == 0) never.insert(selector);
    } else {
      generic.emplace_back(selector);
    }
  }
  std::erase_if(generic, [&](const std::string& selector) { return never.contains(selector); });
}

std::string ListNoise::styles(std::string_view host) const {
  std::unordered_set<std::string_view> allowed;
  eachDomain(host, [&](std::string_view domain) {
    if (auto found = rules_->allowed.find(domain); found != rules_->allowed.end()) {
      allowed.insert(found->second.begin(), found->second.end());
    }
  });
  std::string sheet;
  // Each selector has a rule of its own: one that the browser cannot read spoils no other.
  auto hide = [&](const HidingRules::Selectors& selectors) {
    for (const std::string& selector : selectors) {
      if (!allowed.contains(selector)) sheet.append(selector).append("{display:none!important}\n");
    }
  };
  hide(rules_->generic);
  eachDomain(host, [&](std::string_view domain) {
    if (auto found = rules_->site.find(domain); found != rules_->site.end()) hide(found->second);
  });
  return sheet;
}

}  // namespace PlimCore
