// The program "plim-chrome": a browser starts it when the extension in the person's browser wants something of the
// host. It takes messages from its standard input and gives some on its standard output, framed as browsers do. The
// first one decides: what a page asks for, a passkey or a login, is answered, and that is all; {"hands": true}, which
// no page can say, begins a relay that lasts as long as the browser wants it.

#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <utility>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Base/Time/Clock.h"
#include "PlimFill/Fill/ChromeMessages.h"
#include "PlimFill/Fill/FillLine.h"
#include "System/Processes/Programs.h"

namespace {

using PlimFill::ChromeAnswer, PlimFill::ChromeAsk, PlimFill::ChromeFill, PlimFill::FillAsk, PlimFill::FillList,
    PlimFill::FillReply;
namespace FillLine = PlimFill::FillLine;
namespace NativeMessage = PlimFill::NativeMessage;

constexpr int64_t longestMessage = 0xFFFFF;
constexpr double nextTry = 5;  // seconds after the host could not be reached

void note(const std::string& text) { std::fprintf(stderr, "plim-chrome: %s\n", text.c_str()); }

/// Only the machine's own administrator can have put the browser where it is.
bool startedByBrowser() {
  const Base::Path browser = System::programOf(getppid());
  const std::string name = browser.filename();
  struct stat folder {};
  return (name == "chrome" || name == "chromium") && stat(browser.parent_path().c_str(), &folder) == 0 &&
         folder.st_uid == 0 && (folder.st_mode & (S_IWGRP | S_IWOTH)) == 0;
}

std::string taken(size_t count) {
  std::string bytes(count, '\0');
  bytes.resize(std::fread(bytes.data(), 1, count, stdin));
  return bytes;
}

/// Missing when the browser has ended the conversation.
std::optional<std::string> nextMessage() {
  const std::optional<int64_t> length = NativeMessage::length(taken(4));
  if (!length || *length < 1 || *length > longestMessage) return std::nullopt;
  return taken(size_t(*length));
}

void give(const std::string& message) {
  const std::string frame = NativeMessage::frame(message);
  std::fwrite(frame.data(), 1, frame.size(), stdout);
  std::fflush(stdout);
}

std::optional<Base::JSON> parsed(const std::string& message) {
  try {
    return Base::JSON::parse(message);
  } catch (const Base::JSONError&) {
    return std::nullopt;
  }
}

/// What there is for a page, as the host lists it. Where it lists nothing, `instead` is the answer.
std::optional<FillList> listed(const std::optional<FillAsk>& ask, ChromeAnswer& instead) {
  instead = ChromeAnswer::nothing();
  if (!ask) return std::nullopt;
  FillReply offered = FillLine::ask(*ask);
  if (auto* list = std::get_if<FillReply::List>(&offered.value)) return std::move(list->list);
  if (const auto* refused = std::get_if<FillReply::Refused>(&offered.value)) instead = {.refused = refused->why};
  return std::nullopt;
}

ChromeAnswer answer(const ChromeAsk& ask) {
  ChromeAnswer instead;
  const std::optional<FillList> list = listed(ask.listAsk(), instead);
  if (!list) return instead;
  if (ask.lists || (list->passkeys.size() > 1 && !ask.chosen)) return ChromeAnswer::passkeysOf(*list);
  std::optional<FillAsk> sign = ask.signAsk(*list);
  if (!sign) return ChromeAnswer::nothing();
  std::get<FillAsk::Web>(sign->value).opened = System::isStartedBy(getppid(), "plim-host");
  return ChromeAnswer::of(FillLine::ask(*sign));
}

ChromeAnswer answer(const ChromeFill& ask) {
  ChromeAnswer instead;
  const std::optional<FillList> list = listed(ask.listAsk(), instead);
  if (!list) return instead;
  if (ask.isList()) return ChromeAnswer::loginsOf(*list);
  const std::optional<FillAsk> secret = ask.secretAsk(*list);
  return secret ? ask.answerOf(FillLine::ask(*secret)) : ChromeAnswer::nothing();
}

/// Hands the host what the extension says of the agents' tabs. The end of it is the end of the program.
[[noreturn]] void passReports() {
  while (const std::optional<std::string> message = nextMessage()) {
    const std::optional<Base::JSON> json = parsed(*message);
    const Base::JSON* report = json ? (*json)["plimDone"] : nullptr;
    if (!report) continue;
    try {
      FillLine::chromeTab(report->encoded());
    } catch (const FillLine::Unreachable& error) {
      note(std::string("chromeTab: ") + error.what());
    }
  }
  std::_Exit(0);
}

[[noreturn]] void relayHands() {
  const Base::Task reports("reports", passReports);
  int64_t seen = -1;
  while (true) {
    try {
      const PlimCore::HandsBatch batch = FillLine::hands(seen);
      for (const Base::Data& event : batch.events) give(NativeMessage::handsLine(event.bytes));
      seen = batch.seq;
    } catch (const FillLine::Unreachable& error) {
      note(std::string("hands: ") + error.what());
      // All that the next host says is new, and what this one said counts no more.
      if (std::exchange(seen, 0) != 0) give(R"({"plimAnew":true})");
      // A newer host knows only the program that took the place of this one, and the browser starts that.
      if (!System::runs(getpid(), System::companion("plim-chrome"))) std::_Exit(0);
      Base::pause(Base::monotonicClock(), nextTry);
    }
  }
}

ChromeAnswer answerTo(const std::optional<Base::JSON>& message) {
  try {
    if (!message) return ChromeAnswer::nothing();
    if ((*message)["fill"]) return answer(Base::fromJSON<ChromeFill>(*message));
    return answer(Base::fromJSON<ChromeAsk>(*message));
  } catch (const Base::JSONError&) {
    return ChromeAnswer::nothing();
  } catch (const FillLine::Unreachable& error) {
    note(error.what());
    return {.none = true, .away = true};
  }
}

}  // namespace

int main() {
  if (!startedByBrowser()) {
    note("only Chrome starts this");
    return 1;
  }
  const std::optional<std::string> first = nextMessage();
  const std::optional<Base::JSON> message = first ? parsed(*first) : std::nullopt;
  const Base::JSON* hands = message ? (*message)["hands"] : nullptr;
  if (hands && *hands == Base::JSON(true) && !(*message)["origin"]) relayHands();
  // Once the page is closed nobody waits for the answer, and the owner is asked no more.
  const Base::Task page("page", [] {
    while (nextMessage()) {
    }
    std::_Exit(0);
  });
  give(Base::toJSON(answerTo(message)).encoded());
  std::_Exit(0);  // the browser may leave the conversation open
}
