#pragma once

#include <list>
#include <map>
#include <optional>
#include <set>
#include <string>

#include "Base/Threads/Bound.h"
#include "Base/Threads/Monitor.h"

namespace PlimCore {

/// An agent that makes several calls at once means them to act in that order, though each comes on a connection of its
/// own. Here they wait until those before them have got into their lane, where the order stays.
class CallOrder {
 public:
  class Place;

  /// Outlives the calls.
  explicit CallOrder(const Base::Clock& clock) : clock_(clock) {}

  /// The running call's number, as its client counts; missing when its id is no number.
  static const Base::Bound<std::optional<double>> number;

 private:
  struct Line {
    std::list<Place*> places;  ///< of the calls that are to act, in their order
    double since = 0;          ///< when the first became that
    double next = 0;           ///< the lowest number that has not come, but for those that are not waited for
    std::set<double> later;    ///< the numbers after it that have come
    double lastCame = 0;
    int inVain = 0;  ///< waits in a row for a number that did not come

    void came(double number);
    void skipTo(double number);
    /// Whether one before this number may be on its way.
    bool lacksBefore(std::optional<double> number) const;
  };

  Line& lineOf(const std::string& agent, std::optional<double> number);

  const Base::Clock& clock_;
  Base::Monitor monitor_;
  std::map<std::string, Line> lines_;  // by agent; guarded by `monitor_`
};

/// A call, from its coming on. When it is to act, others of its agent wait for it until it is in a lane, waits for the
/// person or has ended, and never for long.
class CallOrder::Place {
 public:
  Place(CallOrder& order, std::string agent, bool acts);
  ~Place() { leave(); }
  Place(const Place&) = delete;

  /// That of the running call.
  static const Base::Bound<Place*> current;

  /// Waits for those before the running call.
  static void follow();
  /// The running call is in a lane, or waits for the person.
  static void entered();

 private:
  void wait();
  void leave();
  void remove(Base::Monitor::Hold& hold);

  CallOrder& order_;
  const std::string agent_;
  const std::optional<double> number_;
  const double came_;
  bool isIn_;  // guarded by the order's monitor
};

}  // namespace PlimCore
