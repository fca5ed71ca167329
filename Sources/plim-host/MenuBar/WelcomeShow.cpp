#include "plim-host/MenuBar/WelcomeShow.h"

#include <algorithm>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "Base/Text/URL.h"
#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Texts/StreamedText.h"

namespace plim_host {
namespace {

using PlimCore::Action;
using PlimCore::Admission;
using PlimWords::phrase;

constexpr double shortestPause = 0.2;

/// How long to wait before the same step may go through; missing when it never will.
std::optional<double> heldFor(const Admission& verdict, const Base::Clock& clock) {
  if (auto* paused = verdict.as<Admission::PausedForHuman>()) return paused->until - clock.now();
  if (auto* busy = verdict.as<Admission::ScreenBusy>()) return busy->freeIn;
  return std::nullopt;
}

const PlimCore::Actor& performer() {
  static const PlimCore::Actor actor = PlimCore::Actor::agent(PlimCore::AgentDoor::local, "plim 시연");
  return actor;
}

}  // namespace

void WelcomeShow::begin() {
  const std::string token = Base::randomUUID();
  {
    Base::Monitor::Hold hold(monitor_);
    token_ = Token{token, services_.clock.now() + services_.policy.welcomeShowLife};
  }
  work_.start([=, this] { browse("t=" + token); });
}

void WelcomeShow::opened(const std::string& address) {
  const std::optional<Base::URL> url = Base::URL::parse(address);
  if (!url || url->scheme != "plim" || url->host != "show") return;
  const auto fields = Base::formFields(url->query.value_or(""));
  const auto token = std::ranges::find(fields, "t", &std::pair<std::string, std::string>::first);
  if (token == fields.end() || !takes(token->second)) {
    return services_.log("welcome show: refused (no token, an old one, or no host)");
  }
  work_.start([this] { run(); });
}

/// Once; a wrong one leaves the right one as it was.
bool WelcomeShow::takes(const std::string& token) {
  Base::Monitor::Hold hold(monitor_);
  if (!token_ || token_->value != token || services_.clock.now() > token_->until) return false;
  token_.reset();
  return true;
}

std::vector<WelcomeShow::Step> WelcomeShow::steps(const std::string& editor) const {
  const PlimCore::Policy& policy = services_.policy;
  auto said = [&](const PlimWords::Phrase& phrase) { return say(phrase, services_.lang); };
  const std::string greet = said(phrase("인사를 써요"));
  std::vector<Step> steps = {
      {{Action::OpenApp{editor}}, said(phrase("메모 앱을 열어요")), policy.welcomeShowPause},
      {{Action::Key{{"n", {"cmd"}}}}, said(phrase("새 메모를 만들어요")), policy.welcomeShowPause},
      {{Action::Type{said(phrase("안녕하세요!"))}}, greet, policy.welcomeShowPause}};
  const std::string rest = said(
      phrase(" 이 메모는 plim가 혼자 썼어요.\n\n폰으로 보고 있었다면, 방금 본 그대로 Claude나 ChatGPT도 이 Mac을 쓸 "
             "수 있어요. 앱을 열고, 쓰고, 누르고, 정리하고."));
  double wait = policy.welcomeTypeBreath;
  for (std::string_view piece : PlimCore::StreamedText::pieces(rest, policy.welcomeTypePiece)) {
    const Action action =
        piece == "\n" ? Action{Action::Key{{"return", {}}}} : Action{Action::Type{std::string(piece)}};
    steps.push_back({action, greet, std::exchange(wait, policy.welcomeTypeGap)});
  }
  return steps;
}

void WelcomeShow::run() {
  const std::optional<std::string> editor = services_.editor();
  if (!editor) services_.log("welcome show: no program opens plain text");
  const bool finished = editor && write(*editor);
  Base::pause(services_.clock, 2 * services_.policy.welcomeShowPause);
  const std::optional<std::string> door = services_.door();
  browse("step=claude" + std::string(finished ? "" : "&shown=no") +
         (door ? "&door=" + Base::percentEncoded(*door) : ""));
}

bool WelcomeShow::write(const std::string& editor) {
  return std::ranges::all_of(steps(editor), [&](const Step& step) {
    return Base::pause(services_.clock, step.wait) && perform(step, editor);
  });
}

bool WelcomeShow::perform(const Step& step, const std::string& editor) {
  const PlimCore::Policy& policy = services_.policy;
  const std::string what = "welcome show " + std::string(Base::textOf(step.action.name()));
  const bool isInput = step.action.as<Action::Type>() || step.action.as<Action::Key>();
  PlimCore::SessionCore::Request request{.action = step.action, .by = performer(), .summary = step.summary};
  if (isInput) request.inApp = editor;
  for (int64_t tries = 0; tries < policy.welcomeShowTries; tries++) {
    try {
      const Admission verdict = services_.core.submit(request);
      if (verdict.allows()) return true;
      const std::optional<double> held = heldFor(verdict, services_.clock);
      if (!held) {
        services_.log(what + ": not allowed");
        return false;
      }
      if (!Base::pause(services_.clock, std::max(*held, shortestPause))) return false;
    } catch (const PlimCore::FocusChanged& changed) {
      if (changed.typed > 0) {
        services_.log(what + ": " + changed.what());
        return false;
      }
      services_.log(what + ": " + changed.actual.value_or("no app") + " in front, not " + editor +
                    "; asking it forward");
      bringForward(editor);
    } catch (const std::exception& error) {
      services_.log(what + ": " + error.what());
      return false;
    }
  }
  services_.log(what + ": gave up after " + std::to_string(policy.welcomeShowTries) + " tries");
  return false;
}

void WelcomeShow::bringForward(const std::string& editor) {
  try {
    services_.core.submit({.action = {Action::FocusApp{editor}},
                           .by = performer(),
                           .summary = say(phrase("메모 앱을 앞으로 가져와요"), services_.lang)});
  } catch (const std::exception&) {
    // The next try of the step tells.
  }
  Base::pause(services_.clock, services_.policy.welcomeShowPause);
}

void WelcomeShow::browse(const std::string& query) {
  std::optional<Base::URL> page = Base::URL::parse(services_.policy.welcomePage);
  if (!page || !Base::isSetUp(services_.policy.welcomePage)) return;
  page->query = query;
  services_.browse(page->text());
}

}  // namespace plim_host
