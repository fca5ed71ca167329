#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "Base/Files/Files.h"
#include "Base/Threads/Monitor.h"

namespace System {

/// The keys of a person's keychains, by the keychains' ids. Each lies in a file of its own, as it is or sealed with the
/// person's login password, and in the desktop's keyring; docs/keychain.md tells when. Any thread may call.
class KeychainKeys {
 public:
  static constexpr size_t keySize = 32;

  /// The keyring, as far as it asks nobody. Both throw where it is locked, or there is none.
  struct Safe {
    virtual ~Safe() = default;
    virtual std::optional<std::string> find(const std::string& id) = 0;
    virtual void add(const std::string& id, const std::string& text) = 0;
  };

  /// `start` is another text after each start of the computer. With each `cost` more, guessing a password takes twice
  /// as long, and so does every use of one.
  KeychainKeys(Base::Path folder, std::string start, std::shared_ptr<Safe> safe, char cost = 17)
      : folder_(std::move(folder)), start_(std::move(start)), safe_(std::move(safe)), cost_(cost) {}

  /// Those of the person who runs the program, which has them open once it was told the password.
  static KeychainKeys& own();
  /// Before the first use of `own`. Without it there is no keyring.
  static void useSafe(std::shared_ptr<Safe> safe);

  /// Throws std::runtime_error, which says why it cannot be read.
  std::string key(const std::string& id);
  void add(const std::string& id, const std::string& key);

  /// Brings the keys that were asked for into the keyring. False where one is not there yet, or none was asked for.
  bool share();

  /// With the person's login password, which they have just typed: opens the keys that were asked for, and seals their
  /// files with it, also anew. Only what the machine itself `keeps` is the same the next time, and seals. False where a
  /// file was sealed with an earlier password and nothing else has the key.
  bool open(const std::string& password, bool keeps);
  /// Whether a key that was asked for waits for a password.
  bool waits();

 private:
  struct Shared;

  Base::Path file(const std::string& id) const;
  void remember(const std::string& id, const std::string& key);
  std::map<std::string, std::string> asked();
  std::optional<Shared> shared(const std::string& id);
  std::optional<std::string> quietly(const std::string& id, std::string_view sealed);
  std::optional<Shared> bring(const std::string& id, const std::string& key);
  bool isSafe(const std::string& id, const std::string& key);
  void seal(const std::string& id, const std::string& key, const std::string& password);

  const Base::Path folder_;
  const std::string start_;
  const std::shared_ptr<Safe> safe_;
  const char cost_;
  Base::Monitor monitor_;
  std::map<std::string, std::string> known_ GUARDED_BY(monitor_);  // empty where only the id was asked for
  double silentUntil_ GUARDED_BY(monitor_) = 0;                    // the keyring, which was locked a moment ago
};

}  // namespace System
