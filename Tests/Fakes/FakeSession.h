#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "Fakes/FakeClock.h"
#include "Fakes/PlainFilter.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/Policy.h"

/// What a session core is given, for tests: nothing of it touches a desktop. Any thread may use them; the functions are
/// set before.

/// Notes what is performed. `onPerform` may wait or throw.
class FakeSink : public PlimCore::InputSink {
 public:
  struct Performed {
    PlimCore::Action action;
    std::string road;  ///< "plain", "quiet", or the application
  };

  void perform(const PlimCore::Action& action) override { add(action, "plain"); }
  void perform(const PlimCore::Action& action, const std::string& inApp) override { add(action, inApp); }
  void performQuietly(const PlimCore::Action& action, const std::optional<std::string>&) override {
    add(action, "quiet");
  }
  std::shared_ptr<PlimCore::ShellJob> startShell(const std::string& command,
                                                 const PlimCore::Environment& environment) override {
    add({PlimCore::Action::Shell{command}}, "shell");
    return onShell ? onShell(command, environment) : std::make_shared<PlimCore::EndedJob>(PlimCore::ShellOutput{});
  }
  std::optional<int64_t> terminalOf(const PlimCore::Action&, const std::optional<std::string>& inApp) override {
    return inApp == "org.terminal" ? std::optional(terminal) : std::nullopt;
  }
  std::optional<std::string> startedBy(const PlimCore::Action&) override { return started; }
  void copy(const std::string& text, const std::string& written) override {
    isCopiedHidden = PlimCore::SecretRef::any(written);
    add({PlimCore::Action::SetClipboard{text}}, "plain");
  }
  bool pastesHidden(const PlimCore::Action&, const PlimCore::KeyMeaning&) override { return isCopiedHidden; }
  void conceal(const PlimCore::Action&, const std::optional<std::string>&) override {
    concealed++;
    if (onConceal) onConceal();
  }
  void endCommands() override { endings++; }
  PlimCore::AppWindows windowsOf(const std::string&) override {
    PlimCore::AppWindows its{.keyboard = window, .all = windows};
    if (window) its.all.try_emplace(*window, PlimCore::AppWindows::never);
    return its;
  }
  std::optional<uint32_t> windowOf(const PlimCore::Action&) override { return aimed; }
  void personDid(PlimCore::HandUse, double at) override {
    if (persons) windows[*persons] = at;
  }
  std::optional<PlimCore::SignInPlace> place(const PlimCore::Action&, const std::optional<std::string>&) override {
    return landing;
  }

  std::vector<Performed> performed() const {
    std::lock_guard hold(lock_);
    return performed_;
  }

  std::function<void(const PlimCore::Action&)> onPerform;
  std::function<void()> onConceal;
  std::function<std::shared_ptr<PlimCore::ShellJob>(const std::string&, const PlimCore::Environment&)> onShell;
  std::optional<PlimCore::SignInPlace> landing;
  std::optional<uint32_t> window;      ///< that has the keyboard
  std::map<uint32_t, double> windows;  ///< of the application, with when the person last did something in them
  std::optional<uint32_t> persons;     ///< where the person works, when that is one of them
  std::optional<std::string> started;  ///< what the next action would start
  std::optional<uint32_t> aimed;       ///< in which the next action's element lies
  static constexpr int64_t terminal = 812;
  std::atomic<int> concealed = 0;  ///< how often a field was
  std::atomic<bool> isCopiedHidden = false;
  std::atomic<int> endings = 0;  ///< how often all commands were ended

 private:
  void add(const PlimCore::Action& action, std::string road) {
    {
      std::lock_guard hold(lock_);
      performed_.push_back({action, std::move(road)});
    }
    if (onPerform) onPerform(action);
  }

  mutable std::mutex lock_;
  std::vector<Performed> performed_;  // guarded by lock_
};

class FakeLog : public PlimCore::ActionLog {
 public:
  struct Entry {
    PlimCore::Action action;
    PlimCore::Admission outcome;
    std::optional<std::string> failure;
  };

  void record(const PlimCore::Action& action, const PlimCore::Actor&, const std::optional<std::string>&,
              const PlimCore::Admission& outcome, const std::optional<std::string>& failure, double) override {
    std::lock_guard hold(lock_);
    entries_.push_back({action, outcome, failure});
  }
  std::vector<Entry> entries() const {
    std::lock_guard hold(lock_);
    return entries_;
  }

 private:
  mutable std::mutex lock_;
  std::vector<Entry> entries_;  // guarded by lock_
};

/// The person with their phone: answers each card with `answer`.
class FakePerson : public PlimCore::Confirmer {
 public:
  PlimCore::Confirmation confirm(const PlimCore::StepQuestion& question, const std::optional<std::string>&) override {
    cards++;
    return answer(question.action);
  }

  std::function<PlimCore::Confirmation(const PlimCore::Action&)> answer = [](const PlimCore::Action&) {
    return PlimCore::Confirmation::yes;
  };
  std::atomic<int> cards = 0;
};

/// Resolves each reference to "VALUE".
class FakeFilter : public PlainFilter {
 public:
  PlimCore::Resolved resolve(const PlimCore::Action& action, const PlimCore::SecretUse& use) override {
    if (auto* agent = use.agent()) leave = agent->leave;
    auto* type = action.as<PlimCore::Action::Type>();
    if (type && PlimCore::carriesSecret(action)) return {{PlimCore::Action::Type{"VALUE"}}, {}};
    return {action, {}};
  }
  bool held(const PlimCore::Action&, const PlimCore::Actor&, const PlaceOf&) override {
    if (onHeld) onHeld();
    return holds;
  }
  std::vector<PlimCore::VaultLeave> leaving(const PlimCore::Action& action, PlimCore::AgentDoor,
                                            const PlaceOf&) override {
    for (const PlimCore::SecretRef& ref : secretRefs(action)) {
      if (ref.text == gone) throw PlimCore::SecretUnknown(ref);
    }
    return leaves;
  }
  void approved(const PlimCore::Action&, const PlimCore::Actor&, const PlaceOf&) override { approvals++; }

  std::string gone;  ///< what a reference names that stands for nothing
  std::atomic<bool> holds = false;
  std::function<void()> onHeld;
  std::vector<PlimCore::VaultLeave> leaves;
  std::atomic<bool> leave = false;  ///< as the last agent's action was resolved
  std::atomic<int> approvals = 0;
};

/// A session core with all of these.
struct FakeSession {
  FakeClock clock;
  PlimCore::Activity activity{clock};
  FakeSink sink;
  FakeLog log;
  FakePerson person;
  FakeFilter filter;
  PlimCore::Policy policy;
  PlimCore::YesBook yeses{clock, policy};
  PlimCore::AgentSettings settings;  ///< changed only while no call runs
  std::vector<PlimCore::HumanTouch> touches;
  PlimCore::SessionCore core{{.policy = policy, .home = "/home/ann"},
                             {.sink = sink,
                              .log = log,
                              .confirmer = person,
                              .yeses = yeses,
                              .clock = clock,
                              .activity = activity,
                              .filter = filter,
                              .settings = [this] { return settings; },
                              .touched = [this](const PlimCore::HumanTouch& touch) { touches.push_back(touch); }}};
};
