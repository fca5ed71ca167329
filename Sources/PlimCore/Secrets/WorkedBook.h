#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Secrets/CoveredText.h"

namespace PlimCore {

/// Seconds after a step in which a program or a page may still show what it did, or copy.
inline constexpr double effectTime = 5;

/// The texts in which hidden values stand and agents work, by their fields: it judges whether a step of theirs has
/// opened a value by changing what stands around it. Whoever has the fields reads and conceals them. Any thread.
template <class Field>
class WorkedBook {
 public:
  /// A text with what is hidden in it, where agents have not written that themselves.
  CoveredText covered(std::string_view text, std::vector<Base::Range> hidden) {
    Base::Monitor::Hold hold(monitor_);
    return {text, written_.others(text, std::move(hidden))};
  }

  /// An agent's step begins that puts this in; `isThere` tells the fields that it may go to.
  template <class IsThere>
  void step(const std::string& written, IsThere isThere) {
    Base::Monitor::Hold hold(monitor_);
    written_.add(written);
    for (auto& [field, opened] : opened_) {
      if (isThere(field)) opened.written += written;
    }
  }

  /// The text that a field holds now, with what is remembered of it. Only those are kept in which a value stands, or
  /// stood.
  CoveredText remember(const Field& field, CoveredText now) {
    constexpr size_t most = 1000;
    Base::Monitor::Hold hold(monitor_);
    if (const auto found = its(texts_, field); found != texts_.end()) {
      found->second.become(std::move(now));
      return found->second;
    }
    if (!now.holdsAny()) return now;
    if (texts_.size() >= most) texts_.clear();
    return texts_.emplace_back(field, std::move(now)).second;
  }
  /// What is remembered of a field.
  std::optional<CoveredText> last(const Field& field) const {
    Base::Monitor::Hold hold(monitor_);
    const auto found = its(texts_, field);
    return found == texts_.end() ? std::nullopt : std::optional(found->second);
  }

  /// Whether a step that wrote this has opened a value in the text. `chooses`: it was aimed at what may bring another
  /// text into the field.
  bool isOpened(const Field& field, const CoveredText& before, const CoveredText& now, const std::string& written,
                bool chooses) {
    if ((chooses && before.isReplacedBy(now)) || !before.isOpenedBy(now, written)) return false;
    Base::Monitor::Hold hold(monitor_);
    if (before.isLeftOpenIn(now, written) && its(opened_, field) == opened_.end()) {
      opened_.emplace_back(field, Opened{before, written});
    }
    return true;
  }
  /// Whether an agent has left a value open there still, by what the field holds now; none when it is gone. Forgets it
  /// otherwise.
  bool isLeftOpen(const Field& field, const std::optional<CoveredText>& now) {
    Base::Monitor::Hold hold(monitor_);
    const auto found = its(opened_, field);
    if (found == opened_.end()) return false;
    if (now && found->second.before.isLeftOpenIn(*now, found->second.written)) return true;
    opened_.erase(found);
    return false;
  }

  /// The fields in which a value stands, or stood.
  std::vector<Field> fields() const {
    Base::Monitor::Hold hold(monitor_);
    return named(texts_);
  }
  /// Those in which an agent has left a value open, which whoever saves the text would show.
  std::vector<Field> leftOpen() const {
    Base::Monitor::Hold hold(monitor_);
    return named(opened_);
  }
  template <class IsGone>
  void forget(IsGone isGone) {
    Base::Monitor::Hold hold(monitor_);
    std::erase_if(texts_, [&](const auto& each) { return isGone(each.first); });
    std::erase_if(opened_, [&](const auto& each) { return isGone(each.first); });
  }

 private:
  /// A text before an agent opened a value in it, and what they wrote there since.
  struct Opened {
    CoveredText before;
    std::string written;
  };

  template <class All>
  static auto its(All& all, const Field& field) {
    return std::ranges::find_if(all, [&](const auto& each) { return each.first == field; });
  }
  template <class All>
  static std::vector<Field> named(const All& all) {
    std::vector<Field> fields;
    for (const auto& [field, text] : all) fields.push_back(field);
    return fields;
  }

  mutable Base::Monitor monitor_;
  std::vector<std::pair<Field, CoveredText>> texts_ GUARDED_BY(monitor_);
  std::vector<std::pair<Field, Opened>> opened_ GUARDED_BY(monitor_);
  WrittenText written_ GUARDED_BY(monitor_);
};

}  // namespace PlimCore
