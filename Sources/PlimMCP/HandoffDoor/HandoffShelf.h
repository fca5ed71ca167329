#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "PlimMCP/Handoff/HandoffCard.h"

namespace PlimMCP {

/// Something is kept at the destination that may not be written over. The message tells the asker.
struct HandoffExists : std::runtime_error {
  using std::runtime_error::runtime_error;
  HandoffExists() : std::runtime_error("that item was kept in the meantime; send replace: true to write over it") {}
};

/// The source holds nothing at the moment of moving.
struct HandoffMissing : std::runtime_error {
  explicit HandoffMissing(const std::string& name) : std::runtime_error("nothing is kept as " + name + " any more") {}
};

/// A value of the keychain as it was read.
struct HandoffSnapshot {
  std::string value;
  std::string generation;  ///< another one after each change
  bool operator==(const HandoffSnapshot&) const = default;
};

/// A hand-off that has ended.
struct HandoffDone {
  enum class Outcome { moved, declined, timedOut, failed };

  std::string by;
  Handoff::Source source;
  Handoff::Place to;
  Outcome outcome = Outcome::failed;
};
constexpr auto textsOf(HandoffDone::Outcome) {
  using enum HandoffDone::Outcome;
  return Base::texts<HandoffDone::Outcome>(
      {{moved, "moved"}, {declined, "declined"}, {timedOut, "timedOut"}, {failed, "failed"}});
}

/// The vault and the keychain as hand-offs reach them. All but `forbids` and `record` throw when a place cannot be read
/// or written; the message is a whole sentence without any value. Any thread may call.
class HandoffShelf {
 public:
  using Address = Handoff::Address;

  virtual ~HandoffShelf() = default;

  /// The places for which alone the vault keeps an item; none for one that may go anywhere. The person is warned of
  /// them.
  virtual std::vector<std::string> placesOf(const std::string& name) = 0;
  /// A value of the vault, read for that holder of a key; missing when there is no such item. `warned`: the places that
  /// the person knew of when they approved. Throws when it is kept for others by now.
  virtual std::optional<std::string> vaultValue(const std::string& name, const std::string& by,
                                                const std::vector<std::string>& warned) = 0;
  /// Why an item that the vault has may not leave it so; missing when it may.
  virtual std::optional<std::string> refusesToGive(const std::string& name) = 0;
  /// Why the vault would not take a value under that name; missing when it would.
  virtual std::optional<std::string> refusesToKeep(const std::string& name, bool replace) = 0;
  /// Looks that up again and keeps the value, in one step. Throws HandoffExists.
  virtual void keep(const std::string& value, const std::string& name, const std::optional<std::string>& collection,
                    bool replace) = 0;

  /// Why the host may not touch that service in that group of the keychain, or any service there; missing when it may.
  virtual std::optional<std::string> forbids(const std::optional<std::string>& service, const std::string& group) = 0;
  virtual bool has(const Address& address) = 0;
  /// Missing when nothing is kept there.
  virtual std::optional<HandoffSnapshot> snapshot(const Address& address) = 0;
  /// Throws HandoffExists when something is kept there and may not be replaced.
  virtual void put(const std::string& value, const Address& address, bool replace) = 0;
  /// An item that is not there is no error.
  virtual void keychainRemove(const Address& address) = 0;

  virtual void record(const HandoffDone& done) = 0;
};

}  // namespace PlimMCP
