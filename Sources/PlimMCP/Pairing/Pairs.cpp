#include "PlimMCP/Pairing/Pairs.h"

#include <algorithm>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"

namespace PlimMCP {
namespace {

constexpr size_t longestName = 26;
constexpr size_t idLength = 16;
constexpr std::string_view doorStart = "https://m-";
constexpr size_t doorIDLength = 32;

bool isOf(std::string_view text, std::string_view letters) {
  return text.find_first_not_of(letters) == std::string_view::npos;
}
constexpr std::string_view hexDigits = "0123456789abcdef";
constexpr std::string_view lowerLetters = "abcdefghijklmnopqrstuvwxyz";
constexpr std::string_view labelLetters = "abcdefghijklmnopqrstuvwxyz0123456789-";
constexpr std::string_view nameLetters = "abcdefghijklmnopqrstuvwxyz0123456789-_";

/// "https://m-<32 hexadecimal digits>.<label>…"
bool isDoor(std::string_view address) {
  if (!address.starts_with(doorStart)) return false;
  std::vector<std::string_view> labels = Base::split(address.substr(doorStart.size()), '.', true);
  if (labels.size() < 2 || labels[0].size() != doorIDLength || !isOf(labels[0], hexDigits)) return false;
  return std::all_of(labels.begin() + 1, labels.end(),
                     [](std::string_view label) { return !label.empty() && isOf(label, labelLetters); });
}

}  // namespace

BASE_FIELDS(Pair) {
  field("id", it.id);
  field("name", it.name);
  field("hostKey", it.hostKey);
  field("made", it.made);
}

BASE_FIELDS(Peer) {
  field("name", it.name);
  field("id", it.id);
  field("door", it.door);
  field("made", it.made);
}

template <class Machine>
std::optional<Machine> MachineBook<Machine>::named(const std::string& name) const {
  for (Machine& each : store_.load()) {
    if (each.name == name) return std::move(each);
  }
  return std::nullopt;
}

template <class Machine>
std::variant<Machine, PairRefusal> MachineBook<Machine>::add(const Machine& machine) {
  if (!Pairs::isName(machine.name)) return PairRefusal::badName;
  std::variant<Machine, PairRefusal> answer = machine;
  bool kept = store_.change([&](std::vector<Machine>& all) {
    auto known = std::find_if(all.begin(), all.end(), [&](const Machine& each) { return each.id == machine.id; });
    if (known != all.end()) {
      if (known->name == machine.name) {
        answer = *known;
      } else {
        answer = PairRefusal::paired;
      }
    } else if (std::any_of(all.begin(), all.end(), [&](const Machine& each) { return each.name == machine.name; })) {
      answer = PairRefusal::nameTaken;
    } else {
      all.push_back(machine);
    }
  });
  if (!kept && std::holds_alternative<Machine>(answer)) return PairRefusal::notKept;
  return answer;
}

template <class Machine>
std::optional<size_t> MachineBook<Machine>::removeIf(const std::function<bool(const Machine&)>& gone) {
  size_t removed = 0;
  bool kept = store_.change([&](std::vector<Machine>& all) { removed = std::erase_if(all, gone); });
  return kept ? std::optional(removed) : std::nullopt;
}

template class MachineBook<Pair>;
template class MachineBook<Peer>;

bool Pairs::isName(std::string_view name) {
  return !name.empty() && name.size() <= longestName && isOf(name.substr(0, 1), lowerLetters) &&
         isOf(name, nameLetters);
}

std::string Pairs::id(const std::string& hostKey, const PairNumber::SHA256& sha256) {
  return Base::hex(sha256(hostKey).substr(0, idLength / 2));
}

std::optional<Pair> Pairs::withID(const std::string& id) const {
  for (Pair& each : store_.load()) {
    if (each.id == id) return std::move(each);
  }
  return std::nullopt;
}

std::optional<int64_t> Pairs::cut(const std::string& id,
                                  const std::function<std::optional<int64_t>(const std::string& pair)>& revoke) {
  if (!withID(id)) return std::nullopt;
  std::optional<int64_t> keys = revoke(id);
  if (!keys || !removeIf([&](const Pair& each) { return each.id == id; })) return std::nullopt;
  return keys;
}

std::variant<Peer, Peers::EntryError> Peers::entry(std::string_view text, double now) {
  std::vector<std::string_view> words = Base::words(text);
  if (words.size() != 2) return EntryError::shape;
  std::string_view door = words[1];
  while (door.ends_with('/')) door.remove_suffix(1);
  if (!isDoor(door)) return EntryError::door;
  return Peer{std::string(words[0]), std::string(door.substr(doorStart.size(), idLength)), std::string(door), now};
}

bool Peers::forget(const std::string& name) {
  return removeIf([&](const Peer& each) { return each.name == name; }).value_or(0) > 0;
}

}  // namespace PlimMCP
