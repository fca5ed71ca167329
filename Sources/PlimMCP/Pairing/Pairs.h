#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimMCP/Keys/RecordStore.h"
#include "PlimMCP/Pairing/PairNumber.h"

/// The machines that this one knows: pairs hold agent keys of this machine, peers are asked for keys of theirs.
namespace PlimMCP {

struct Pair {
  std::string id;       ///< made of the host key
  std::string name;     ///< that the machine asked for
  std::string hostKey;  ///< in Base64, as it was sent
  double made = 0;      ///< since 1970
  bool operator==(const Pair&) const = default;
};
BASE_JSON(Pair);

struct Peer {
  std::string name;  ///< that the person gave it
  std::string id;
  std::string door;  ///< its address, without "/" at the end
  double made = 0;   ///< since 1970
  bool operator==(const Peer&) const = default;
};
BASE_JSON(Peer);

enum class PairRefusal {
  badName,
  nameTaken,
  paired,  ///< the machine is known by another name
  notKept  ///< the book could not be written
};
constexpr auto textsOf(PairRefusal) {
  using enum PairRefusal;
  return Base::texts<PairRefusal>(
      {{badName, "bad_name"}, {nameTaken, "name_taken"}, {paired, "paired"}, {notKept, "not_kept"}});
}

/// Where a book of machines lies.
template <class Machine>
using MachineStore = RecordStore<Machine>;
using PairStore = MachineStore<Pair>;
using PeerStore = MachineStore<Peer>;

/// What both books do. They hold nothing themselves.
template <class Machine>
class MachineBook {
 public:
  /// The store outlives the book.
  explicit MachineBook(MachineStore<Machine>& store) : store_(store) {}

  std::vector<Machine> all() const { return store_.load(); }
  std::optional<Machine> named(const std::string& name) const;
  /// The machine as it is in the book now: an earlier entry of the same id and name stays.
  std::variant<Machine, PairRefusal> add(const Machine& machine);

 protected:
  /// How many were removed; missing when that was not stored.
  std::optional<size_t> removeIf(const std::function<bool(const Machine&)>& gone);

  MachineStore<Machine>& store_;
};

class Pairs : public MachineBook<Pair> {
 public:
  using MachineBook::MachineBook;

  /// 1 to 26 lower-case letters, digits, "_" and "-", the first a letter.
  static bool isName(std::string_view name);
  static std::string id(const std::string& hostKey, const PairNumber::SHA256& sha256);

  std::optional<Pair> withID(const std::string& id) const;
  /// Revokes the pair's agent keys, then forgets it. `revoke` gives how many keys there were, and nothing when they
  /// could not be taken back; then the pair stays. Missing when no pair was cut.
  std::optional<int64_t> cut(const std::string& id,
                             const std::function<std::optional<int64_t>(const std::string& pair)>& revoke);
};

class Peers : public MachineBook<Peer> {
 public:
  using MachineBook::MachineBook;

  enum class EntryError {
    shape,  ///< not two words
    door    ///< no address of a door
  };
  /// What the person typed: a name and the address of the machine's door.
  static std::variant<Peer, EntryError> entry(std::string_view text, double now);
  bool forget(const std::string& name);
};
constexpr auto textsOf(Peers::EntryError) {
  return Base::texts<Peers::EntryError>({{Peers::EntryError::shape, "shape"}, {Peers::EntryError::door, "door"}});
}

}  // namespace PlimMCP
