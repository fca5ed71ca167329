#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "Base/Random.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "PlimCore/Records/CardAnswers.h"
#include "PlimMCP/Approval/CardDesk.h"
#include "PlimMCP/Approval/CardMirror.h"
#include "PlimMCP/Approval/CardReaches.h"
#include "PlimMCP/Door/HTTPDoor.h"

namespace PlimMCP {

class ToolDoor;
class Grants;
class KeyBook;

/// Asks the person who may come in. Remote agents sign in through a browser (OAuth 2.0 with PKCE), and the person
/// compares a number; those who want an agent key or move a secret get a card, one at a time. Any thread may use it.
class SignIn {
 public:
  using Card = SignInCard;
  using Fields = std::map<std::string, std::string>;
  enum class Verdict { approved, refused, timedOut, nobody };

  /// References and pointers outlive it.
  struct Services {
    const PlimCore::ToolPolicy& policy;
    const Base::Clock& clock;
    const Grants& grants;
    CardDesk& desk;                          ///< where the person is asked
    const KeyBook* agentKeys = nullptr;      ///< null on a host without agent keys
    PlimCore::CardAnswers* cards = nullptr;  ///< the history
    CardMirror* mirror = nullptr;            ///< where cards that move a secret can be answered as well
    /// Whether the device with that key is still the person's. The yes of one that they took off counts no more.
    std::function<bool(const std::string& key)> isPaired = [](const std::string&) { return true; };
  };

  /// What somebody reads who wants to come in while no card would reach the person.
  static constexpr std::string_view nobodyText =
      "nobody can be asked now: no device of the person is connected to this computer. Connect one in plim, then try "
      "again";

  /// The name under which the approval queue answers.
  static constexpr std::string_view queueName = "승인 대기열";

  explicit SignIn(Services services) : services_(std::move(services)) {}
  /// Its cards are asked no more, and nobody hears of them.
  ~SignIn() { services_.desk.forget(this); }

  const PlimCore::ToolPolicy& policy() const { return services_.policy; }
  const KeyBook* agentKeys() const { return services_.agentKeys; }
  const Grants& grants() const { return services_.grants; }
  double now() const { return services_.clock.now(); }
  CardReaches& reaches() { return reaches_; }

  // Signing in.

  /// Answers whatever the door has no route for.
  HTTPResponse respond(const HTTPRequest& request);
  /// The WWW-Authenticate header that shows agents where to sign in; missing when nobody can tell the door's address.
  static std::optional<std::string> challenge(const HTTPRequest& request);
  /// A query or a form; of fields with the same name the last counts.
  static Fields fields(std::string_view text);

  // Cards.

  struct Confirmed {
    Verdict verdict = Verdict::timedOut;
    int64_t card = 0;
    std::optional<std::string> by = {};  ///< the key of the paired device that answered
  };
  /// Waits for the person. The card is withdrawn when the running call is stopped.
  Confirmed confirmed(Card card, PlimCore::CardAsk asked);

  /// How an ask lives on without anybody who waits for it.
  struct Holding {
    std::string by = {};                                     ///< whom the limits count; nobody when empty
    double life = 0;                                         ///< seconds
    std::optional<double> deviceLife = {};                   ///< how long devices show it at most; then only the queue
    std::function<bool()> inRequest = [] { return false; };  ///< whether the asker hears the answer from us
    /// Called once; without a value when nobody answered. `by` is the key of the paired device that did.
    std::function<void(std::optional<bool> approved, const std::optional<std::string>& by)> ended = {};
  };
  struct Held {
    int64_t id = 0;
    double until = 0;
    bool queued = false;  ///< it can be answered in the approval queue
  };
  /// Throws CannotAsk when too many of its asks are open.
  Held hold(Card card, PlimCore::CardAsk asked, Holding how);
  /// Until when an open ask can be answered, as things stand.
  std::optional<double> lastMoment(int64_t id) { return services_.desk.lastMoment(id); }
  /// False when no such ask is open.
  bool withdraw(int64_t id) { return services_.desk.withdraw(id); }
  /// Takes the person's answer to any card; false when nobody waits for it. `by` is the device.
  bool answer(int64_t id, bool approved, const std::optional<std::string>& by) {
    return services_.desk.answer(id, approved ? 1 : 0, {}, by);
  }

  struct KeyAnswer {
    struct Issued {
      std::string id;
      std::string key;
    };
    struct TimedOut {
      int64_t card;
    };
    struct Refused {};
    struct Nobody {};   ///< can be asked now
    struct Off {};      ///< this host has no agent keys
    struct NotKept {};  ///< the approved key could not be stored
    std::variant<Off, Issued, TimedOut, Refused, Nobody, NotKept> value;
  };
  KeyAnswer askKey(const std::string& agent, const AgentKeys::Reach& reach);

 private:
  /// A browser that wants to sign in. Its address tells all of this: nothing is kept of those who wait, however many
  /// come.
  struct Begun {
    Fields fields;        ///< of its first request
    std::string browser;  ///< the cookie of the one that began
    std::string issuer;
    double until = 0;
  };
  /// One whose card is shown, or which was approved.
  struct Ask : Begun {
    int64_t card = 0;
    std::string number;
    double looked = 0;  ///< when the browser came back last
    std::optional<bool> approved = {};
    std::optional<std::string> by = {};  ///< the key of the paired device that answered
  };
  /// A number that the person typed.
  struct Typed {
    std::optional<std::string> by, device;
    double until = 0;
  };
  /// A code that was handed out.
  struct Pending {
    std::string challenge, redirect, client, asker;
    std::optional<std::string> approvedBy = {};
    double until = 0;
    bool isSpent = false;
    bool isCopied = false;   ///< it was shown once more
    std::string grant = {};  ///< that it was exchanged for
  };
  struct Mirrored;
  struct KeyAsk {
    PlimCore::CardAsk asked;
    std::optional<PlimCore::AgentSession> session;
    Holding how;
    std::shared_ptr<Mirrored> mirrored;
  };

  HTTPResponse authorize(const Fields& query, const std::string& issuer, const std::optional<std::string>& browser);
  HTTPResponse wait(const std::string& key, const std::optional<std::string>& browser, PlimWords::Lang lang);
  HTTPResponse exchange(const Fields& form);
  std::string seal(const Begun& begun) const;
  std::optional<Begun> unseal(const std::string& key) const;
  bool ask(Base::Monitor::Hold& hold, const std::string& key, const Begun& begun) HOLDING(monitor_);
  void askForNumber(Base::Monitor::Hold& hold) HOLDING(monitor_);
  void numberEnded(const CardDesk::End& end);
  std::string numberOf(const std::string& key) const;
  std::optional<Typed> typed(const std::string& key) HOLDING(monitor_);
  std::optional<Pending> spend(const std::string& code);
  void noteGrant(const std::string& code, const std::string& grant);
  std::optional<HTTPResponse> refusal(const Fields& query) const;
  bool counts(const std::optional<std::string>& by) const { return !by || services_.isPaired(*by); }

  CardDesk::Asked open(Card card, PlimCore::CardAsk asked, Holding how, bool waits,
                       std::shared_ptr<Mirrored>& mirrored);
  void mirror(int64_t id, const QueuedAsk& ask, const std::optional<PlimCore::AgentSession>& session, Mirrored& there);
  void keyEnded(const KeyAsk& ask, const CardDesk::End& end);
  void signInEnded(const std::string& key, const PlimCore::CardAsk& asked, const CardDesk::End& end);

  void prune() HOLDING(monitor_);
  void noteEnd(const std::string& key, bool isLate) HOLDING(monitor_);
  std::optional<int64_t> place() HOLDING(monitor_);
  bool isCrowded() const HOLDING(monitor_);
  std::string newNumber() const HOLDING(monitor_);
  void noteAnswer(bool approved) HOLDING(monitor_);
  std::string collected(Ask ask) HOLDING(monitor_);

  const Services services_;
  CardReaches reaches_;
  Base::Monitor monitor_;
  const std::string secret_ = Base::randomBytes(32);      // of this run, for the keys in browsers' addresses
  std::map<std::string, Ask> asks_ GUARDED_BY(monitor_);  // by those keys
  std::deque<std::pair<uint64_t, bool>> ended_ GUARDED_BY(monitor_);  // sums of their keys, and whether time ran out
  std::map<std::string, Typed> typed_ GUARDED_BY(monitor_);           // by the number
  int64_t numberCard_ GUARDED_BY(monitor_) = 0;                       // that takes one; 0 without
  double crowdedAt_ GUARDED_BY(monitor_) = -std::numeric_limits<double>::infinity();  // when somebody last had no place
  double numberAfter_ GUARDED_BY(monitor_) = 0;                                       // no such card before
  std::map<std::string, Pending> codes_ GUARDED_BY(monitor_);                         // by code
  int refusals_ GUARDED_BY(monitor_) = 0;       // of sign-ins, since one was approved
  double quietUntil_ GUARDED_BY(monitor_) = 0;  // until then cards of sign-ins wake no phone
  double noneUntil_ GUARDED_BY(monitor_) = 0;   // until then no sign-in gets one
  Base::Tasks mirroring_{"sign-in queue"};
};

/// Lets agents sign in at the door.
void addSignIn(ToolDoor& door, SignIn& signIn);

}  // namespace PlimMCP
