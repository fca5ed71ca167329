#include <string_view>

#include "Base/Text/Text.h"
#include "PlimMCP/Calls/CallHistory.h"

namespace PlimMCP {
namespace {

constexpr std::string_view usage =
    "plim history [runs|tools|calls] [hours=N] [tool=NAME] [failed=true] [run=N]\n"
    "  runs   one agent's calls without a long pause, newest first: calls, failures, finds that matched nothing, "
    "screenshots, the same failure again, time in plim, the detours plim took\n"
    "  tools  each tool: calls, failures by code, p50 and p90 milliseconds\n"
    "  calls  each call with its code, reason, time and steps; run=N is the Nth run of runs";

[[noreturn]] void refuse(const std::string& message) { throw CommandUsage(message); }
[[noreturn]] void refuseWithUsage(const std::string& message) { refuse(message + "\n" + std::string(usage)); }

void set(CallHistoryAsk& ask, const std::string& name, const std::string& value) {
  if (name == "hours") {
    ask.hours = Base::decimalNumber(value).value_or(0);
    if (!(ask.hours > 0)) refuse("hours is a number above 0, not " + value);
  } else if (name == "tool") {
    ask.tool = value;
  } else if (name == "failed") {
    std::string word = Base::lower(value);
    ask.failed = word == "true" || word == "yes" || word == "1";
  } else if (name == "run") {
    ask.run = Base::wholeNumber(value);
    if (ask.run.value_or(0) < 1) refuse("run is 1 or more, not " + value);
    ask.view = CallHistoryAsk::View::calls;
  } else {
    refuseWithUsage("plim history takes hours, tool, failed and run, not " + name);
  }
}

}  // namespace

CallHistoryAsk CallHistoryAsk::parse(const std::vector<std::string>& words) {
  CallHistoryAsk ask;
  for (const std::string& word : words) {
    bool first = &word == &words.front();
    if (first && (word == "help" || word == "-h" || word == "--help")) refuse(std::string(usage));
    std::optional<View> view = first ? Base::fromText<View>(word) : std::nullopt;
    if (view) {
      ask.view = *view;
      continue;
    }
    size_t from = std::min(word.find_first_not_of('='), word.size());
    size_t equals = word.find('=', from);
    if (equals == std::string::npos || equals + 1 == word.size()) {
      refuseWithUsage(word + ": plim history takes name=value");
    }
    set(ask, word.substr(from, equals - from), word.substr(equals + 1));
  }
  return ask;
}

}  // namespace PlimMCP
