#include "PlimFill/Fill/FillLine.h"

#include "Base/Text/Text.h"
#include "System/Net/Stream.h"
#include "System/Processes/Programs.h"

namespace PlimFill {
namespace {

using System::companion;
using System::LocalLine;

constexpr std::string_view otherBuilds = "plim.app and its extension are from different builds";
constexpr std::string_view toAsk = "ask", forHands = "hands", ofChromeTab = "chromeTab";

std::string call(std::string_view method, std::string bytes) {
  try {
    return LocalLine::call(std::string(FillLine::service),
                           [](pid_t host) { return System::runs(host, companion("plim-host")); },
                           {std::string(method), std::move(bytes)});
  } catch (const System::NetError& error) {
    throw FillLine::Unreachable(error.what());
  }
}

template <class Answer>
Answer read(const std::string& bytes, const std::string& what) {
  try {
    return Base::fromJSON<Answer>(Base::JSON::parse(bytes));
  } catch (const std::exception& error) {
    throw FillLine::Unreachable(what + " cannot read (" + error.what() + "); " + std::string(otherBuilds));
  }
}

bool isForPage(pid_t caller) { return System::runs(caller, companion("plim-chrome")); }

/// Both give their answer to whoever started them, which must not be an agent: a browser that an agent's command runs
/// is the agent's.
bool mayCall(pid_t caller) {
  const bool isKnown = isForPage(caller) || System::runs(caller, companion("plim-autofill"));
  return isKnown && !System::isInAgentShell(caller);
}

FillReply answer(const FillLineListener::Answers& answers, const LocalLine::Call& call) {
  std::optional<FillAsk> ask;
  try {
    ask = Base::fromJSON<FillAsk>(Base::JSON::parse(call.bytes));
  } catch (const std::exception&) {
    return {FillReply::Refused{"plim-host could not read this ask; " + std::string(otherBuilds)}};
  }
  return answers.ask(*ask, isForPage(call.from));
}

}  // namespace

FillReply FillLine::ask(const FillAsk& ask) {
  return read<FillReply>(call(toAsk, Base::toJSON(ask).encoded()), "an answer this extension");
}

PlimCore::HandsBatch FillLine::hands(int64_t after) {
  return read<PlimCore::HandsBatch>(call(forHands, std::to_string(after)), "hands this helper");
}

void FillLine::chromeTab(const std::string& report) { call(ofChromeTab, report); }

FillLineListener::FillLineListener(Answers answers, LocalLine::Log log)
    : line_(
          std::string(FillLine::service), mayCall,
          [answers = std::move(answers)](const LocalLine::Call& call) -> std::string {
            if (call.method == toAsk) return Base::toJSON(answer(answers, call)).encoded();
            if (call.method == forHands) {
              return Base::toJSON(answers.hands(Base::wholeNumber(call.bytes).value_or(-1))).encoded();
            }
            if (call.method == ofChromeTab) answers.chromeTab(call.bytes);
            return {};
          },
          std::move(log)) {}

}  // namespace PlimFill
