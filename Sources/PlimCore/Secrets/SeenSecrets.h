#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "PlimCore/Secrets/KnownTexts.h"
#include "PlimCore/Secrets/SecretSure.h"
#include "PlimCore/Secrets/SecretWhy.h"
#include "PlimCore/Shared/SignInPlace.h"

namespace PlimCore {

/// The secrets that were hidden from agents in this run, by the ids under which agents know them. An id says nothing
/// about its value; a value keeps its id as long as the host runs. Of the vault's values only their item is held. Any
/// thread may call.
class SeenSecrets {
 public:
  /// Holds the newest `kept` values.
  explicit SeenSecrets(size_t kept);
  ~SeenSecrets();

  struct Seen {
    std::string value;                ///< empty for a value of the vault
    std::vector<std::string> keptAs;  ///< the names under which the vault may keep it
    SecretWhy why = SecretWhy::key;
    TextSource source;
    SecretSure sure = SecretSure::form;
  };

  /// Remembers a value, why it was hidden and where it was read. Gives its reference; for a code that the person gave,
  /// the one under which it was given.
  SecretRef reference(std::string_view value, SecretWhy why, const TextSource& from,
                      SecretSure sure = SecretSure::form);
  /// The same for a value of the vault, which is not held itself.
  SecretRef vaultReference(std::string_view value, std::vector<std::string> keptAs, const TextSource& from);
  /// An agent has put the value somewhere, from where it must not come back in pieces. The value is not held.
  void put(std::string_view value);
  /// An agent has put in who the person is there, or a text that they gave: pages show it, and the agent need not read
  /// it. One that may be an ordinary word is let be.
  void putPersonal(std::string_view text, SecretWhy why);
  /// Nothing when it was never seen or is too old.
  std::optional<Seen> find(const SecretRef& ref) const;
  /// Whether the reference stands for that value.
  bool isFor(const SecretRef& ref, std::string_view value) const;

  struct Given {
    std::string code;
    SignInPlace at;
  };
  /// Holds a code of the person's under the next number, until it is dropped. From then on it is personal.
  SecretRef give(std::string code, SignInPlace at);
  void drop(const SecretRef& given);
  std::optional<Given> given(const SecretRef& ref) const;

  /// The codes, and the held values that are secrets wherever they stand, to find them in texts.
  std::shared_ptr<const KnownTexts> known() const;

 private:
  SecretRef remember(std::string_view value, Seen seen);
  KnownTexts::Entry entryOf(std::string_view value) const;
  std::string idOf(std::string_view value);  // under mutex_

  const size_t kept_;
  const uint64_t salt_;
  mutable std::mutex mutex_;
  std::map<KnownTexts::Entry, std::string> ids_;    // also of values that are held no more
  std::unordered_set<std::string> used_;            // those of ids_
  std::unordered_map<std::string, Seen> seen_;      // by id
  std::deque<std::string> order_;                   // ids of seen_, newest last
  std::deque<std::vector<KnownTexts::Entry>> put_;  // the newest last
  std::map<std::string, Given> given_;              // by id
  int64_t givenCount_ = 0;
  mutable std::shared_ptr<const KnownTexts> known_;  // missing after a change, until somebody asks
};

}  // namespace PlimCore
