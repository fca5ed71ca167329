#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <variant>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "PlimCore/Actions/MenuChoice.h"
#include "PlimCore/Admission/Arbiter.h"
#include "PlimCore/Admission/ScreenHold.h"
#include "PlimCore/Admission/YesBook.h"
#include "PlimCore/Files/LeavingFile.h"
#include "PlimCore/Session/AgentWindows.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimCore/Session/Lanes.h"
#include "PlimCore/Shell/ShellJob.h"

namespace PlimCore {

class SecretFilter;

/// The one place where an action that an agent or the person wants is admitted, put in order and carried out. Any
/// thread may call; a call returns when its action was carried out or turned away.
///
/// The road of an action: it is admitted, the person is asked when it needs them, it waits for its turn in its lane, is
/// admitted again, its secrets are put in, and it is performed.
class SessionCore {
 public:
  /// What the core works with; all of it lives longer than the core.
  struct Services {
    InputSink& sink;
    ActionLog& log;
    Confirmer& confirmer;
    YesBook& yeses;
    const TimeSource& clock;
    Activity& activity;
    SecretFilter& filter;
    std::function<AgentSettings()> settings;         ///< the person's present choices; the arbiter's own when missing
    std::function<void(const HumanTouch&)> touched;  ///< told of each action of the person once it has run
    std::function<void()> stopped = {};              ///< told when the person has stopped agents
  };

  struct Request {
    Action action;
    Actor by;
    std::optional<std::string> app;    ///< in which it acts, or the tab of the agent browser; missing when nobody knows
    std::optional<std::string> inApp;  ///< for which its input is and no other
    bool endsApp = false;              ///< it closes the only window of the application
    std::optional<std::string> summary;  ///< the agent's account of what it is for
    Environment environment;             ///< more variables for a shell command
    bool goesOn = false;  ///< from the agent's last step there, and so in no other window than that led to
    std::optional<MenuChoice> chosen = {};  ///< the item of a menu, where it chooses one
    std::optional<LeavingFile> file = {};   ///< that it lets out

    /// The application in which it acts, as far as anybody knows.
    const std::optional<std::string>& workplace() const { return app ? app : inApp; }
    KeyMeaning meaning() const { return chosen ? chosen->meaning() : meaningOf(action); }
    bool isAtScreen() const;
  };

  struct ShellAnswer {
    Admission admission;
    std::optional<ShellOutput> output;  ///< present when the command was started
  };

  SessionCore(Arbiter arbiter, Services services);
  ~SessionCore();

  /// Throws LaneBusy, and what the secret filter and the sink throw.
  Admission submit(const Request& request);
  /// For the log: somebody who tried again and again while another agent had the screen tries no more. The tries
  /// themselves leave nothing there.
  void gaveUp(const Request& request, const Admission& busy);
  /// Runs a shell command and waits a while for its end. One that still runs then is kept, and the output names it. So
  /// is one whose end nobody may have heard of. Throws as `submit` does.
  ShellAnswer shell(const Request& request);
  /// Waits for the end of a kept command, or stops it. Missing when the actor has no such command; one that has ended
  /// is forgotten.
  std::optional<ShellOutput> shellJob(const std::string& id, const Actor& by, bool stops);

  /// A command whose end its agent has not read; its call may still be under way.
  struct OpenJob {
    std::string id;
    std::string command;
    double seconds = 0;  ///< since it began
    bool running = false;
  };
  /// Those of the actor's credential, oldest first. With `tells` the agent reads of them and may come for each, so they
  /// stay until then.
  std::vector<OpenJob> shellJobs(const Actor& by, bool tells = true);

  /// The person used the keyboard or pointer just now.
  void noteHumanInput(HandUse what = HandUse::picks);
  /// Whether they did so a moment ago.
  bool isPersonActive() const;
  /// While stopped, no action of an agent is admitted. What is under way ends, with all commands.
  void stopAgents(bool stopped);
  bool agentsStopped() const;
  /// Asked to stop when the person stops agents after this.
  std::stop_token stopOfAgents() const;
  /// Whether an agent works the screen, or did so when that many seconds had still to pass. A moment after it counts
  /// too: what it did may only then have its effect.
  bool isAgentAtScreen(double ago = 0) const;
  /// The terminals into which agents have put something, as `InputSink::terminalOf` names them.
  std::set<int64_t> agentsTerminals() const;

  ShellMode shellMode(AgentDoor door) const { return ShellAccess::mode(door, settings().shell); }
  BrowserSettings browserSettings() const { return settings().browser; }
  /// Why nothing of the kind is done for the actor, whatever the person says; missing when they can be asked.
  std::optional<Admission> refusal(const Request& request);
  /// Where the action would land.
  std::optional<SignInPlace> place(const Action& action, const std::optional<std::string>& inApp);

 private:
  struct Decision {
    Admission admission;
    double at = 0;
    bool forSecrets = false;                  ///< it needs a yes for nothing but its secrets
    bool quietly = false;                     ///< the person has the keyboard and pointer, and it can do without
    std::stop_token stopped = {};             ///< asked to stop when the person stops agents after this
    std::optional<std::string> command = {};  ///< that it starts beside the shell, when the person is to see it

    bool needsYes() const { return admission.as<Admission::NeedsConfirmation>() != nullptr; }
  };

  /// The person's yes. It is good for one run of what they were asked about.
  struct Yes : YesBook::Yes {
    bool secretsOnly = false;  ///< an earlier approval of the secrets, which says nothing about the rest

    bool covers(const Decision& decision) const {
      const Action::Shell* read = to.action.as<Action::Shell>();
      return (!secretsOnly || decision.forSecrets) &&
             (!decision.command || (read && read->command == *decision.command));
    }
  };
  /// A yes, or how the action ends without one.
  using Answer = std::variant<Yes, Admission>;

  struct Done {
    Admission admission;
    std::shared_ptr<ShellJob> job;
  };

  struct KeptJob {
    std::string id;
    Actor owner;
    std::shared_ptr<ShellJob> job;
    std::string command;
    double since = 0;
    bool inCall = true;   ///< the call that began it goes on
    bool isTold = false;  ///< its agent has read of it elsewhere than in that call's answer
  };

  Done carryOut(const Request& request);
  Done inTurn(const Request& request, std::optional<Yes> yes);
  Done run(const Request& request, std::optional<Yes> yes);
  Done runForPerson(const Request& request, const Lanes::Turn& turn);
  std::shared_ptr<ShellJob> perform(const Request& request, bool quietly, const std::optional<Yes>& yes);
  class InApp;
  void notePasted(const Request& request);
  std::shared_ptr<ShellJob> performUnless(const std::stop_token& stopped, const Request& request, bool quietly,
                                          const std::optional<Yes>& yes);
  Decision decide(const Request& request, const std::optional<Yes>& yes = std::nullopt);
  Done ended(const Request& request, Admission outcome, double at);

  Answer ask(const Request& request, const Decision& decision);
  std::optional<SignInPlace> placeOnCard(const Request& request);
  bool isWhereAsked(const Request& request, const Yes& yes);
  void keepUnused(std::optional<Yes> yes);

  void record(const Request& request, const Admission& outcome, double at,
              const std::optional<std::string>& failure = {});
  void noteWait(const Lanes::Lane& lane, double waited) const;
  std::string keep(const Request& request, std::shared_ptr<ShellJob> job, double since);
  void leave(const std::string& id, bool isUnread);
  std::shared_ptr<ShellJob> makeRoom(const Actor& owner) HOLDING(monitor_);
  AgentSettings settings() const;

  const Services services_;
  const CorePolicy& policy_;
  Lanes lanes_;
  mutable Base::Monitor monitor_;
  Arbiter arbiter_ GUARDED_BY(monitor_);
  ScreenHold screen_ GUARDED_BY(monitor_);
  std::stop_source underWay_ GUARDED_BY(monitor_);  // of all that agents do, until they are stopped
  std::set<int64_t> terminals_ GUARDED_BY(monitor_);
  AgentWindows windows_ GUARDED_BY(monitor_);
  std::vector<KeptJob> jobs_ GUARDED_BY(monitor_);  // oldest first
};

}  // namespace PlimCore
