#pragma once

#include <cstddef>
#include <functional>
#include <string_view>

#include "PlimCore/Secrets/SecretFind.h"
#include "PlimCore/Secrets/SecretRules.h"

namespace PlimCore {

/// What a long run of letters and figures is, when its form says nothing: a key, a name, or a sum over other data.
/// Three signs speak for a key: it does not read as words, it stands in a place for a key or near a word like "token",
/// and its page shows keys.
struct KeyRule {
  SecretLevel level = SecretLevel::normal;
  size_t minChars = 32;    ///< the shortest run that can be a key; on a page that shows keys, `minCharsOnKeyPage`
  double wordShare = 0.7;  ///< a run reads as words when so much of its letters belongs to some
  size_t nearChars = 80;   ///< how far a word beside it speaks for it
  bool keyPage = false;

  static constexpr size_t minCharsOnKeyPage = 20;

  /// Adds the keys of an unbroken run, as eachRun gives it.
  void find(std::string_view text, Base::Range run, SecretFinds& into) const;

 private:
  void judge(std::string_view text, Base::Range piece, bool isInPath, SecretFinds& into) const;
};

/// The label before a place in a text: the name in `name=`, `"name": "`, `name: `; empty when there is none.
std::string_view labelBefore(std::string_view text, size_t at);

}  // namespace PlimCore
