#pragma once

#include <functional>
#include <limits>
#include <list>
#include <map>
#include <memory>
#include <string>

#include "Desktop/Accessibility/Line.h"

namespace Desktop {

/// What one caller asks programs, on the caller's own thread: many questions to a program are under way at once, but
/// never more than it can take. A program that does not answer in time is asked nothing more, and others go on.
class Conversation {
 public:
  /// Gets the answer's values; null when `code` is not `ok`.
  using Answer = std::function<void(Code code, GVariant* values)>;
  static constexpr size_t most = 100;

  explicit Conversation(std::shared_ptr<Line> line);
  ~Conversation();
  Conversation(const Conversation&) = delete;
  Conversation& operator=(const Conversation&) = delete;

  Line& line() const { return *line_; }
  /// Those of the program's toolkit as far as they are known; `habitsOf` asks for them.
  const Habits& habits(const Element& whom) const;
  /// In which coordinates to ask for places.
  uint32_t coordinates(const Element& whom) const;

  /// Asks for something: acts are done by `Hands`. `arguments` may be null. The answer is called from within `step` and
  /// `finish`; in one moment (`Base::Moment`) the same question has the first answer.
  void ask(const Element& whom, Method method, GVariant* arguments, Answer answer);
  /// Asks for one property; `values` is its value alone.
  void get(const Element& whom, Method property, Answer answer);

  /// Is called once, as soon as no answer came for a moment. From within `step`.
  void onSlow(std::function<void()> call) { slow_ = std::move(call); }

  /// How many questions to a program have no answer yet.
  size_t open(const std::string& program) const;
  /// Whether all that the program was asked had an answer in time.
  bool answered(const std::string& program) const;
  bool answered() const;
  /// How many conversations of this thread have ended without all of their answers.
  static uint64_t unanswered();
  /// Waits for an answer and hands it on; false when none is open, the moment has come or the task was stopped. Then
  /// the answers to come are nobody's any more.
  bool step(double until = std::numeric_limits<double>::infinity());
  /// Answers to come are handed on to nobody: whoever asked may be gone.
  void abandon();
  void finish() {
    while (step()) {
    }
  }

 private:
  struct Question {
    Element whom;
    Method method;
    GVariant* arguments;
    Answer answer;
  };
  /// What is asked of one program.
  struct Lane {
    std::string program;
    std::list<Question> waiting;
    size_t underWay = 0;
    double heard = 0;      ///< when it last answered, or was first asked
    bool trial = false;    ///< it was silent before, and has to answer one question to be asked more
    bool answered = true;  ///< no question is without answer

    bool maySend() const { return !waiting.empty() && underWay < (trial ? 1 : most); }
  };
  struct Flight {
    Lane* lane;
    Answer answer;
    std::string question;  ///< empty where nobody remembers the answer
  };

  void sendAll();
  void send(Lane& lane);
  Message hear(double until);
  void land(const Message& message);
  void giveUp(Lane& lane);

  const std::shared_ptr<Line> line_;
  std::unique_ptr<Wire> wire_;
  std::function<void()> slow_;
  std::map<std::string, Lane> lanes_;
  std::map<uint32_t, Flight> flights_;  // by the number of the call
  bool known_ = false;                  ///< an answer needed no asking
  bool abandoned_ = false;
};

}  // namespace Desktop
