#pragma once

#include <map>
#include <set>
#include <string>
#include <utility>

#include "PlimBrowserEngine/Pipe/Connection.h"

namespace PlimBrowserEngine {

/// What the scripts of a page ask of servers in an agent's step. What those say to it is a part of what the step did.
/// Times are those of the monotonic clock.
class ServerTalk {
 public:
  static constexpr double longest = 8;  ///< seconds that all answers of a step are waited for

  void beginStep();
  /// The events of the browser whose names begin with "Network."; true when it is waited for something else now.
  bool heard(const Connection::Event& event, double now);
  /// When the last answer is no longer waited for; 0 when none is.
  double until() const;
  /// One answer often leads to the next question, which counts anew.
  void countAnew() { reads_.clear(); }
  /// The step was waited for until `now`, and would have been until `most`.
  void endStep(double now, double most);
  /// Another page has come.
  void forget() { requests_.clear(); }

  /// Whether what the last step sent has no answer yet; told once.
  bool isUnanswered() { return std::exchange(unanswered_, false); }
  /// Whether what it had the page ask for has not come yet; told once.
  bool isReading() { return std::exchange(reading_, false); }

 private:
  struct Request {
    std::string address;   ///< without its query, and for what is read without numbers
    bool sends = false;    ///< it may change something there
    bool answers = false;  ///< the answer has begun
    double until = 0;      ///< the answer is waited for so long
  };
  struct Reads {
    int times = 0;  ///< those at once count as one
    double last = 0;
  };

  void began(const Base::JSON& params, double now);
  /// A page that reads on does so by itself.
  bool isOfStep(const std::string& address) const;

  bool inStep_ = false;
  std::map<std::string, Request> requests_;  ///< that began with the step and have no answer
  std::map<std::string, Reads> reads_;       ///< by the address
  std::set<std::string> slow_;               ///< addresses whose answer was waited for in vain: once is enough
  bool unanswered_ = false, reading_ = false;
};

}  // namespace PlimBrowserEngine
