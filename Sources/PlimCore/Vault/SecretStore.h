#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "Base/JSON/Record.h"
#include "Base/Time/Date.h"
#include "PlimCore/Vault/TypedItem.h"
#include "PlimCore/Vault/VaultItem.h"
#include "PlimWords/Phrase.h"

namespace PlimCore {

struct CorePolicy;

/// An item as a store lists it.
struct KeptSecret {
  VaultItem item;
  std::optional<Base::Date> kept;  ///< when the store first kept it, where it keeps that

  /// A plain value, new and with nothing else set.
  static KeptSecret value(std::string name, std::optional<Base::Date> kept = {});

  const std::string& name() const { return item.name; }
  bool operator==(const KeptSecret&) const = default;
};
BASE_JSON(KeptSecret);

struct StoredItem {
  std::string value;  ///< as kept: bare, or a VaultValue in its stored form
  VaultItem item;

  bool operator==(const StoredItem&) const = default;
};

/// The item of that name; null when there is none.
const KeptSecret* current(const std::vector<KeptSecret>& items, std::string_view name);
/// The same, or the only one that once had the name.
const KeptSecret* named(const std::vector<KeptSecret>& items, std::string_view name);

struct SecretNameTaken : std::runtime_error {
  explicit SecretNameTaken(std::string name);
  std::string name;
};

/// A place that keeps values under names. Each operation is one step, whatever other threads do at the same time; all
/// but `place` may throw the store's own errors.
class SecretStore {
 public:
  virtual ~SecretStore() = default;

  /// Where the values live, for the person.
  virtual PlimWords::Phrase place() const = 0;
  virtual std::vector<KeptSecret> items() = 0;
  virtual std::optional<std::string> value(const std::string& name) = 0;
  virtual std::map<std::string, std::string> allValues();

  /// Replaces an item of that name, value and description.
  void keep(const std::string& value, const VaultItem& item) { keepAll({{value, item}}); }
  void keepAll(const std::vector<StoredItem>& items);
  /// Replaces the description of the item of that name. Throws SecretUnknown when there is none.
  void describe(const VaultItem& item);
  /// Gives an item a new name and description. Throws SecretUnknown when `old` is not kept, SecretNameTaken when the
  /// new name is.
  void rename(const std::string& old, const VaultItem& item);
  /// A name that is not kept is no error.
  void remove(const std::string& name);

  /// Steps that read items, change them and write them back, as one change: none that others make meanwhile is lost.
  /// `steps` gets the store to work on, works on no other, and returns what this returns. A store that others can write
  /// to from elsewhere has it begin anew when they did.
  template <class Steps>
  auto asOne(Steps steps) {
    using Answer = std::invoke_result_t<Steps, SecretStore&>;
    if constexpr (std::is_void_v<Answer>) {
      doAsOne(steps);
    } else {
      std::optional<Answer> answer;
      doAsOne([&](SecretStore& store) { answer.emplace(steps(store)); });
      return *std::move(answer);
    }
  }
  class Writing;
  using Steps = std::function<void(Writing&)>;
  /// All that is written comes this way.
  virtual void doAsOne(const Steps& steps) = 0;
};

/// A store while it changes. One that is near is its own: it only keeps changes apart.
class SecretStore::Writing : public SecretStore {
 public:
  void doAsOne(const Steps& steps) override;

  // The writes themselves.
  virtual void doKeep(const std::vector<StoredItem>& items) = 0;
  virtual void doDescribe(const VaultItem& item) = 0;
  virtual void doRename(const std::string& old, const VaultItem& item) = 0;
  virtual void doRemove(const std::string& name) = 0;

 private:
  std::recursive_mutex changing_;  // one such change makes use of another
};

/// A change that passes through to that of another store; whoever derives from it adds what it has to do with it.
class WritingOn : public SecretStore::Writing {
 public:
  explicit WritingOn(Writing& inner) : inner_(inner) {}

  PlimWords::Phrase place() const override { return inner_.place(); }
  std::vector<KeptSecret> items() override { return inner_.items(); }
  std::optional<std::string> value(const std::string& name) override { return inner_.value(name); }
  std::map<std::string, std::string> allValues() override { return inner_.allValues(); }

 protected:
  Writing& inner_;
};

// What every store can do through the operations above, each as one change.

/// The items that have a value, in the store's order.
std::vector<StoredItem> storedItems(SecretStore& store);
/// Keeps a plain value, also in place of an item of any other kind, which leaves to the new one only who may use it
/// and its collections.
void keepValue(SecretStore& store, const std::string& value, const std::string& name,
               const std::optional<std::string>& collection);
/// Says whether a kept value is no secret.
std::optional<TypedItem::Refusal> setPlain(SecretStore& store, const std::string& name, bool plain);
/// Puts the items of those names into collections and takes them out of others. Throws SecretUnknown, before anything
/// changes, for a name that is not kept.
void regroup(SecretStore& store, const std::vector<std::string>& names, const std::vector<std::string>& adding,
             const std::vector<std::string>& leaving);
/// Puts the items of those names into one collection alone, or into none. Throws like `regroup`.
void shelve(SecretStore& store, const std::vector<std::string>& names, const std::optional<std::string>& collection);
/// Gives an item a new name; the old one is remembered.
std::optional<TypedItem::Refusal> rename(SecretStore& store, const std::string& old, const std::string& name);
/// Changes a login's password, its seed of one-time codes (an empty text removes it), or both, at that time in seconds
/// since 1970. Throws SecretUnknown when the item has no value.
void change(SecretStore& store, VaultItem item, const std::optional<std::string>& password,
            const std::optional<std::string>& oneTime, const CorePolicy& policy, double at);

}  // namespace PlimCore
