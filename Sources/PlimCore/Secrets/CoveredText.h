#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Base/Text/Pattern.h"

namespace PlimCore {

/// A text as agents read it, each value that is hidden from them as one sign that stands for it. It tells whether they
/// would read a part of such a value after they wrote into the text: with a letter before it, or one less, a value is
/// no longer known as one. It holds none of the values.
class CoveredText {
 public:
  /// `hidden`: where the values stand, in order.
  CoveredText(std::string_view text, const std::vector<Base::Range>& hidden);

  /// Whether a value stands in it, or stood there before.
  bool holdsAny() const { return !gone_.empty() || !values().empty(); }

  /// Whether a value of this text is no longer whole in the later one, where more shows than what was `written` into it
  /// meanwhile. What is gone may come back in pieces: it counts for as long as it has not come back whole.
  bool isOpenedBy(const CoveredText& later, std::string_view written) const;
  /// The same where it is still this text, whoever saves it then: none that took its place.
  bool isLeftOpenIn(const CoveredText& later, std::string_view written) const;
  /// Whether another text took its place, as where somebody chose another note.
  bool isReplacedBy(const CoveredText& later) const;
  /// The text is this one from now on. It remembers what went away, unless another took its place.
  void become(CoveredText later);

 private:
  /// How much both texts have in common at their beginnings, and then at their ends.
  struct Common {
    size_t before = 0, behind = 0;
  };
  Common commonWith(const CoveredText& other) const;
  /// Whether all that can be read in one of both stands in the other too, in that order, as after replacing each
  /// letter.
  bool goesOnIn(const CoveredText& later) const;
  std::u32string values() const;
  /// The values of this text that do not stand in the later one.
  std::u32string missingIn(const CoveredText& later) const;

  std::u32string signs_;
  size_t length_ = 0;    ///< of the text itself
  std::u32string gone_;  ///< stood there at some time, and does no more
};

/// What agents wrote into texts, piece by piece: whatever looks like a secret in it is none that they could read there.
class WrittenText {
 public:
  void add(std::string_view text);
  /// Leaves out the values that agents wrote themselves.
  std::vector<Base::Range> others(std::string_view text, std::vector<Base::Range> hidden) const;

 private:
  std::string all_;  ///< the newest at the end
};

}  // namespace PlimCore
