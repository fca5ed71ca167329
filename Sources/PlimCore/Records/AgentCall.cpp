#include "PlimCore/Records/AgentCall.h"

#include <algorithm>
#include <array>

#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Records/NewestKept.h"

namespace PlimCore {

BASE_FIELDS(CallStep) {
  field("what", it.what);
  field("how", it.how);
  field("detail", it.detail);
  field("ms", it.ms);
}

BASE_FIELDS(AgentCall) {
  field("at", it.at);
  field("door", it.door);
  field("client", it.client);
  field("credential", it.credential);
  field("identity", it.identity);
  field("agent", it.agent);
  field("conv", it.conv);
  field("way", it.way);
  field("tool", it.tool);
  field("code", it.code);
  field("reason", it.reason);
  field("about", it.about);
  field("head", it.head);
  field("summary", it.summary);
  field("app", it.app);
  field("site", it.site);
  field("ms", it.ms);
  field("bytes", it.bytes);
  field("images", it.images);
  field("steps", it.steps);
}

const Base::Bound<std::shared_ptr<CallSteps>> CallSteps::current;
const Base::Bound<CallBudget::Left> CallBudget::left;

std::vector<CallStep> CallSteps::all() const {
  Base::Monitor::Hold hold(monitor_);
  return list_;
}

void CallSteps::add(CallStep step) {
  Base::Monitor::Hold hold(monitor_);
  if (list_.size() < most_) {
    list_.push_back(std::move(step));
  } else if (list_.size() == most_) {
    list_.push_back({"more", "1"});
  } else {
    list_.back().how = std::to_string(Base::wholeNumber(list_.back().how).value_or(0) + 1);
  }
}

void CallSteps::note(CallStep step) {
  if (const std::shared_ptr<CallSteps>* steps = current.get()) (*steps)->add(std::move(step));
}

CallBudget::Left CallBudget::of(double seconds, const Base::Clock& clock) {
  return [&clock, end = clock.now() + seconds] { return end - clock.now(); };
}

const Base::Bound<std::stop_token> CallClient::gone;

bool CallClient::isGone() {
  const std::stop_token* token = gone.get();
  return token && token->stop_requested();
}

double CallBudget::cap(double seconds) {
  const Left* budget = left.get();
  return budget ? std::min(seconds, std::max((*budget)(), 0.0)) : seconds;
}

bool AgentCall::waiting() const {
  constexpr std::array<std::string_view, 5> codes = {"asked", "paused_for_human", "screen_busy", "busy",
                                                     withPersonCode};
  return std::ranges::find(codes, code) != codes.end();
}

bool AgentCall::failed() const { return code != "ok" && !waiting(); }

std::optional<std::string> AgentCall::shortText(const std::optional<std::string>& text, size_t n) {
  if (!text) return std::nullopt;
  std::vector<std::string_view> lines = Base::lines(*text);
  std::erase(lines, std::string_view());
  std::string line = Base::joined(lines, " ");
  std::string_view trimmed = Base::trimmedBlanks(line);
  if (trimmed.empty()) return std::nullopt;
  return Base::shortened(trimmed, n);
}

std::optional<std::string> AgentCall::appOf(const std::optional<std::string>& text) {
  constexpr std::string_view tab = "plim.browser/";
  std::string_view app = text ? Base::trimmedBlanks(*text) : std::string_view();
  if (app.empty()) return std::nullopt;
  if (app.starts_with(tab) && app.size() > tab.size()) return "plim.browser";
  return std::string(Base::first(app, 100));
}

std::optional<std::string> AgentCall::siteOf(const std::optional<std::string>& text) {
  std::optional<Base::URL> url = text ? Base::URL::parse(Base::trimmedBlanks(*text)) : std::nullopt;
  if (!url || !url->host || url->host->empty()) return std::nullopt;
  std::string host = Base::lower(*url->host);
  return std::string(Base::first(host, 100));
}

std::vector<AgentCall> AgentCall::kept(std::vector<AgentCall> calls, double now, double days, size_t most) {
  return newestKept(std::move(calls), now, days, most);
}

}  // namespace PlimCore
