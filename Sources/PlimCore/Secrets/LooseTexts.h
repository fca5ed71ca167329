#pragma once

#include <cstdint>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Base/Text/Pattern.h"
#include "PlimCore/Secrets/Beginnings.h"

namespace PlimCore {

/// Finds secrets that a program writes in its own way: in groups of letters, with other signs or none between them, in
/// other case, or cut off, as in the name of a draft. Only letters and figures count. Like KnownTexts it holds none.
class LooseTexts {
 public:
  /// Of a secret or of its first part, long enough to be nothing else.
  struct Form {
    uint16_t mark = 0;
    uint64_t hash = 0;
    bool isWhole = false;
  };
  /// None for a text that is too short or too plain, or has lines.
  static std::vector<Form> formsOf(std::string_view text, uint64_t salt);

  explicit LooseTexts(uint64_t salt) : salt_(salt), beginnings_(static_cast<uint32_t>(salt)) {}
  void add(const std::vector<Form>& forms);

  /// Where they stand, in order.
  std::vector<Base::Range> find(std::string_view text) const;

 private:
  bool mayBegin(std::string_view text, size_t at) const;
  Base::Range matchAt(std::string_view text, size_t at) const;

  const uint64_t salt_;
  Beginnings beginnings_;
  std::unordered_map<uint64_t, bool> forms_;  ///< by their hashes, with whether they are whole
};

}  // namespace PlimCore
