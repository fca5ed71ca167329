#include "Desktop/Accessibility/Hands.h"

#include <atspi/atspi-constants.h>
#include <fcntl.h>
#include <gio/gio.h>

#include <algorithm>

#include "Base/Threads/Moment.h"
#include "Base/Time/Clock.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Reading.h"
#include "Desktop/Accessibility/Values.h"

namespace Desktop {

namespace {

/// After so long it is worth asking whether the program answers other things.
constexpr double patience = 0.05;

/// The dialogs that keep a program's other windows waiting; missing when it does not answer.
std::optional<std::vector<Element>> modalDialogs(Conversation& conversation, const Element& element) {
  Base::Moment::passes();  // what counts is that it answers now
  Code code = Code::noAnswer;
  std::vector<Element> windows, modal;
  conversation.ask(rootOf(element), Bus::getChildren, nullptr, [&](Code answer, GVariant* values) {
    code = answer;
    windows = Values::elements(values);
  });
  conversation.finish();
  if (code != Code::ok) return std::nullopt;
  for (const Element& each : windows) {
    conversation.ask(each, Bus::getState, nullptr, [&](Code, GVariant* values) {
      if (Values::states(values).has(ATSPI_STATE_MODAL)) modal.push_back(each);
    });
  }
  conversation.finish();
  return modal;
}

/// Whether a program may still be within an act before which it had these dialogs.
bool within(Conversation& conversation, const Element& element, const std::vector<Element>& before) {
  auto dialogs = modalDialogs(conversation, element);
  return !dialogs || std::any_of(dialogs->begin(), dialogs->end(), [&](const Element& each) {
    return std::find(before.begin(), before.end(), each) == before.end();
  });
}

/// Ends the connections of acts that are over.
void endOldActs(Conversation& conversation) {
  for (OpenAct& each : conversation.line().takeOpenActs()) {
    bool over = !each.reader || each.reader->exit() || !within(conversation, each.element, each.before);
    if (!over) conversation.line().keep(std::move(each));
  }
}

/// Where a program can be reached past the bus, empty when it cannot; missing when it does not answer.
std::optional<std::string> addressOf(Conversation& conversation, const Element& element) {
  Line& line = conversation.line();
  if (auto known = line.known(element.program(), &Line::Known::address)) return known;
  conversation.ask(rootOf(element), Bus::getApplicationBusAddress, nullptr, [&](Code code, GVariant* values) {
    if (code != Code::noAnswer) line.know(element.program(), &Line::Known::address, Values::text(values));
  });
  conversation.finish();
  return line.known(element.program(), &Line::Known::address);
}

}  // namespace

Hands::~Hands() {
  if (wire_ && !straight_) conversation_.line().giveBack(std::move(wire_));
}

Code Hands::act(Method method, GVariant* arguments) {
  if (arguments) g_variant_ref_sink(arguments);
  Code code = !element_                                         ? Code::gone
              : conversation_.line().silent(element_.program()) ? Code::noAnswer
                                                                : send(method, arguments);
  if (arguments) g_variant_unref(arguments);
  return code;
}

Code Hands::send(Method method, GVariant* arguments) {
  const double end = Base::monotonicClock().now() + conversation_.line().timeout();
  if (Code code = reach(); code != Code::ok) return code;
  std::vector<Element> before;
  if (straight_) before = modalDialogs(conversation_, element_).value_or(std::vector<Element>());
  Base::Moment::changes();
  uint32_t number =
      wire_->call(straight_ ? nullptr : element_.program().c_str(), element_.path().c_str(), method, arguments);
  Message answer = wire_->answerTo(number, Base::monotonicClock().now() + patience);
  // Who answers other questions now has a dialog up. The first answer may still come from before it took the act, the
  // second cannot.
  bool busyWithIt = !answer && modalDialogs(conversation_, element_) && modalDialogs(conversation_, element_);
  if (!answer) answer = wire_->answerTo(number, busyWithIt ? 0 : end);
  bool alive = wire_->alive();
  if (straight_ && alive && within(conversation_, element_, before)) {
    conversation_.line().keep(OpenAct(element_, std::move(before), wire_->release()));
  }
  if (!answer || !alive) wire_ = nullptr;
  if (!answer) return busyWithIt ? Code::ok : alive ? Code::noAnswer : Code::gone;
  return answer.code() == Code::ok && Values::refused(answer.values()) ? Code::notTaken : answer.code();
}

/// Makes the wire that the acts go over.
Code Hands::reach() {
  if (wire_ && wire_->alive()) return Code::ok;
  endOldActs(conversation_);
  auto address = addressOf(conversation_, element_);
  if (!address) return Code::noAnswer;
  // Over the bus only where there is no other way: see above what it may do to a program that has one.
  straight_ = !address->empty();
  wire_ =
      straight_ ? Wire::open(*address, Wire::To::program, conversation_.line().timeout()) : conversation_.line().wire();
  return wire_ ? Code::ok : Code::noAnswer;
}

}  // namespace Desktop
