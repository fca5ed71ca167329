#include "PlimCore/Settings/VaultPolicy.h"
#include "PlimVault/Shared/AccountJoin.h"
#include "PlimVault/Shared/E2EStore.h"

/// Who shares the vault: the store's other half.
namespace PlimVault {

std::vector<E2EStore::Seat> E2EStore::seats() {
  const Turn turn(*this);
  std::vector<Seat> seats;
  if (const auto vault = opened()) {
    const VaultMembers& list = vault->state.members;
    for (const VaultMember& each : list.members) {
      seats.push_back({each.key, each.name, each.key == sealer().me(), VaultBook::isRecovery(each, list)});
    }
  }
  return seats;
}

void E2EStore::remove(const DeviceKey& device) {
  const Turn turn(*this);
  if (!change([&](const OpenedVault& vault) { return VaultBook::drop(device, vault, sealer()); })) {
    throw E2EError(E2EError::notInVault);
  }
}

void E2EStore::leave() {
  Base::Monitor::Hold hold(monitor_);
  refuseUnwritten();
  const std::optional<VaultHeld> held = device().load();
  try {
    if (!change([&](const OpenedVault& vault) { return VaultBook::leave(vault, sealer()); })) {
      throw E2EError(E2EError::notInVault);
    }
  } catch (const VaultRefusal& refusal) {
    if (refusal.kind != VaultRefusal::Kind::notAMember || !isLeftOut()) throw;
  }
  device().remember(held->vault, VaultBook::leaving(device().memory(held->vault)));
  device().forget();
}

void E2EStore::abandon() {
  Base::Monitor::Hold hold(monitor_);
  refuseUnwritten();
  const std::optional<VaultHeld> held = device().load();
  if (!held) return;
  std::vector<VaultHeld> all = device().givenUp();
  std::erase_if(all, [&](const VaultHeld& each) { return each.vault == held->vault; });
  all.push_back(*held);
  device().keepGivenUp(all);
  device().forget();
  doubt_.reset();
}

void E2EStore::takeUp() {
  Base::Monitor::Hold hold(monitor_);
  refuseInVault();
  std::vector<VaultHeld> all = device().givenUp();
  if (all.empty()) throw E2EError(E2EError::notInVault);
  device().save(all.back());
  try {
    opened();
  } catch (const VaultDoubt&) {  // it is there, and the person will be asked
  } catch (...) {
    device().forget();
    throw;
  }
  all.pop_back();
  device().keepGivenUp(all);
}

/// Whether another device, or a leave whose answer was lost, has taken this one out already.
bool E2EStore::isLeftOut() {
  const std::optional<VaultHeld> held = device().load();
  const std::optional<VaultState> state = held ? server().read(held->vault, sealer()) : std::nullopt;
  return state && VaultBook::isLeftOut(state->members, held->seen, server().lists(held->vault, sealer()), sealer());
}

void E2EStore::refuseInVault() {
  if (device().load()) throw E2EError(E2EError::alreadyInVault);
  refuseUnwritten();
}

void E2EStore::refuseUnwritten() {
  if (device().unshownCode()) throw E2EError(E2EError::codeWaits);
}

JoinCode E2EStore::askToJoin() {
  const JoinCode code = JoinCode::made(sealer());
  askToJoin(code);
  return code;
}

void E2EStore::askToJoin(const JoinCode& code) {
  Base::Monitor::Hold hold(monitor_);
  refuseInVault();
  if (!server().putJoin(VaultBook::seal(asking(), code, sealer()), VaultBook::joinID(code, sealer()))) {
    throw E2EError(E2EError::noSuchJoin, services_.policy.serviceDomain);
  }
}

std::optional<std::string> E2EStore::joined(const JoinCode& code) {
  Base::Monitor::Hold hold(monitor_);
  refuseInVault();
  const std::optional<JoinBox> box = server().readJoin(VaultBook::joinID(code, sealer()));
  if (!box || !box->answer) return std::nullopt;
  return takeOver(VaultBook::openAnswer(box->answer->bytes, code, sealer()));
}

std::string E2EStore::take(const JoinAnswer& answer, const DeviceKey& approver) {
  if (answer.addedBy != approver) throw AccountJoinError(AccountJoinError::notTheApprover);
  Base::Monitor::Hold hold(monitor_);
  refuseInVault();
  return takeOver(answer);
}

/// Believes the list alone that the member signed who let this device in.
std::string E2EStore::takeOver(const JoinAnswer& answer) {
  const std::optional<VaultState> state = server().read(answer.vault, sealer());
  if (!state) throw E2EError(E2EError::noSuchVault, services_.policy.serviceDomain);
  const VaultMembers& list = state->members;
  VaultBook::trust(list, {VaultAnchor::AddedBy{answer.addedBy, answer.vault}}, sealer().me(), sealer());
  if (list.version < answer.list.value_or(0)) throw VaultRefusal(VaultRefusal::Versions{*answer.list, list.version});
  device().save({answer.vault, list, {VaultBook::key(list, sealer()).raw}});
  return answer.name;
}

std::optional<JoinAsk> E2EStore::waitingAsk(const JoinCode& code) {
  Base::Monitor::Hold hold(monitor_);
  const std::optional<JoinBox> box = server().readJoin(VaultBook::joinID(code, sealer()));
  if (!box) return std::nullopt;
  return VaultBook::openAsk(box->ask.bytes, code, sealer());
}

JoinAsk E2EStore::joinAsked(const JoinCode& code) {
  if (std::optional<JoinAsk> ask = waitingAsk(code)) return *std::move(ask);
  throw E2EError(E2EError::noSuchJoin, services_.policy.serviceDomain);
}

JoinAnswer E2EStore::admit(const JoinAsk& ask) {
  const Turn turn(*this);
  return admitted(ask);
}

JoinAnswer E2EStore::admitted(const JoinAsk& ask) {
  VaultMembers list;
  const bool isIn = change([&](const OpenedVault& vault) {
    VaultState next = VaultBook::add(ask, vault, sealer());
    list = next.members;
    return next;
  });
  if (!isIn) throw E2EError(E2EError::notInVault);
  letBack(list.vault, {{ask.key, ask.name}});
  return {list.vault, sealer().me(), services_.name, list.version};
}

void E2EStore::add(const JoinAsk& ask, const JoinCode& code) {
  const Turn turn(*this);
  const std::string answer = VaultBook::seal(admitted(ask), code, sealer());
  if (!server().answerJoin(answer, VaultBook::joinID(code, sealer()))) {
    throw E2EError(E2EError::noSuchJoin, services_.policy.serviceDomain);
  }
}

E2EStore::Here E2EStore::here() {
  Base::Monitor::Hold hold(monitor_);
  return {device().load().has_value(), device().unshownCode().has_value(), !device().givenUp().empty()};
}

std::optional<RecoveryCode> E2EStore::codeToShow() {
  Base::Monitor::Hold hold(monitor_);
  std::optional<std::string> seed = device().unshownCode();
  if (!seed) return std::nullopt;
  return RecoveryCode(*std::move(seed));
}

void E2EStore::codeWritten() {
  Base::Monitor::Hold hold(monitor_);
  device().keepUnshownCode(std::nullopt);
}

void E2EStore::recover(const RecoveryCode& code) {
  Base::Monitor::Hold hold(monitor_);
  refuseInVault();
  const std::unique_ptr<VaultSealer> recovery = sealer().recoverySealer(code.seed());
  const DeviceKey its = recovery->me();
  const std::string id = VaultBook::vaultID(its);
  std::optional<VaultState> state = server().read(id, *recovery);
  if (!state) throw E2EError(E2EError::noSuchVault, services_.policy.serviceDomain);
  VaultBook::trustRecovered(state->members, server().lists(id, *recovery), *recovery);
  const VaultKey key = VaultBook::key(state->members, *recovery);
  const OpenedVault vault = VaultBook::open(*std::move(state), key, *recovery);

  const std::vector<VaultMember> members = {{sealer().me(), services_.name, {}},
                                            {its, std::string(VaultBook::recoveryName), {}}};
  VaultState next = VaultBook::rekey(vault, members, *recovery);
  // The list as it was, so that this device remembers who is out. First, since on a full disk nobody would be in then.
  device().save({id, vault.state.members, {key.raw}});
  try {
    next = writeOnto(vault.state, std::move(next), *recovery);
  } catch (...) {
    device().forget();
    throw;
  }
  wrote(next);
}

}  // namespace PlimVault
