#include "PlimBrowserEngine/Looking/PageTexts.h"

#include <algorithm>

#include "Base/Time/Clock.h"
#include "PlimCore/Secrets/SecretFilter.h"

namespace PlimBrowserEngine {

using PlimCore::CoveredText;

namespace {

std::vector<Base::Range> hiddenIn(const PlimCore::SecretFilter& filter, std::string_view text,
                                  const PlimCore::TextPlace& at) {
  return filter.spans(text, PlimCore::TextSource::element("AXTextArea", at));
}

}  // namespace

CoveredText PageTexts::covered(std::string_view text, const PlimCore::TextPlace& at) {
  return book_.covered(text, hiddenIn(filter_, text, at));
}

std::vector<PageNode> PageTexts::in(const std::string& tab, const std::vector<Field>& all) {
  std::vector<PageNode> fields;
  for (const auto& [its, field] : all) {
    if (its == tab) fields.push_back(field);
  }
  return fields;
}

void PageTexts::step(const std::string& tab, std::string written, bool chooses) {
  constexpr size_t most = 100;
  book_.step(written, [&](const Field& each) { return each.first == tab; });
  Base::Monitor::Hold hold(monitor_);
  if (steps_.size() >= most && !steps_.contains(tab)) {
    steps_.clear();
    book_.forget([](const Field&) { return true; });
  }
  steps_[tab] = {Base::monotonicClock().now(), std::move(written), chooses};
}

bool PageTexts::isOpened(const std::string& tab, const PageNode& field, std::string_view text,
                         const PlimCore::TextPlace& at) {
  const Field its(tab, field);
  CoveredText now = covered(text, at);
  const std::optional<CoveredText> before = book_.last(its);
  Step step;
  {
    Base::Monitor::Hold hold(monitor_);
    step = steps_[tab];
  }
  const bool isStep = Base::monotonicClock().now() < step.at + PlimCore::effectTime;
  if (before && isStep && book_.isOpened(its, *before, now, step.written, step.chooses)) return true;
  book_.remember(its, std::move(now));
  return false;
}

bool PageTexts::isLeftOpen(const std::string& tab, const PageNode& field, const std::optional<std::string>& text,
                           const PlimCore::TextPlace& at) {
  return book_.isLeftOpen({tab, field}, text ? std::optional(covered(*text, at)) : std::nullopt);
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
