#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Base/Files/JSONFile.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/SharedWork.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Records/OpenAsks.h"
#include "PlimMCP/HandoffDoor/HandoffRequest.h"

namespace PlimMCP {

/// The moves that the person is asked about. An ask outlives the request that opened it, and its answer is kept until
/// the asker has come for it; a host that starts again knows none of them. Any thread may call.
class HandoffAsks {
 public:
  enum class State {
    asked,
    moved,
    refused,   ///< by the person
    timedOut,  ///< nobody answered
    failed,    ///< the person approved, and the move did not happen
    withdrawn  ///< by the asker
  };

  struct Ask {
    std::string id;
    std::string owner;  ///< the id of the hand-off key that asked
    Handoff::Request request;
    double expiresAt = 0;  ///< since 1970; so long it can be answered
    std::optional<int64_t> card = {};
    std::optional<PlimCore::AgentSession> wakes = {};  ///< that hears of the answer from the approval queue
    State state = State::asked;
    std::optional<double> endedAt = {};
    std::string result = {};  ///< the body of the answer that the move gave
    int status = 0;           ///< and its status
    bool delivered = false;   ///< the asker had the outcome
  };

  enum class Found {
    opened,   ///< a new ask
    pending,  ///< this very request is asked already
    ended     ///< and answered, but the asker did not come for it yet
  };
  struct Opening {
    Found found;
    std::string id;
  };

  /// Where a restart of the host looks for what it would forget.
  using OpenFile = Base::JSONFile<std::vector<PlimCore::OpenAsk>>;

  /// Both clocks outlive the book, which keeps what has ended for `keep` seconds.
  HandoffAsks(const Base::Clock& clock, const Base::WallClock& wall, double keep, std::optional<OpenFile> file = {});
  ~HandoffAsks();

  /// The ask of this key for that request; a new one lives for so many seconds.
  Opening open(const std::string& owner, const Handoff::Request& request, double life);
  /// Whether that would find one.
  bool carries(const std::string& owner, const Handoff::Request& request);
  std::optional<Ask> ask(const std::string& id, const std::string& owner);
  /// Those that wait for their answer.
  std::vector<Ask> open();

  /// The person has the card. False when the ask has ended before.
  bool raised(const std::string& id, int64_t card, double expiresAt, std::optional<PlimCore::AgentSession> wakes);
  /// The person approved. Only after a true answer the secret may move; the ask cannot be taken back from then on.
  bool begin(const std::string& id);
  struct Outcome {
    State state;
    std::string result = {};
    int status = 0;
  };
  void end(const std::string& id, Outcome outcome);
  /// The asker takes it back. False when it has ended or the secret is on its way.
  bool withdraw(const std::string& id);
  /// The asker has the outcome.
  void took(const std::string& id);

  /// Somebody who waits for the answer within a request.
  class Attending {
   public:
    Attending(HandoffAsks& asks, std::string id) : asks_(asks), id_(std::move(id)) { asks_.count(id_, 1); }
    ~Attending() { asks_.count(id_, -1); }
    Attending(const Attending&) = delete;
    Attending& operator=(const Attending&) = delete;
    /// Until the ask has ended, for no more than so many seconds.
    void wait(double seconds) { asks_.wait(id_, seconds); }

   private:
    HandoffAsks& asks_;
    const std::string id_;
  };
  bool isAttended(const std::string& id);

 private:
  struct Entry {
    Ask ask;
    std::optional<double> opened = {};  // when its card came up
    bool moving = false;
    int attending = 0;
  };
  using Hold = Base::Monitor::Hold;

  void count(const std::string& id, int change);
  void wait(const std::string& id, double seconds);

  Entry* find(const std::string& id) HOLDING(monitor_);
  Entry* uncollected(const std::string& owner, const Handoff::Request& request) HOLDING(monitor_);
  bool finish(Hold& hold, Entry& entry, Outcome outcome) HOLDING(monitor_);
  void prune() HOLDING(monitor_);
  std::vector<PlimCore::OpenAsk> openAsks();
  void publish();

  const Base::Clock& clock_;
  const Base::WallClock& wall_;
  const double keep_;
  const std::optional<OpenFile> file_;
  Base::Monitor monitor_;
  std::map<std::string, Entry> asks_ GUARDED_BY(monitor_);
  struct Wish {};
  Base::SharedWork<Wish> publishing_;
  std::vector<PlimCore::OpenAsk> published_;  // what the file holds; of who publishes alone
};
constexpr auto textsOf(HandoffAsks::State) {
  using enum HandoffAsks::State;
  return Base::texts<HandoffAsks::State>({{asked, "asked"},
                                          {moved, "moved"},
                                          {refused, "refused"},
                                          {timedOut, "timed_out"},
                                          {failed, "failed"},
                                          {withdrawn, "withdrawn"}});
}

}  // namespace PlimMCP
