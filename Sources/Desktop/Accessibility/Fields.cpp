#include "Desktop/Accessibility/Fields.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>

#include <cmath>

#include "Base/Text/Text.h"
#include "Base/Threads/Within.h"
#include "Desktop/Accessibility/Hands.h"
#include "Desktop/Accessibility/Lookup.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Reading.h"
#include "Desktop/Accessibility/Values.h"

namespace Desktop::Fields {

namespace {

/// Turns places in a field's text into those of its program and back.
class Count {
 public:
  Count(Conversation& conversation, const Element& field) {
    if (!habitsOf(conversation, field).countsInUTF16) return;
    conversation.ask(field, Bus::getText, g_variant_new("(ii)", 0, -1), [&](Code, GVariant* values) {
      std::u32string points = Base::codePoints(Values::text(values));
      for (size_t i = 0; i < points.size(); i++) {
        if (points[i] > 0xFFFF) pairs_.push_back(static_cast<int64_t>(i));
      }
    });
    conversation.finish();
  }

  int32_t theirs(int64_t place) const {
    int64_t units = place;
    for (int64_t pair : pairs_) units += pair < place;
    return static_cast<int32_t>(std::clamp<int64_t>(units, 0, INT32_MAX));
  }
  int64_t ours(int64_t units) const {
    int64_t place = units;
    for (size_t i = 0; i < pairs_.size(); i++) place -= units >= pairs_[i] + static_cast<int64_t>(i) + 2;
    return place;
  }

 private:
  std::vector<int64_t> pairs_;  // the places of the code points that take two units
};

struct Span {
  int32_t from = 0, to = 0;
};

/// What is selected as the program counts; both ends at the caret when nothing is.
Reply<std::optional<Span>> selected(Conversation& conversation, const Element& field) {
  Reply<std::optional<Span>> reply;
  std::optional<int64_t> caret;
  Span span;
  conversation.get(field, Bus::caretOffset, [&](Code code, GVariant* values) {
    reply.code = code;
    caret = Values::number(values);
  });
  conversation.ask(field, Bus::getSelection, g_variant_new("(i)", 0), [&](Code, GVariant* values) {
    if (values && g_variant_is_of_type(values, G_VARIANT_TYPE("(ii)")))
      g_variant_get(values, "(ii)", &span.from, &span.to);
  });
  conversation.finish();
  if (span.from > span.to) std::swap(span.from, span.to);
  if (span.from < span.to) {
    reply.value = span;
  } else if (caret && *caret >= 0) {
    reply.value = Span{int32_t(*caret), int32_t(*caret)};
  }
  return reply;
}

Reply<std::optional<int32_t>> theirLength(Conversation& conversation, const Element& field) {
  Reply<std::optional<int32_t>> reply;
  conversation.get(field, Bus::characterCount, [&](Code code, GVariant* values) {
    reply.code = code;
    if (auto number = Values::number(values); number && *number >= 0) reply.value = int32_t(*number);
  });
  conversation.finish();
  return reply;
}

/// Writes a text over what lies between two places, with the caret behind it.
Code replace(Conversation& conversation, const Element& field, Span span, std::string_view text) {
  const Habits& habits = habitsOf(conversation, field);
  Hands hands(conversation, field);
  const auto length = [&] { return theirLength(conversation, field).value.value_or(0); };
  const bool staysFilled =
      habits.refillsFields && !text.empty() && span.from == 0 && span.to > 0 && span.to == length();
  if (span.from < span.to && !staysFilled) {
    Code code = hands.act(Bus::deleteText, g_variant_new("(ii)", span.from, span.to));
    if (code != Code::ok) return code;
  }
  if (text.empty()) return Code::ok;
  const auto units = static_cast<int32_t>(Base::utf16Length(text));
  const int32_t end = span.from + (habits.countsInUTF16 ? units : static_cast<int32_t>(Base::codePoints(text).size()));
  const int32_t size = habits.countsInUTF16 ? units : static_cast<int32_t>(text.size());
  Code code = hands.act(Bus::insertText, g_variant_new("(isi)", span.from, std::string(text).c_str(), size));
  if (const int32_t now = staysFilled ? length() : 0; code == Code::ok && now > end) {
    code = hands.act(Bus::deleteText, g_variant_new("(ii)", end, now));
  }
  if (code != Code::ok) return code;
  // Some fields leave the caret where it was, others put it at their end.
  hands.act(Bus::setCaretOffset, g_variant_new("(i)", end));
  return Code::ok;
}

}  // namespace

bool editable(Conversation& conversation, const Element& field) {
  bool state = false, interface = false;
  conversation.ask(field, Bus::getState, nullptr, [&](Code, GVariant* values) {
    States states = Values::states(values);
    state = states.has(ATSPI_STATE_EDITABLE) && states.has(ATSPI_STATE_SENSITIVE);
  });
  conversation.ask(field, Bus::getInterfaces, nullptr, [&](Code, GVariant* values) {
    for (const std::string& each : Values::texts(values)) interface |= each == Bus::editableText;
  });
  conversation.finish();
  return state && interface && !habitsOf(conversation, field).writesNoFields;
}

bool holdsChoice(Conversation& conversation, const Element& field) {
  const auto read = [&](const Element& element) { return Lookup::read(conversation, element, Detail::glance); };
  const std::optional<Element> parent = Lookup::parent(conversation, field).value;
  if (!parent) return false;
  if (read(field).role == ATSPI_ROLE_COMBO_BOX || read(*parent).role == ATSPI_ROLE_COMBO_BOX) return true;
  // Office programs have the list beside the field, and out of sight. One that shows is another choice.
  std::vector<Element> beside;
  conversation.ask(*parent, Bus::getChildren, nullptr,
                   [&](Code, GVariant* values) { beside = Values::elements(values); });
  conversation.finish();
  constexpr size_t most = 5;
  return beside.size() <= most && std::ranges::any_of(beside, [&](const Element& each) {
           const Reading its = read(each);
           return its.role == ATSPI_ROLE_COMBO_BOX && !its.states.has(ATSPI_STATE_SHOWING);
         });
}

bool isNumber(Conversation& conversation, const Element& control) {
  Reading reading = Lookup::read(conversation, control, Detail::glance);
  const bool takesOne = reading.role == ATSPI_ROLE_SLIDER ||
                        (reading.role == ATSPI_ROLE_SPIN_BUTTON && !habitsOf(conversation, control).datesTakeNoNumber);
  return takesOne && reading.properties.enabled.value_or(false);
}

namespace {

/// The number itself: what a field shows of it, a program may not have taken yet.
std::optional<double> numberOf(Conversation& conversation, const Element& control) {
  std::optional<double> now;
  conversation.get(control, Bus::currentValue, [&](Code, GVariant* values) { now = Values::real(values); });
  conversation.finish();
  return now;
}

/// `notTaken` when the control has another number afterwards, as behind its limits.
Code setNumber(Conversation& conversation, const Element& control, std::string_view text) {
  const std::optional<double> number = Base::decimalNumber(Base::trimmed(text));
  if (!number) return Code::notTaken;
  const Code code = Hands(conversation, control)
                        .act(Bus::set, g_variant_new("(ssv)", Bus::currentValue.interface, Bus::currentValue.name,
                                                     g_variant_new_double(*number)));
  if (code != Code::ok) return code;
  // A browser has it in its page a little later.
  constexpr double patience = 0.5, step = 0.01;
  const double slack = 1e-6 * std::max(std::abs(*number), 1.0);
  const bool taken = Base::within(patience, step, [&] {
    const std::optional<double> now = numberOf(conversation, control);
    return now && std::abs(*now - *number) <= slack;
  });
  return taken ? Code::ok : Code::notTaken;
}

}  // namespace

Code setValue(Conversation& conversation, const Element& field, std::string_view text) {
  // The text of a number field is not its number: the program goes on with the one before.
  if (isNumber(conversation, field)) return setNumber(conversation, field, text);
  if (!editable(conversation, field)) return Code::noAttribute;
  if (habitsOf(conversation, field).setsNoContents) {
    return replace(conversation, field, {0, theirLength(conversation, field).value.value_or(0)}, text);
  }
  return Hands(conversation, field).act(Bus::setTextContents, g_variant_new("(s)", std::string(text).c_str()));
}

Code insert(Conversation& conversation, const Element& field, std::string_view text) {
  if (!editable(conversation, field)) return Code::noAttribute;
  auto [code, span] = selected(conversation, field);
  if (!span) return code == Code::ok ? Code::noValue : code;
  return replace(conversation, field, *span, text);
}

void tryLetter(Conversation& conversation, const Element& field) {
  const Reading its = Lookup::read(conversation, field, Detail::glance);
  const bool mayShowDots = its.properties.role == "AXTextField" && habitsOf(conversation, field).tellsPasswords;
  if (!mayShowDots || !editable(conversation, field) || theirLength(conversation, field).value != 0) return;
  Hands hands(conversation, field);
  if (hands.act(Bus::insertText, g_variant_new("(isi)", 0, "x", 1)) != Code::ok) return;
  Lookup::read(conversation, field, Detail::full);  // notes what shows
  hands.act(Bus::deleteText, g_variant_new("(ii)", 0, 1));
}

Reply<std::optional<int64_t>> length(Conversation& conversation, const Element& field) {
  Count count(conversation, field);
  auto [code, length] = theirLength(conversation, field);
  return {code, length ? std::optional(count.ours(*length)) : std::nullopt};
}

Reply<std::optional<TextRange>> selection(Conversation& conversation, const Element& field) {
  Count count(conversation, field);
  auto [code, span] = selected(conversation, field);
  if (!span) return {code, std::nullopt};
  int64_t from = count.ours(span->from);
  return {code, TextRange{from, count.ours(span->to) - from}};
}

Code select(Conversation& conversation, const Element& field, TextRange range) {
  Count count(conversation, field);
  auto [reached, length] = theirLength(conversation, field);
  if (!length) return reached == Code::ok ? Code::noValue : reached;
  // Qt selects nothing when the end lies behind the text.
  int32_t from = std::min(count.theirs(range.from), *length);
  int32_t to = std::min(count.theirs(range.from + range.length), *length);
  Hands hands(conversation, field);
  // A caret set down takes back the selection before.
  Code code = hands.act(Bus::setCaretOffset, g_variant_new("(i)", from));
  if (code != Code::ok || from == to) return code;
  return hands.act(Bus::addSelection, g_variant_new("(ii)", from, to));
}

Reply<std::optional<Rectangle>> bounds(Conversation& conversation, const Element& field, TextRange range) {
  Count count(conversation, field);
  Reply<std::optional<Rectangle>> reply;
  conversation.ask(field, Bus::getRangeExtents,
                   g_variant_new("(iiu)", count.theirs(range.from), count.theirs(range.from + range.length),
                                 conversation.coordinates(field)),
                   [&](Code code, GVariant* values) {
                     reply.code = code;
                     reply.value = Values::frame(values);
                   });
  conversation.finish();
  return reply;
}

}  // namespace Desktop::Fields
