#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "PlimTrails/Trail.h"

namespace PlimTrails {

/// A look at an application's screen.
struct TrailScreenRead {
  std::optional<TrailNode> root;     ///< missing when it could not be read
  std::optional<std::string> route;  ///< of the page that it shows
  bool operator==(const TrailScreenRead&) const = default;
};

/// An element in the latest reading, and the argument that is to name it.
struct TrailElement {
  std::string argument;
  int64_t handle = 0;
  bool operator==(const TrailElement&) const = default;
};

struct TrailCall {
  int64_t step = 0;  ///< from 1
  std::string tool;
  std::map<std::string, TrailValue> arguments;
  std::optional<TrailElement> element;
  std::optional<std::string> app;
  TrailInto into = {};               ///< what its text or key has to find; it goes into nothing else
  std::optional<bool> turnsOn = {};  ///< as `TrailStep::turnsOn`
  bool isUntold = false;             ///< agents do not read its text
  bool inFront = false;  ///< it would be done behind, too, but led the keyboard to where the next step needs it
  bool operator==(const TrailCall&) const = default;
};

/// What a call gave.
struct TrailOutcome {
  struct Ok {
    std::optional<TrailAfter> after;
    bool operator==(const Ok&) const = default;
  };
  struct Failed {
    std::string code;
    std::string message;
    bool operator==(const Failed&) const = default;
  };

  std::variant<Ok, Failed> value;
  bool operator==(const TrailOutcome&) const = default;
};

/// Where and why a run stopped.
struct TrailStop {
  int64_t step = 0;  ///< from 1
  std::string why;   ///< "not_found", "ambiguous" …, or the code of the call that failed
  std::string detail;
  std::vector<std::string> done;  ///< the steps that ran
  std::vector<std::string> left;  ///< those that did not, and the check
  bool operator==(const TrailStop&) const = default;
};

struct TrailEnd {
  int64_t steps = 0;
  std::vector<std::string> done;
  bool operator==(const TrailEnd&) const = default;
};

/// What a player needs next.
struct TrailNeed {
  struct Read {
    std::string app;
    Base::Date at;  ///< not before
    bool operator==(const Read&) const = default;
  };

  /// A look at what has the keyboard.
  struct Look {
    std::string app;
    Base::Date at;
    bool operator==(const Look&) const = default;
  };

  std::variant<Read, Look, TrailCall, TrailEnd, TrailStop> value;
  bool operator==(const TrailNeed&) const = default;
};

/// Plays a trail as far as the screen fits it. It only decides: each operation is told the time and gives the next
/// need, whose answer goes into `read`, `looked` or `performed`. It never guesses which element is meant.
class TrailPlayer {
 public:
  TrailPlayer(Trail trail, TrailParameters params, TrailPolicy policy)
      : trail_(std::move(trail)),
        givesPath_(std::ranges::any_of(params, [](const auto& each) { return TrailParams::isPath(each.second); })),
        params_(TrailParams::withFiles(std::move(params))),
        policy_(std::move(policy)),
        check_(trail_.check.filled(params_)) {}

  const Trail& trail() const { return trail_; }
  /// Why the trail cannot be played with these parameters.
  static std::optional<std::string> refusal(const Trail& trail, const TrailParameters& params);

  TrailNeed begin(Base::Date now);
  TrailNeed read(const TrailScreenRead& screen, Base::Date now);
  TrailNeed looked(const std::optional<TrailAfter>& after, Base::Date now);
  TrailNeed performed(const TrailOutcome& outcome, Base::Date now);
  /// Ends the run, as nobody waits for it any more.
  TrailNeed cancel();

 private:
  struct Idle {};
  struct Starting {};
  /// Looking once whether the check shows, after steps that only opened something.
  struct Opened {};
  /// Looking for the element of the current step.
  struct Finding {
    Base::Date since;
    std::optional<std::string> seen;  ///< its steadiness at the last look
  };
  struct Acting {};
  /// Waiting for the screen to become what it was after the step.
  struct Settling {
    Base::Date since;
    std::string differs;
    int raised = 0;             ///< times that the window was brought up again, which the person had left
    bool isWithPerson = false;  ///< the keyboard, in another application
  };
  struct Checking {
    Base::Date since;
  };
  struct Over {};
  using Phase = std::variant<Idle, Starting, Opened, Finding, Acting, Settling, Checking, Over>;

  const TrailStep& current() const { return trail_.steps[index_]; }
  const std::string& currentApp() const { return current().app ? *current().app : trail_.start.app; }
  std::string checkSaid() const;
  /// Programs show the name alone of a file that was given with its folder.
  bool passes(const TrailNode& root) const;
  TrailCall call(std::optional<TrailElement> element) const;

  TrailNeed step(Base::Date now);
  TrailNeed act(Base::Date now);
  /// Whether the step brought the keyboard to where it then was.
  bool takesKeyboard() const;
  /// Whether the element is a switch that stands as the step is to leave it.
  bool isSoAlready(const TrailNode& screen, int64_t handle) const;
  TrailNeed settle(const std::optional<TrailAfter>& after, Base::Date now, Settling settling);
  TrailNeed readStart(const TrailScreenRead& screen, Base::Date now);
  TrailNeed readStep(const TrailScreenRead& screen, Base::Date now, Finding finding);
  /// The step behind a sign-in that begins with the current one, where the screen has what that needs and no field for
  /// a password: somebody is signed in already.
  std::optional<size_t> behindSignIn(const TrailNode& screen) const;
  /// A choice with which the button would take more money along than in the kept run, in words.
  std::optional<std::string> addedBefore(const TrailNode& screen, int64_t handle) const;
  TrailNeed readCheck(const TrailScreenRead& screen, Base::Date now, Checking checking);
  void noteCheckBefore(const std::string& app, const TrailScreenRead& screen);
  TrailNeed stop(std::string_view why, std::string detail, bool ran);
  TrailNeed outOfOrder();

  const Trail trail_;
  const bool givesPath_;  ///< a parameter names a file with its folder, so that none counts that a dialog shows
  const TrailParameters params_;
  const TrailPolicy policy_;
  const TrailCheck check_;    ///< with the parameters of this run
  size_t index_ = 0;          ///< of the current step; their number while the check runs
  std::set<size_t> leftOut_;  ///< steps of a sign-in that was not needed
  Phase phase_ = Idle();
  std::optional<bool> heldBefore_;  ///< whether the check passed before any step acted
  bool acted_ = false;              ///< a step did more than open something
  bool isElsewhere_ = false;        ///< the keyboard, as a switch that had it in the kept run was left alone
  bool choseCell_ = false;          ///< the step before went to a cell of the same sheet; typing replaces what is in it
};

}  // namespace PlimTrails
