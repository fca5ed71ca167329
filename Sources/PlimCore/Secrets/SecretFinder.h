#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "PlimCore/Secrets/KeyRule.h"
#include "PlimCore/Secrets/KnownTexts.h"
#include "PlimCore/Secrets/OwnPatterns.h"
#include "PlimCore/Secrets/SecretFind.h"
#include "PlimCore/Secrets/SecretRules.h"
#include "PlimCore/Secrets/WordForm.h"

namespace PlimCore {

/// Finds secrets in texts: known ones, those that a form or a place gives away, and what the person's patterns match,
/// also where they are escaped, encoded or broken over lines. It never changes; any thread may use it.
class SecretFinder {
 public:
  /// Throws BadPattern.
  SecretFinder(const KeyRule& rule, const SecretRulesFile& file);

  /// Secrets that are known by their digests.
  struct Known {
    const KnownTexts* texts = nullptr;  ///< missing where only `alike` counts
    SecretWhy why = SecretWhy::key;
    SecretSure sure = SecretSure::form;
    std::span<const WordForm> forms = {};  ///< of those that could be guessed
    std::span<const WordForm> alike = {};  ///< all that looks like one of these is covered
  };

  /// In order and without overlaps. References that the text holds already are no secrets.
  SecretFinds find(std::string_view text, const TextPlace& at, std::span<const Known> known) const;
  /// The same for text read in a picture.
  SecretFinds findRead(std::string_view text, const TextPlace& at, std::span<const Known> known) const;
  /// Those alone that may be covered where the person reads what will run: secrets wherever they stand, in which
  /// nothing else can hide.
  SecretFinds findSure(std::string_view text, const TextPlace& at, std::span<const Known> known) const;

 private:
  SecretFinds findAll(std::string_view text, const TextPlace& at, std::span<const Known> known) const;
  /// What the person's patterns match when the lines are taken together.
  void findBrokenOwn(std::string_view text, SecretFinds& into) const;
  void findShapes(std::string_view text, const TextPlace& at, SecretFinds& into) const;

  const KeyRule rule_;
  const std::vector<KeyPage> keyPages_;
  const OwnPatterns own_;
};

}  // namespace PlimCore
