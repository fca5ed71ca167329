#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Secrets/KnownTexts.h"
#include "PlimCore/Secrets/SecretSure.h"
#include "PlimCore/Secrets/SecretWhy.h"
#include "PlimCore/Secrets/WordForm.h"
#include "PlimCore/Shared/SignInPlace.h"

namespace PlimCore {

/// The secrets that were hidden from agents in this run, by the ids under which agents know them. An id says nothing
/// about its value; a value keeps its id in one place as long as the host runs, and has another elsewhere, so that no
/// text tells whether it holds the same as another. Of the vault's values only their item is held. Any thread may call.
class SeenSecrets {
 public:
  /// Holds the newest `kept` values.
  explicit SeenSecrets(size_t kept);
  ~SeenSecrets();

  /// Where a text stands.
  struct Where {
    std::string place;   ///< a window, a site, a command
    std::string around;  ///< what goes in there may show there: an application, a site, all commands
  };
  struct Seen {
    std::string value;                ///< empty for a value of the vault
    std::vector<std::string> keptAs;  ///< the names under which the vault may keep it
    SecretWhy why = SecretWhy::key;
    TextSource source;
    SecretSure sure = SecretSure::form;
    std::string around = {};  ///< where it stood
    bool canBeGuessed = false;
  };

  /// Remembers a value, why it was hidden and where it was read. Gives its reference; for a code that the person gave
  /// there, the one under which it was given.
  SecretRef reference(std::string_view value, SecretWhy why, const TextSource& from, const Where& where = {},
                      SecretSure sure = SecretSure::form, FoundBy by = FoundBy::rule);
  /// The same for a value of the vault, which is not held itself.
  SecretRef vaultReference(std::string_view value, std::vector<std::string> keptAs, const TextSource& from,
                           const Where& where = {});
  /// The one reference for all that looks like a value that an agent put in there; it stands for none of them.
  SecretRef alike(const TextSource& from, const Where& where);
  /// An agent has put the value in around there, from where it must not come back in pieces. The value is not held.
  /// `shows` where it can be read once it is in; a password field shows nothing.
  void put(std::string_view value, const std::string& around, bool shows = true);
  /// An agent has put in who the person is there, or a text that they gave: pages show it, and the agent need not read
  /// it. One that may be an ordinary word is let be.
  void putPersonal(std::string_view text, const std::string& around);
  /// Nothing when it was never seen or is too old.
  std::optional<Seen> find(const SecretRef& ref) const;
  /// Whether the reference stands for that value.
  bool isFor(const SecretRef& ref, std::string_view value) const;

  struct Given {
    std::string code;
    SignInPlace at;
    std::string around = {};
  };
  /// Holds a code of the person's under the next number, until it is dropped. From then on it is personal.
  SecretRef give(std::string code, SignInPlace at, std::string around);
  void drop(const SecretRef& given);
  std::optional<Given> given(const SecretRef& ref) const;

  /// What to look for in a text: what nobody can guess, and around the place where they stood or were put in the other
  /// secrets.
  struct Known {
    std::shared_ptr<const KnownTexts> everywhere, here;
    std::shared_ptr<const std::vector<WordForm>> forms;  ///< of those here
    /// Of the values that an agent put in here and that could be guessed: all that looks like them is covered.
    std::shared_ptr<const std::vector<WordForm>> alike;
  };
  /// What only the level "strict" hid is looked for at that level alone.
  Known known(const std::string& around, bool isStrict = false) const;

  /// Where what an agent copied was put in.
  static constexpr std::string_view clipboard = "clipboard";
  /// An agent has pasted what it is not to read: whatever was copied, or put in elsewhere, counts as put in around
  /// there.
  void pasted(const std::string& around);

  /// An agent wrote the text itself.
  void wrote(std::string_view text);
  /// Whether the value stands in what agents wrote.
  bool isWritten(std::string_view value) const;

 private:
  struct Put {
    std::vector<KnownTexts::Entry> pieces;  ///< none for what could be guessed: all that looks like it is meant
    std::string around;                     ///< empty for what nobody can guess
    WordForm form;
    bool operator==(const Put&) const = default;
  };
  SecretRef remember(std::string_view value, const std::string& place, Seen seen);
  void remember(Put put);
  KnownTexts::Entry entryOf(std::string_view value) const;
  std::string idOf(std::string_view value, const std::string& place) HOLDING(monitor_);
  Known listed(const std::string& around, bool isStrict) const HOLDING(monitor_);
  void note(std::string_view value, FoundBy by) HOLDING(monitor_);

  const size_t kept_;
  const uint64_t salt_;
  mutable Base::Monitor monitor_;
  std::map<std::pair<std::string, KnownTexts::Entry>, std::string> ids_
      GUARDED_BY(monitor_);  // by place; also of values held no more
  std::unordered_map<std::string, KnownTexts::Entry> valueOf_ GUARDED_BY(monitor_);  // by id
  std::unordered_map<std::string, Seen> seen_ GUARDED_BY(monitor_);                  // by id
  std::deque<std::string> order_ GUARDED_BY(monitor_);                               // ids of seen_, newest last
  std::deque<Put> put_ GUARDED_BY(monitor_);                                         // the newest last
  std::map<std::string, Given> given_ GUARDED_BY(monitor_);                          // by id
  int64_t givenCount_ GUARDED_BY(monitor_) = 0;
  std::string written_ GUARDED_BY(monitor_);                       // the newest at the end
  std::map<KnownTexts::Entry, bool> strict_ GUARDED_BY(monitor_);  // what "strict" hid: whether it alone did
  mutable std::map<std::pair<std::string, bool>, Known> known_
      GUARDED_BY(monitor_);  // by what is around, and the level; none after a change, until somebody asks
};

}  // namespace PlimCore
