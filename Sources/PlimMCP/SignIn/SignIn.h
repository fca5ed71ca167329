#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "PlimCore/Records/CardAnswers.h"
#include "PlimMCP/Approval/CardMirror.h"
#include "PlimMCP/Approval/CardReaches.h"
#include "PlimMCP/Approval/SignInCard.h"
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
  enum class Verdict { approved, refused, timedOut };

  /// References and pointers outlive it. The functions return at once and call nothing of it.
  struct Services {
    const PlimCore::ToolPolicy& policy;
    const Base::Clock& clock;
    const Grants& grants;
    std::function<void(const Card&)> show;   ///< puts a card on the person's devices
    std::function<void(int64_t id)> gone;    ///< takes it off
    const KeyBook* agentKeys = nullptr;      ///< null on a host without agent keys
    PlimCore::CardAnswers* cards = nullptr;  ///< the history
    CardMirror* mirror = nullptr;            ///< where cards that move a secret can be answered as well
    /// Whether somebody has the cards that are shown. Missing: always.
    std::function<bool()> isSeen = {};
    int64_t first = 1;  ///< the number of the first card; no earlier run has reached it
  };

  /// What somebody reads who wants to come in while no card would reach the person.
  static constexpr std::string_view nobodyText =
      "nobody can be asked now: no device of the person is connected to this Mac. Connect one in plim, then try again";

  /// The name under which the approval queue answers.
  static constexpr std::string_view queueName = "승인 대기열";

  explicit SignIn(Services services);

  const PlimCore::ToolPolicy& policy() const { return services_.policy; }
  const KeyBook* agentKeys() const { return services_.agentKeys; }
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
  };
  /// Waits for the person. The card is withdrawn when the running call is stopped.
  Confirmed confirmed(Card card, PlimCore::CardAsk asked);

  /// How an ask lives on without anybody who waits for it.
  struct Holding {
    double life = 0;                                         ///< seconds
    std::optional<double> deviceLife = {};                   ///< how long devices show it at most; then only the queue
    std::function<bool()> inRequest = [] { return false; };  ///< whether the asker hears the answer from us
    std::function<void(std::optional<bool> approved)> ended =
        {};  ///< called once; without a value when nobody answered
  };
  struct Held {
    int64_t id = 0;
    double until = 0;
    bool queued = false;  ///< it can be answered in the approval queue
  };
  Held hold(Card card, PlimCore::CardAsk asked, Holding how);
  /// False when no such ask is open.
  bool withdraw(int64_t id);
  /// Takes the person's answer to any card; false when nobody waits for it. `by` is the device.
  bool answer(int64_t id, bool approved, const std::optional<std::string>& by);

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
  /// A browser that waits.
  struct Ask {
    int64_t id = 0;
    std::string number;
    Fields fields;        ///< of its first request
    std::string browser;  ///< the cookie of the one that began
    std::string issuer;
    double until = 0;
    std::optional<bool> approved = {};
  };
  /// A code that was handed out.
  struct Pending {
    std::string challenge, redirect, client, asker;
    double until = 0;
  };
  struct Mirrored;
  struct KeyAsk {
    PlimCore::CardAsk asked;
    Card card;
    Holding how;
    double until = 0;
    std::shared_ptr<Mirrored> mirrored;
    bool shown = false;    ///< devices have it now
    bool reached = false;  ///< and had it at any time
    double leaves = 0;     ///< when they drop it or did
  };

  bool isSeen() const { return !services_.isSeen || services_.isSeen(); }
  HTTPResponse authorize(const Fields& query, const std::string& issuer);
  HTTPResponse wait(const std::string& key, const std::optional<std::string>& browser);
  HTTPResponse exchange(const Fields& form);
  std::optional<HTTPResponse> refusal(const Fields& query) const;

  Held open(Card card, PlimCore::CardAsk asked, Holding how, std::shared_ptr<Mirrored>& mirrored);
  void mirror(int64_t id, const QueuedAsk& ask, const std::optional<PlimCore::AgentSession>& session, Mirrored& there);
  void finish(KeyAsk ask, CardMirror::End end, std::optional<bool> approved, const std::optional<std::string>& by);
  void keepTime();

  // Called with the monitor held.
  int64_t takeNumber();
  void prune();
  std::string collected(Ask ask);
  bool answerSignIn(int64_t id, bool approved, const std::optional<std::string>& by);
  void advance();
  std::optional<KeyAsk> take(int64_t id, bool offDevices);
  static double endOf(const KeyAsk& ask);
  std::vector<KeyAsk> takeOver(double now);
  double nextMoment() const;

  const Services services_;
  CardReaches reaches_;
  Base::Monitor monitor_;                 // guards all below
  std::map<std::string, Ask> asks_;       // by the key in the browser's address
  std::map<std::string, Pending> codes_;  // by code
  std::map<int64_t, KeyAsk> keyAsks_;
  std::deque<int64_t> line_;  // asks that no device has shown, oldest first
  int64_t next_;
  Base::Tasks mirroring_{"sign-in queue"};
  Base::Task time_;  // ends first
};

/// Lets agents sign in at the door.
void addSignIn(ToolDoor& door, SignIn& signIn);

}  // namespace PlimMCP
