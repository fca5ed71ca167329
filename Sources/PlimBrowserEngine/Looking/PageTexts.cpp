#include "PlimBrowserEngine/Looking/PageTexts.h"

#include <algorithm>

#include "Base/Time/Clock.h"
#include "PlimCore/Secrets/SecretFilter.h"

namespace PlimBrowserEngine {

using PlimCore::CoveredText;

namespace {

/// A page may show late what a step did.
constexpr double effectTime = 5;

std::vector<Base::Range> hiddenIn(const PlimCore::SecretFilter& filter, std::string_view text,
                                  const PlimCore::TextPlace& at) {
  return filter.spans(text, PlimCore::TextSource::element("AXTextArea", at));
}

}  // namespace

void PageTexts::step(const std::string& tab, std::string written, bool chooses) {
  constexpr size_t most = 100;
  Base::Monitor::Hold hold(monitor_);
  written_.add(written);
  if (tabs_.size() >= most && !tabs_.contains(tab)) tabs_.clear();
  Tab& it = tabs_[tab];
  it.steppedAt = Base::monotonicClock().now();
  for (auto& [field, opened] : it.opened) opened.written += written;
  it.written = std::move(written);
  it.chooses = chooses;
}

bool PageTexts::isOpened(const std::string& tab, const PageNode& field, std::string_view text,
                         const PlimCore::TextPlace& at) {
  constexpr size_t most = 1000;
  std::vector<Base::Range> hidden = hiddenIn(filter_, text, at);
  Base::Monitor::Hold hold(monitor_);
  CoveredText now(text, written_.others(text, std::move(hidden)));
  Tab& it = tabs_[tab];
  const auto before = it.texts.find(field);
  if (before == it.texts.end()) {
    if (it.texts.size() >= most) it.texts.clear();
    if (now.holdsAny()) it.texts.emplace(field, std::move(now));
    return false;
  }
  const bool isStep = Base::monotonicClock().now() < it.steppedAt + effectTime;
  const bool isOther = it.chooses && before->second.isReplacedBy(now);
  if (isStep && !isOther && before->second.isOpenedBy(now, it.written)) {
    if (before->second.isLeftOpenIn(now, it.written)) it.opened.try_emplace(field, Opened{before->second, it.written});
    return true;
  }
  before->second.become(std::move(now));
  return false;
}

std::vector<PageNode> PageTexts::fields(const std::string& tab) const {
  std::vector<PageNode> fields;
  Base::Monitor::Hold hold(monitor_);
  const auto found = tabs_.find(tab);
  if (found == tabs_.end()) return fields;
  for (const auto& [field, text] : found->second.texts) fields.push_back(field);
  return fields;
}

std::vector<PageNode> PageTexts::leftOpen(const std::string& tab) const {
  std::vector<PageNode> fields;
  Base::Monitor::Hold hold(monitor_);
  const auto found = tabs_.find(tab);
  if (found == tabs_.end()) return fields;
  for (const auto& [field, opened] : found->second.opened) fields.push_back(field);
  return fields;
}

bool PageTexts::isLeftOpen(const std::string& tab, const PageNode& field, const std::optional<std::string>& text,
                           const PlimCore::TextPlace& at) {
  std::vector<Base::Range> hidden = text ? hiddenIn(filter_, *text, at) : std::vector<Base::Range>();
  Base::Monitor::Hold hold(monitor_);
  std::map<PageNode, Opened>& all = tabs_[tab].opened;
  const auto its = all.find(field);
  if (its == all.end()) return false;
  const bool isOpen =
      text && its->second.before.isLeftOpenIn({*text, written_.others(*text, std::move(hidden))}, its->second.written);
  if (!isOpen) all.erase(its);
  return isOpen;
}

bool PageTexts::isPartOfValue(const std::string& before, const std::string& copied, const std::string& behind,
                              const PlimCore::TextPlace& at) const {
  const std::string whole = before + copied + behind;
  const size_t from = before.size(), to = from + copied.size();
  return std::ranges::any_of(hiddenIn(filter_, whole, at), [&](const Base::Range& each) {
    return from < each.to && to > each.from && (from > each.from || to < each.to);
  });
}

}  // namespace PlimBrowserEngine
