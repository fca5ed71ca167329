#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Files/Files.h"
#include "Base/JSON/Record.h"
#include "Base/Threads/Monitor.h"
#include "Base/Time/Date.h"

namespace System {

/// A keychain cannot be used. The message is a whole sentence; `status` is the number that texts and logs show.
struct KeychainProblem : std::runtime_error {
  KeychainProblem(const std::string& what, int status) : std::runtime_error(what), status(status) {}
  int status;
};

constexpr int keychainNotFound = -25300;
constexpr int keychainDamaged = -25295;
constexpr int keychainLocked = -25308;  ///< its key cannot be read
constexpr int keychainUnwritten = -61;  ///< a full disk, or a file that is not ours to write

struct KeychainItem {
  std::string service;  ///< whose it is
  std::string account;  ///< its name there; the two together are unique
  std::string label;    ///< for a person who looks into the keychain
  Base::Data about;     ///< whatever the service notes beside the value; not sealed apart
  Base::Data sealed;    ///< the value; Keychain::value opens it
  Base::Date made;
  Base::Date changed;
  std::string revision;  ///< another one after each change
  bool operator==(const KeychainItem&) const = default;
};
BASE_JSON(KeychainItem);

using KeychainItems = std::vector<KeychainItem>;

/// Secrets under names in one sealed file, which only the user can read (docs/keychain.md). Every call sees what other
/// processes wrote. A change is on the disk as a whole when its call returns, or not at all; only where the disk could
/// not flush its folder, a power cut may undo it. A file that is damaged or whose key is missing is never written over:
/// every call throws KeychainProblem until it is mended. Any thread may call. Values are in memory only while a caller
/// has them.
class Keychain {
 public:
  /// One that is not there is empty, and made by the first change.
  explicit Keychain(Base::Path file) : file_(std::move(file)) {}

  /// That of the person who runs the program.
  static Base::Path standardFile();

  const Base::Path& file() const { return file_; }

  /// In the order in which they were made. The same list again means that nothing changed.
  std::shared_ptr<const KeychainItems> items() const;
  static const KeychainItem* find(const KeychainItems& items, std::string_view service, std::string_view account);
  std::string value(const KeychainItem& item) const { return values({&item}).front(); }
  std::vector<std::string> values(const std::vector<const KeychainItem*>& items) const;

  /// Makes the file when there is none.
  void make() const;

  class Draft;
  /// Changes the items in one step, which excludes all others. What `work` throws leaves the keychain as it was.
  void change(const std::function<void(Draft&)>& work) const;

 private:
  struct Known;

  std::shared_ptr<const Known> known() const;
  void write(const std::string& id, KeychainItems items, std::string_view key) const;

  const Base::Path file_;
  mutable Base::Monitor monitor_;
  mutable std::shared_ptr<const Known> known_ GUARDED_BY(monitor_);  // as last read or written
};

/// A keychain's items while they change.
class Keychain::Draft {
 public:
  const KeychainItem* find(std::string_view service, std::string_view account) const {
    return Keychain::find(items_, service, account);
  }
  /// Adds an item, or replaces the one of that name; its times and revision are set here.
  void put(KeychainItem item, std::string_view value);
  /// The same with the value that the item has already.
  void put(KeychainItem item);
  void remove(std::string_view service, std::string_view account);

 private:
  friend Keychain;
  Draft(KeychainItems items, std::string_view key) : items_(std::move(items)), key_(key) {}

  KeychainItems items_;
  std::string_view key_;
  bool changed_ = false;
};

}  // namespace System
