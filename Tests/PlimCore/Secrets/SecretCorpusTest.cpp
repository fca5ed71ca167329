#include <gtest/gtest.h>

#include <map>

#include "Base/Text/Text.h"
#include "Corpus/Corpus.h"
#include "PlimCore/Filter/RuleFilter.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"

namespace PlimCore {
namespace {

struct Count {
  int texts = 0, secrets = 0, missed = 0, falseAlarms = 0;
  Count& operator+=(const Count& other) {
    texts += other.texts, secrets += other.secrets, missed += other.missed, falseAlarms += other.falseAlarms;
    return *this;
  }
};

RuleFilter filterOf(SecretLevel level) {
  RuleFilter::Parts parts;
  parts.store = std::make_shared<MemoryStore>();
  parts.seen = std::make_shared<SeenSecrets>(256);
  parts.digests = std::make_shared<VaultDigests>(4, 8);
  parts.digests->set("corpus", vaultOfCorpus());
  return RuleFilter(Policy(), SecretRulesFile{.level = level}, parts);
}

/// The text around a range, for the reader of a failure.
std::string around(const std::string& text, Base::Range range) {
  const size_t from = range.from - std::min<size_t>(range.from, 40);
  const std::string found = text.substr(from, range.from - from) + "«" + std::string(range.of(text)) + "»";
  return Base::replaced(found + text.substr(range.to, 20), "\n", "⏎");
}

bool isCovered(Base::Range secret, const std::vector<Base::Range>& by) {
  size_t from = secret.from;
  for (const Base::Range& each : by) {
    if (each.from <= from && each.to > from) from = each.to;
  }
  return from >= secret.to;
}

Count count(const RuleFilter& filter, const Sample& sample, std::string& told, uint32_t round = 0) {
  const Expected expected = drawn(sample, round);
  const std::vector<Base::Range> found = filter.spans(expected.text, TextSource::result);
  Count count{1, static_cast<int>(expected.secrets.size()), 0, 0};
  for (const Base::Range& secret : expected.secrets) {
    if (isCovered(secret, found)) continue;
    count.missed++;
    told += "missed: " + around(expected.text, secret) + "\n";
  }
  for (const Base::Range& each : found) {
    if (std::ranges::any_of(expected.secrets, [&](Base::Range secret) {
          return secret.from <= each.from + 3 && each.to <= secret.to + 3;
        })) {
      continue;
    }
    count.falseAlarms++;
    told += "false alarm: " + around(expected.text, each) + "\n";
  }
  return count;
}

/// What is missed by now is mostly passwords that only a person takes for one. The figures stand in
/// docs/secret-filter.md.
TEST(SecretFilter, FindsTheSecretsOfTheCorpus) {
  struct Bar {
    SecretLevel level;
    int missed, falseAlarms;
  };
  for (const Bar& bar : {Bar{SecretLevel::strict, 11, 63}, {SecretLevel::normal, 11, 0}, {SecretLevel::loose, 14, 0}}) {
    const RuleFilter filter = filterOf(bar.level);
    std::map<std::string_view, Count> counts;
    std::string told;
    Count sum;
    for (const Sample& sample : corpus()) {
      const Count one = count(filter, sample, told);
      counts[sample.kind] += one;
      sum += one;
    }
    for (const auto& [kind, all] : counts) {
      told += std::string(kind) + ": " + std::to_string(all.texts) + " texts, " + std::to_string(all.secrets) +
              " secrets, " + std::to_string(all.missed) + " missed, " + std::to_string(all.falseAlarms) +
              " false alarms\n";
    }
    EXPECT_LE(sum.missed, bar.missed) << told;
    EXPECT_LE(sum.falseAlarms, bar.falseAlarms) << told;
  }
}

/// What one text gave away hides nothing in the next, and no draw of the made-up values makes a difference.
TEST(SecretFilter, DoesAsWellOnThousandsOfValuesInARow) {
  const RuleFilter filter = filterOf(SecretLevel::normal);
  std::string told;
  Count sum;
  for (uint32_t round = 0; round < 50; round++) {
    for (const Sample& sample : corpus()) {
      sum += count(filter, sample, told, round);
      filter.hide(drawn(sample, round).text, TextSource::result);
    }
  }
  EXPECT_GT(sum.secrets, 5000);
  EXPECT_LE(sum.missed, 50 * 11 + 25) << told;
  EXPECT_EQ(sum.falseAlarms, 0) << told;
}

}  // namespace
}  // namespace PlimCore
