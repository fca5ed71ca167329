#include "PlimDevice/Remote/KeyRow.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimCore {

namespace {

/// How many characters two texts have in common at their beginning.
size_t shared(std::string_view a, std::string_view b) {
  std::vector<size_t> startsA = Base::characterStarts(a), startsB = Base::characterStarts(b);
  auto at = [](std::string_view text, const std::vector<size_t>& starts, size_t i) {
    return text.substr(starts[i], starts[i + 1] - starts[i]);
  };
  size_t count = 0;
  while (count + 1 < startsA.size() && count + 1 < startsB.size() &&
         Base::same(at(a, startsA, count), at(b, startsB, count))) {
    count++;
  }
  return count;
}

bool endsInHangul(std::string_view text) {
  return std::ranges::any_of(Base::codePoints(Base::last(text, 1)), [](char32_t point) {
    return (point >= 0xAC00 && point <= 0xD7A3) || (point >= 0x1100 && point <= 0x11FF) ||
           (point >= 0x3130 && point <= 0x318F);
  });
}

}  // namespace

void ModifierKeys::toggle(Modifier modifier) {
  if (on_.erase(modifier) == 0) on_.insert(modifier);
}

std::set<std::string> ModifierKeys::names() const {
  std::set<std::string> names;
  for (Modifier each : on_) names.emplace(Base::textOf(each));
  return names;
}

void ModifierKeys::used() {
  if (!locked) on_.clear();
}

Action ModifierKeys::press(const std::string& key) {
  Action action{Action::Key{{key, names()}}};
  used();
  return action;
}

std::optional<std::vector<Action>> ModifierKeys::keys(std::string_view text) {
  if (on_.empty() || text.empty()) return std::nullopt;
  std::vector<Action> actions;
  std::vector<size_t> starts = Base::characterStarts(text);
  for (size_t i = 0; i + 1 < starts.size(); i++) {
    std::string_view character = text.substr(starts[i], starts[i + 1] - starts[i]);
    std::string lower = Base::lower(character);
    std::set<std::string> modifiers = names();
    if (lower != character) modifiers.insert("shift");
    actions.push_back({Action::Key{{character == " " ? "space" : lower, std::move(modifiers)}}});
  }
  used();
  return actions;
}

CompositionLine::Edits CompositionLine::send(std::string_view text) {
  const size_t same = shared(sent_, text), before = Base::characters(sent_);
  Edits edits;
  if (same < before) edits.push_back(Delete{before - same});
  if (std::string_view rest = text.substr(Base::first(text, same).size()); !rest.empty()) {
    edits.push_back(Type{std::string(rest)});
  }
  sent_ = text;
  return edits;
}

CompositionLine::Edits CompositionLine::changed(std::string_view text, std::optional<size_t> markedFrom) {
  if (markedFrom) return send(Base::first(text, *markedFrom));
  const size_t length = Base::characters(text);
  bool composing = endsInHangul(text) && shared(sent_, text) < length;
  return send(composing ? Base::first(text, length - 1) : text);
}

CompositionLine::Edits CompositionLine::flush(std::string_view text) {
  Edits edits = send(text);
  sent_.clear();
  return edits;
}

std::vector<Action> paste(const std::string& text) {
  return {{Action::SetClipboard{text}}, {Action::Key{{"v", {"cmd"}}}}};
}

}  // namespace PlimCore
