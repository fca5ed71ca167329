#include "Desktop/Accessibility/Conversation.h"

#include <atspi/atspi-constants.h>
#include <fmt/format.h>
#include <gio/gio.h>

#include <algorithm>
#include <unordered_map>

#include "Base/Threads/Moment.h"
#include "Base/Time/Clock.h"

namespace Desktop {
namespace {

/// What programs answered in this moment, by the question. A program is asked the same only once while its caller does
/// nothing but look.
struct Told {
  Code code = Code::noAnswer;  ///< until it answers: what comes after the moment tells of another one
  std::shared_ptr<GVariant> values = {};
};
using AllTold = std::unordered_map<std::string, Told>;

AllTold* allTold() {
  std::any* memory = Base::Moment::memory();
  if (memory && !memory->has_value()) memory->emplace<AllTold>();
  return std::any_cast<AllTold>(memory);
}

thread_local uint64_t unansweredHere = 0;

std::string textOf(const Element& whom, Method method, GVariant* arguments) {
  std::string text = fmt::format("{} {} {}.{} ", whom.program(), whom.path(), method.interface, method.name);
  if (!arguments) return text;
  text += g_variant_get_type_string(arguments);
  return text.append(static_cast<const char*>(g_variant_get_data(arguments)), g_variant_get_size(arguments));
}

}  // namespace

Conversation::Conversation(std::shared_ptr<Line> line) : line_(std::move(line)), wire_(line_->wire()) {}

Conversation::~Conversation() {
  abandon();
  unansweredHere += !answered();
  if (wire_ && !abandoned_) line_->giveBack(std::move(wire_));
}

void Conversation::abandon() {
  abandoned_ |= !flights_.empty();
  flights_.clear();
  for (auto& [program, lane] : lanes_) {
    lane.answered &= lane.waiting.empty() && lane.underWay == 0;
    for (Question& each : lane.waiting) {
      if (each.arguments) g_variant_unref(each.arguments);
    }
    lane.waiting.clear();
    lane.underWay = 0;
  }
}

void Conversation::ask(const Element& whom, Method method, GVariant* arguments, Answer answer) {
  if (arguments) g_variant_ref_sink(arguments);
  Lane& lane = lanes_[whom.program()];
  lane.program = whom.program();
  lane.waiting.push_back({whom, method, arguments, std::move(answer)});
}

void Conversation::get(const Element& whom, Method property, Answer answer) {
  ask(whom, {"org.freedesktop.DBus.Properties", "Get"}, g_variant_new("(ss)", property.interface, property.name),
      [answer = std::move(answer)](Code code, GVariant* values) {
        if (!values || !g_variant_is_of_type(values, G_VARIANT_TYPE("(v)"))) {
          return answer(code == Code::ok ? Code::noAttribute : code, nullptr);
        }
        GVariant* value = nullptr;
        g_variant_get(values, "(v)", &value);
        answer(code, value);
        g_variant_unref(value);
      });
}

const Habits& Conversation::habits(const Element& whom) const {
  const Habits* its = line_->known(whom.program(), &Line::Known::habits);
  return its ? *its : unknownHabits;
}

uint32_t Conversation::coordinates(const Element& whom) const {
  return habits(whom).tellsPlacesInWindow ? ATSPI_COORD_TYPE_WINDOW : ATSPI_COORD_TYPE_SCREEN;
}

size_t Conversation::open(const std::string& program) const {
  auto found = lanes_.find(program);
  return found == lanes_.end() ? 0 : found->second.waiting.size() + found->second.underWay;
}

bool Conversation::answered(const std::string& program) const {
  auto found = lanes_.find(program);
  return found == lanes_.end() || found->second.answered;
}

bool Conversation::answered() const {
  return std::ranges::all_of(lanes_, [](const auto& each) { return each.second.answered; });
}

uint64_t Conversation::unanswered() { return unansweredHere; }

bool Conversation::step(double until) {
  known_ = false;
  sendAll();
  if (known_) return true;
  if (flights_.empty()) return false;
  double first = until;
  for (auto& [program, lane] : lanes_) {
    if (lane.underWay > 0) first = std::min(first, lane.heard + line_->timeout());
  }
  if (Message message = hear(first)) {
    land(message);
    while (Message another = wire_->next()) land(another);
    return true;
  }
  double moment = Base::monotonicClock().now();
  for (auto& [program, lane] : lanes_) {
    if (lane.underWay > 0 && (!wire_->alive() || moment >= lane.heard + line_->timeout())) giveUp(lane);
  }
  const bool goesOn = moment < until && !Base::currentStop().stop_requested();
  if (!goesOn) abandon();
  return goesOn;
}

Message Conversation::hear(double until) {
  constexpr double moment = 0.1;
  if (!slow_) return wire_->receive(until);
  const double soon = std::min(until, Base::monotonicClock().now() + moment);
  if (Message message = wire_->receive(soon)) return message;
  std::exchange(slow_, nullptr)();
  return wire_->receive(until);
}

void Conversation::sendAll() {
  // An answer that is known at once may bring more questions, also to programs that nobody asked before.
  bool more = true;
  while (more) {
    for (auto& [program, lane] : lanes_) send(lane);
    more = std::ranges::any_of(lanes_, [](const auto& each) { return each.second.maySend(); });
  }
}

void Conversation::send(Lane& lane) {
  if (lane.waiting.empty()) return;
  Code refusal = Code::ok;
  if (lane.program.empty() || !wire_ || !wire_->alive()) {
    refusal = Code::gone;
  } else if (!lane.trial && line_->silent(lane.program)) {
    lane.trial = line_->mayBeTried(lane.program);
    if (!lane.trial) refusal = Code::noAnswer;
  }
  lane.answered &= refusal != Code::noAnswer;
  while (lane.maySend() || (refusal != Code::ok && !lane.waiting.empty())) {
    Question next = std::move(lane.waiting.front());
    lane.waiting.pop_front();
    AllTold* const all = refusal == Code::ok ? allTold() : nullptr;
    std::string question = all ? textOf(next.whom, next.method, next.arguments) : "";
    const Told told = all ? (*all)[question] : Told();  // a copy, as more questions may come from the answer
    if (told.code != Code::noAnswer) {
      if (next.arguments) g_variant_unref(next.arguments);
      known_ = true;
      next.answer(told.code, told.values.get());
      continue;
    }
    if (refusal == Code::ok) {
      if (lane.underWay++ == 0) lane.heard = Base::monotonicClock().now();
      uint32_t number = wire_->call(lane.program.c_str(), next.whom.path().c_str(), next.method, next.arguments);
      flights_.emplace(number, Flight{&lane, std::move(next.answer), std::move(question)});
    }
    if (next.arguments) g_variant_unref(next.arguments);
    if (refusal != Code::ok) next.answer(refusal, nullptr);
  }
}

void Conversation::land(const Message& message) {
  auto flight = flights_.extract(message.answers());
  if (flight.empty()) return;  // of an earlier conversation that did not wait for it
  auto& [lane, answer, question] = flight.mapped();
  lane->underWay--;
  lane->heard = Base::monotonicClock().now();
  if (std::exchange(lane->trial, false)) line_->spoke(lane->program);
  Code code = message.code();
  lane->answered &= code != Code::noAnswer;
  GVariant* const values = code == Code::ok ? message.values() : nullptr;
  AllTold* const all = question.empty() ? nullptr : allTold();
  if (const auto told = all ? all->find(question) : AllTold::iterator(); all && told != all->end()) {
    const auto release = [](GVariant* each) {
      if (each) g_variant_unref(each);
    };
    told->second = {code, {values ? g_variant_ref(values) : nullptr, release}};
  }
  answer(code, values);
}

/// Its open questions end without an answer, and the next ones too until it answers something.
void Conversation::giveUp(Lane& lane) {
  Code code = wire_->alive() ? Code::noAnswer : Code::gone;
  if (code == Code::noAnswer) line_->fellSilent(lane.program);
  lane.answered = lane.trial = false;
  std::vector<Answer> answers;
  for (auto each = flights_.begin(); each != flights_.end();) {
    auto next = std::next(each);
    if (each->second.lane == &lane) answers.push_back(std::move(flights_.extract(each).mapped().answer));
    each = next;
  }
  lane.underWay = 0;
  for (Answer& each : answers) each(code, nullptr);
}

}  // namespace Desktop
