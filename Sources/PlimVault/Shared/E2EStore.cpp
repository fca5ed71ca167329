#include "PlimVault/Shared/E2EStore.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "Base/Text/Text.h"
#include "Base/Threads/Task.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Settings/VaultPolicy.h"
#include "PlimCore/Vault/MemoryStore.h"

namespace PlimVault {
namespace {

using PlimWords::phrase;

constexpr double quick = 1;  // seconds in which a failure holds up nobody

PlimWords::Phrase wordsOf(E2EError::Kind kind, const std::string& service, const std::string& about) {
  switch (kind) {
    case E2EError::serverLost:
      return phrase("%@에 이 Mac의 금고(%@…)가 없어요", service, Base::first(about, 8));
    case E2EError::busy:
      if (about.empty()) return phrase("다른 기기가 먼저 썼어요. 다시 해 주세요");
      return phrase("다른 기기가 계속 먼저 써서 %@번 모두 못 썼어요", about);
    case E2EError::alreadyInVault:
      return phrase("이 Mac은 이미 plim 금고에 들어 있어요");
    case E2EError::noSuchVault:
      return phrase("이 복구 코드의 금고가 %@에 없어요", service);
    case E2EError::notInVault:
      return phrase("이 Mac은 plim 금고에 들어 있지 않아서 다른 기기를 더할 수 없어요");
    case E2EError::codeWaits:
      return phrase("아직 적지 않은 복구 코드가 있어요. 먼저 복구 코드를 적어 주세요");
    case E2EError::noSuchJoin:
      return phrase("이 참가 코드를 %@에서 찾지 못했어요 (시간이 지났거나 코드가 달라요)", service);
  }
  return {};
}

/// Names of members that are in the one list and not in the other; this device is no news to itself.
std::vector<std::string> newIn(const VaultMembers& list, const VaultMembers& seen, const DeviceKey& me) {
  std::vector<std::string> names;
  for (const VaultMember& each : list.members) {
    if (!seen.member(each.key) && each.key != me) names.push_back(each.name);
  }
  return names;
}

std::unique_ptr<PlimCore::SecretStore> copyOf(const OpenedVault& vault) {
  auto store = std::make_unique<PlimCore::MemoryStore>();
  for (const VaultEntry& each : vault.entries) store->keep(each.value, each.item);
  return store;
}

void tellWhatComesBack(VaultDoubt::About& doubt, const OpenedVault& shown, const OpenedVault& next) {
  const auto missingIn = [](const OpenedVault& vault, const OpenedVault& of) {
    std::set<std::string> there;
    for (const VaultEntry& each : vault.entries) there.insert(VaultBook::digestOf(each));
    std::vector<std::string> names;
    for (const VaultEntry& each : of.entries) {
      if (!there.contains(VaultBook::digestOf(each))) names.push_back(each.name());
    }
    std::ranges::sort(names);
    return names;
  };
  doubt.isKnown = true;
  doubt.back = missingIn(shown, next);
  doubt.again = missingIn(next, shown);
  std::erase_if(doubt.again, [&](const std::string& each) { return std::ranges::binary_search(doubt.back, each); });
}

void tellWhoComesBack(VaultDoubt::About& doubt, const OpenedVault& shown, const VaultHeld& held) {
  const std::vector<VaultMember>& now = shown.state.members.members;
  const std::vector<VaultMember> next = VaultBook::membersBack(shown, held.seen, {held.key.bytes});
  const auto missingIn = [](const std::vector<VaultMember>& list, const std::vector<VaultMember>& of) {
    std::vector<std::string> names;
    for (const VaultMember& each : of) {
      if (std::ranges::find(list, each.key, &VaultMember::key) == list.end()) names.push_back(each.name);
    }
    return names;
  };
  doubt.backIn = missingIn(now, next);
  doubt.out = missingIn(next, now);
}

/// Whether the lists name the same members, by the word of one of them.
bool areAlike(const VaultMembers& list, const VaultMembers& seen) {
  return seen.member(list.signer) && list.members.size() == seen.members.size() &&
         std::ranges::all_of(list.members, [&](const VaultMember& each) { return seen.member(each.key) != nullptr; });
}

/// Whether the list has the same key and nobody new: it came from an earlier one, by a device that did not know all.
bool isPartOf(const VaultMembers& list, const VaultMembers& seen) {
  return list.epoch == seen.epoch && std::ranges::all_of(list.members, [&](const VaultMember& each) {
           const VaultMember* row = seen.member(each.key);
           return row && *row == each;
         });
}

/// Whether a member was let in anew since, with another row. Whoever saw the other one takes neither, but a new key.
bool hasOtherRows(const VaultMembers& list, const std::vector<VaultMember>& members) {
  return std::ranges::any_of(members, [&](const VaultMember& each) {
    const VaultMember* row = list.member(each.key);
    return row && *row != each;
  });
}

}  // namespace

E2EError::E2EError(Kind kind, const std::string& service, const std::string& about)
    : SpokenError(wordsOf(kind, service, about)), kind(kind) {}

E2EStore::E2EStore(Services services) : services_(std::move(services)), tries_(services_.policy.vaultWriteTries) {}

PlimWords::Phrase E2EStore::place() const {
  return phrase("plim 금고 (%@, 종단간 암호화)", services_.policy.serviceDomain);
}

E2EStore::Turn::Turn(E2EStore& store) : came_(store.services_.time.now()), hold_(store.monitor_) {
  if (store.silence_ && came_ <= store.silentUntil_) std::rethrow_exception(store.silence_);
}

std::optional<VaultState> E2EStore::read(const std::string& vault) {
  const double began = services_.time.now();
  try {
    return server().read(vault, sealer());
  } catch (const std::exception&) {
    const double now = services_.time.now(), waited = now - began;
    if (waited > quick && !Base::currentStop().stop_requested()) {
      silence_ = std::current_exception();
      silentUntil_ = now + waited;
    }
    throw;
  }
}

/// This device has that of the list that it saw last.
VaultKey E2EStore::keyOf(const VaultMembers& list, const VaultHeld& held) const {
  return list == held.seen ? VaultKey{held.key.bytes} : VaultBook::key(list, sealer());
}

/// Missing when this device is in no vault.
std::optional<E2EStore::Shown> E2EStore::shown() {
  // Before the server is asked: what another program of this device writes meanwhile is no doubt.
  const std::optional<VaultHeld> held = device().load();
  if (!held) return std::nullopt;
  VaultMemory memory = device().memory(held->vault);
  std::optional<VaultState> state = read(held->vault);
  if (!state) throw E2EError(E2EError::serverLost, services_.policy.serviceDomain, held->vault);
  std::optional<VaultDoubt::Kind> ofList = trust(state->members, held->seen, memory);
  const VaultKey key = keyOf(state->members, *held);
  // As when a device that the server had lost was let in anew.
  const bool isSameKey = key.raw == held->key.bytes;
  if (ofList == VaultDoubt::Kind::earlier && isSameKey && areAlike(state->members, held->seen)) ofList.reset();
  OpenedVault vault = VaultBook::open(*std::move(state), key, sealer());
  std::optional<VaultDoubt::About> doubt = VaultBook::doubt(vault, memory, held->seen, ofList);
  std::optional<OpenedVault> before;
  if (doubt && doubt->kind == VaultDoubt::Kind::earlier) {
    before = last();
    if (before && !VaultBook::isRemembered(*before, memory)) before.reset();
    if (before) tellWhatComesBack(*doubt, vault, VaultBook::bringingBack(*before, vault, memory, sealer()));
    if (ofList && (before || isSameKey)) tellWhoComesBack(*doubt, vault, *held);
    // Another device brought it all back, or nothing that this one knows went. Who belongs to it is left to ask about.
    const bool isAllThere =
        before ? doubt->back.empty() && doubt->again.empty() : doubt->older.empty() && doubt->lost.empty();
    if (isAllThere && !ofList) {
      doubt = VaultBook::doubt(vault, VaultBook::remembering(memory, vault, held->seen), held->seen, ofList);
      before.reset();
    }
  }
  return Shown{std::move(vault), *held, std::move(memory), std::move(doubt), std::move(before), ofList.has_value()};
}

E2EStore::Shown E2EStore::shown(const VaultDoubt::About& read) {
  std::optional<Shown> now = shown();
  if (!now) throw E2EError(E2EError::notInVault);
  if (now->doubt && now->doubt != read) throw VaultDoubt(*now->doubt);
  return *std::move(now);
}

std::optional<OpenedVault> E2EStore::opened() {
  doubt_.reset();
  std::optional<Shown> now = shown();
  if (!now) return std::nullopt;
  if (now->doubt) throw VaultDoubt(*(doubt_ = now->doubt));
  take(now->vault, now->held, std::move(now->memory));
  if (isNoted_) tellOfNew(now->vault.state.members, now->held.seen);
  return std::move(now->vault);
}

void E2EStore::take(const OpenedVault& vault, const VaultHeld& before, VaultMemory memory) {
  const VaultMembers& list = vault.state.members;
  // Whether others removed all, or the server went back and they did, only the next entry tells.
  const bool isKnown = !vault.entries.empty() || memory.entries.empty() || !isStateKept_;
  const VaultMemory next = isKnown ? VaultBook::remembering(memory, vault, before.seen) : memory;
  if (isKnown && (next != memory || !isStateKept_)) keepState(vault.state);
  try {
    if (next != memory) device().remember(list.vault, next);
    // Who is new is left to a program of this device that tells the person.
    if (list != before.seen && (services_.joined || newIn(list, before.seen, sealer().me()).empty())) {
      device().save({list.vault, list, {vault.key.raw}});
    }
    isNoted_ = true;
  } catch (const std::exception&) {
    isNoted_ = false;
  }
}

bool E2EStore::isNoted() {
  const Base::Monitor::Hold hold(monitor_);
  return isNoted_;
}

/// Nobody's reading fails for that.
void E2EStore::keepState(const VaultState& state) {
  try {
    device().keepState(state);
    isStateKept_ = true;
  } catch (const std::exception&) {
    isStateKept_ = false;
  }
}

void E2EStore::tellOfNew(const VaultMembers& list, const VaultMembers& seen) {
  const std::vector<std::string> names = newIn(list, seen, sealer().me());
  if (!names.empty() && services_.joined) services_.joined(names);
}

/// The server has taken it: an earlier state is one from now on.
void E2EStore::wrote(const VaultState& next) {
  const std::optional<VaultHeld> held = device().load();
  if (!held || !next.members.member(sealer().me())) return;
  VaultMemory memory = device().memory(held->vault);
  if (memory.version > next.version) return;  // another program of this device has written since
  take(VaultBook::open(next, keyOf(next.members, *held), sealer()), *held, std::move(memory));
}

std::optional<VaultDoubt::Kind> E2EStore::trust(const VaultMembers& list, const VaultMembers& seen,
                                                const VaultMemory& memory) {
  const DeviceKey me = sealer().me();
  std::vector<VaultMembers> history;
  try {
    VaultBook::trust(list, {VaultAnchor::Seen{seen}}, me, sealer());
  } catch (const VaultRefusal& refusal) {
    if (VaultBook::isEarlier(list, seen, memory, sealer())) return VaultDoubt::Kind::earlier;
    if (refusal.kind != VaultRefusal::Kind::notAMember) throw;
    try {
      if (list.version <= seen.version + 1) throw;
      history = server().lists(seen.vault, sealer());
      VaultBook::catchUp(list, seen, history, me, sealer());
    } catch (const VaultRefusal&) {
      // Who went since does not know that where the server went back, and counts on from there.
      VaultMembers then = seen;
      then.version = list.version;
      if (VaultBook::isEarlier(list, then, memory, sealer())) return VaultDoubt::Kind::earlier;
      throw;
    }
  }
  if (VaultBook::isPlain(list, seen, history, sealer())) return std::nullopt;
  if (history.empty()) history = server().lists(seen.vault, sealer());
  if (VaultBook::isPlain(list, seen, history, sealer())) return std::nullopt;
  return isPartOf(list, seen) ? VaultDoubt::Kind::earlier : VaultDoubt::Kind::strange;
}

std::optional<VaultDoubt::About> E2EStore::doubt() {
  Base::Monitor::Hold hold(monitor_);
  return doubt_;
}

void E2EStore::accept(const VaultDoubt::About& read, const VaultDoubt::About& about) {
  const Turn turn(*this);
  Shown now = shown(read);
  doubt_.reset();
  if (about.kind != VaultDoubt::Kind::earlier) {
    if (about.kind == VaultDoubt::Kind::strange && now.doubt) putOut(now, {});
    return letBack(now.held.vault, about.members);
  }
  const VaultMembers list = now.vault.state.members, seen = now.held.seen;
  VaultMemory memory = VaultBook::accepting(now.memory, now.vault, seen, now.isListDoubted);
  const VaultHeld held{list.vault, list, {now.vault.key.raw}};
  const VaultState shown = now.vault.state;
  const bool isSettled = now.last || !now.isListDoubted;
  std::vector<VaultMember> members = list.members;
  if (now.last && about.isKnown) {
    now.vault = VaultBook::bringingBack(*now.last, std::move(now.vault), now.memory, sealer());
  }
  const VaultKey key{now.held.key.bytes};
  // Who belongs to the vault does not hang on which items the person wants.
  if (now.isListDoubted && (now.last || now.vault.key == key)) {
    members = VaultBook::membersBack(now.vault, seen, key);
    // The person has read who goes. About those who are new in a strange list they are asked next.
    if (now.last && VaultBook::isEarlier(list, seen, now.memory, sealer())) memory.gone = now.memory.gone;
  }
  if (now.last && now.isListDoubted && list.epoch < seen.epoch) {
    // Whoever went since may know the earlier key, and nobody but those members this one.
    now.vault = VaultBook::under(key, seen.epoch, std::move(now.vault), sealer());
  } else if (now.isListDoubted && (now.vault.key != key || hasOtherRows(list, members))) {
    now.vault.state.members.epoch = std::max(list.epoch, seen.epoch);  // so that the next one is new to every device
    VaultState renewed = VaultBook::rekey(now.vault, std::move(members), sealer());
    members = renewed.members.members;
    const VaultKey its = VaultBook::key(renewed.members, sealer());
    now.vault = VaultBook::open(std::move(renewed), its, sealer());
  }
  const std::optional<VaultState> next = writeFor(std::move(members), shown, std::move(now.vault), seen.version);
  device().remember(list.vault, memory);
  device().save(held);
  if (next) wrote(*next);
  if (isSettled) tellOfNew(next ? next->members : list, seen);
}

void E2EStore::refuse(const VaultDoubt::About& read, const VaultDoubt::About& about) {
  const Turn turn(*this);
  Shown now = shown(read);
  doubt_.reset();
  if (now.doubt) putOut(std::move(now), about.members);
}

VaultState E2EStore::writeRenewed(Shown now, std::vector<VaultMember> members) {
  VaultMembers& list = now.vault.state.members;
  // So that the next one is new to every device.
  list.epoch = std::max(list.epoch, now.held.seen.epoch);
  list.version = std::max(list.version, now.held.seen.version);
  return writeOnto(now.vault.state, VaultBook::rekey(now.vault, std::move(members), sealer()), sealer());
}

VaultState E2EStore::writeOnto(const VaultState& shown, VaultState next, const VaultSealer& member) {
  const VaultWrite write = server().write(next, shown.version, shown.members.vault, member);
  if (write.kind != VaultWrite::Kind::taken) throw E2EError(E2EError::busy);
  next.version = write.version;
  return next;
}

std::optional<VaultState> E2EStore::writeFor(std::vector<VaultMember> members, const VaultState& shown,
                                             OpenedVault vault, int64_t seen) {
  // Whoever the list lacks comes in alone: no device makes another list.
  const VaultMembers list = shown.members;
  const auto back =
      std::ranges::stable_partition(members, [&](const VaultMember& each) { return list.member(each.key) != nullptr; });
  const std::vector<VaultMember> missing(back.begin(), back.end());
  members.erase(back.begin(), back.end());
  std::optional<VaultState> next;
  if (members == list.members && vault.state != shown) next = writeOnto(shown, vault.state, sealer());
  for (size_t count = members == list.members ? 1 : 0; count <= missing.size(); count++) {
    if (count > 0) members.push_back(missing[count - 1]);
    if (next) vault.state = *next;
    vault.state.members.version = std::max(vault.state.members.version, seen);
    next = writeOnto(next.value_or(shown), VaultBook::withMembers(vault, members, sealer()), sealer());
  }
  return next;
}

void E2EStore::putOut(Shown now, const std::vector<VaultMemory::Member>& members) {
  std::vector<VaultMember> rest = now.vault.state.members.members;
  for (const VaultMemory::Member& each : members) {
    std::erase_if(rest, [&](const VaultMember& member) { return member.key == each.key; });
    if (std::ranges::find(now.memory.gone, each) == now.memory.gone.end()) now.memory.gone.push_back(each);
  }
  const VaultState next = writeRenewed(now, std::move(rest));
  now.memory.version = now.vault.state.version;
  device().remember(now.held.vault, now.memory);
  wrote(next);
  if (now.doubt->kind != VaultDoubt::Kind::strange) tellOfNew(next.members, now.held.seen);
}

void E2EStore::letBack(const std::string& vault, const std::vector<VaultMemory::Member>& members) {
  VaultMemory memory = device().memory(vault);
  const size_t count = std::erase_if(memory.gone, [&](const VaultMemory::Member& each) {
    return std::ranges::find(members, each.key, &VaultMemory::Member::key) != members.end();
  });
  if (count > 0) device().remember(vault, memory);
}

std::optional<E2EStore::Copy> E2EStore::copy() {
  try {
    const Turn turn(*this);
    std::optional<Shown> now = shown();
    if (!now) return std::nullopt;
    if (!now->last) {
      return Copy{copyOf(now->vault), now->doubt && now->doubt->kind == VaultDoubt::Kind::earlier};
    }
    return Copy{copyOf(VaultBook::bringingBack(*now->last, std::move(now->vault), now->memory, sealer()))};
  } catch (const VaultRefusal& refusal) {
    if (refusal.kind == VaultRefusal::Kind::notAMember) return std::nullopt;
  } catch (const std::exception&) {  // the server does not answer, or lost it
  }
  const Base::Monitor::Hold hold(monitor_);
  const std::optional<OpenedVault> vault = last();
  return vault ? std::optional(Copy{copyOf(*vault)}) : std::nullopt;
}

std::unique_ptr<PlimCore::SecretStore> E2EStore::lastSeen() {
  const Base::Monitor::Hold hold(monitor_);
  const std::optional<OpenedVault> vault = last();
  return vault ? copyOf(*vault) : std::make_unique<PlimCore::MemoryStore>();
}

std::optional<OpenedVault> E2EStore::last() {
  std::optional<VaultState> state = device().load() ? device().lastState() : std::nullopt;
  if (!state) return std::nullopt;
  const VaultKey key = VaultBook::key(state->members, sealer());
  return VaultBook::open(*std::move(state), key, sealer());
}

/// Whether the server has the state, under whatever version.
bool E2EStore::isThere(VaultState state) {
  try {
    const std::optional<OpenedVault> now = opened();
    if (now) state.version = now->state.version;
    return now && now->state == state;
  } catch (const std::exception&) {
    return false;
  }
}

/// Brings a rule's next state to the server, from a fresh start whenever another device wrote first. False when this
/// device is in no vault.
bool E2EStore::change(const Rule& rule) {
  for (int64_t i = 0; i < tries_; i++) {
    const std::optional<OpenedVault> vault = opened();
    if (!vault) return false;
    VaultState next = rule(*vault);
    if (next == vault->state) return true;
    next = VaultBook::noteFirst(std::move(next), *vault, device().memory(vault->state.members.vault).writes, sealer());
    VaultWrite write;
    try {
      write = server().write(next, vault->state.version, vault->state.members.vault, sealer());
    } catch (const std::exception&) {
      if (!isThere(next)) throw;
      return true;  // only the answer was lost
    }
    if (write.kind != VaultWrite::Kind::taken) continue;
    next.version = write.version;
    wrote(next);
    return true;
  }
  throw E2EError(E2EError::busy, {}, std::to_string(tries_));
}

/// Makes a vault that begins with a rule's next state, unless that is empty.
void E2EStore::make(const Rule& rule) {
  const std::string seed = sealer().newVaultKey().raw;
  const OpenedVault vault = VaultBook::create(services_.name, sealer(), *sealer().recoverySealer(seed));
  const VaultMembers& list = vault.state.members;
  VaultState first = rule(vault);
  if (first.entries.empty()) return;
  refuseUnwritten();
  device().keepUnshownCode(seed);
  try {
    first = writeOnto(vault.state, std::move(first), sealer());
  } catch (...) {
    try {
      device().keepUnshownCode(std::nullopt);
    } catch (const std::exception&) {
    }
    throw;
  }
  device().save({list.vault, list, {vault.key.raw}});
  wrote(first);
}

/// The vault while it changes, which the server knows nothing of.
class E2EStore::Draft : public PlimCore::SecretStore::Writing {
 public:
  Draft(const E2EStore& store, OpenedVault vault, Base::Date at)
      : store_(store), sealer_(store.sealer()), at_(at), vault_(std::move(vault)) {}

  const VaultState& state() const { return vault_.state; }

  PlimWords::Phrase place() const override { return store_.place(); }
  std::vector<PlimCore::KeptSecret> items() override {
    std::vector<PlimCore::KeptSecret> items;
    for (const VaultEntry& each : vault_.entries) items.push_back({each.item, each.kept});
    return items;
  }
  std::optional<std::string> value(const std::string& name) override {
    const VaultEntry* found = VaultBook::named(vault_, name);
    return found ? std::optional(found->value) : std::nullopt;
  }
  std::map<std::string, std::string> allValues() override {
    std::map<std::string, std::string> values;
    for (const VaultEntry& each : vault_.entries) values.emplace(each.name(), each.value);
    return values;
  }

 private:
  void doKeep(const std::vector<PlimCore::StoredItem>& items) override {
    take(VaultBook::keep(vault_, items, at_, sealer_));
  }
  void doDescribe(const PlimCore::VaultItem& item) override { take(VaultBook::describe(vault_, item, sealer_)); }
  void doRename(const std::string& old, const PlimCore::VaultItem& item) override {
    take(VaultBook::rename(vault_, old, item, sealer_));
  }
  void doRemove(const std::string& name) override { take(VaultBook::remove(vault_, name, sealer_)); }

  void take(VaultState next) {
    if (next != vault_.state) vault_ = VaultBook::open(std::move(next), vault_.key, sealer_);
  }

  const E2EStore& store_;
  const VaultSealer& sealer_;
  const Base::Date at_;
  OpenedVault vault_;
};

void E2EStore::doAsOne(const Steps& steps) {
  const Base::Date at{services_.clock.since1970()};
  const Rule rule = [&](const OpenedVault& vault) {
    Draft draft(*this, vault, at);
    steps(draft);
    return draft.state();
  };
  const Turn turn(*this);
  if (!change(rule)) make(rule);
}

E2EStore::Draft E2EStore::draft() { return {*this, opened().value_or(OpenedVault()), {}}; }

std::vector<PlimCore::KeptSecret> E2EStore::items() {
  const Turn turn(*this);
  return draft().items();
}

std::optional<std::string> E2EStore::value(const std::string& name) {
  const Turn turn(*this);
  return draft().value(name);
}

std::map<std::string, std::string> E2EStore::allValues() {
  const Turn turn(*this);
  return draft().allValues();
}

}  // namespace PlimVault
