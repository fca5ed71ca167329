#include "PlimDevice/Account/AccountJoining.h"

#include <algorithm>

namespace PlimVault {
namespace {

AccountJoinOpen listed(AccountJoinServer& server, const std::string& id) {
  for (AccountJoinOpen& each : server.joins()) {
    if (each.id == id) return std::move(each);
  }
  throw AccountJoinError(AccountJoinError::gone);
}

}  // namespace

AccountJoining::AccountJoining(E2EStore& store, AccountJoinServer& server)
    : store_(store), server_(server), ask_(store.asking()), nonce_(AccountJoin::nonce(store.sealer())) {
  if (store.inVault()) throw E2EError(E2EError::alreadyInVault);
  id_ = server.ask(ask_, AccountJoin::commit(ask_, nonce_, store.sealer()));
}

AccountJoinStep AccountJoining::step() {
  const AccountJoinOpen now = listed(server_, id_);
  if (!now.approver) return {AccountJoinStep::Waiting{}};
  if (!approver_) approver_ = now.approver;
  if (!now.nonce) server_.reveal(id_, nonce_);
  if (!now.answer || !isMatched_) {
    const std::string digits =
        AccountJoin::digits(ask_, nonce_, approver_->key, approver_->nonce.bytes, store_.sealer());
    return {AccountJoinStep::Compare{digits, approver_->name}};
  }
  const std::string by = store_.take(*now.answer, approver_->key);
  try {
    server_.done(id_);
  } catch (const std::exception&) {  // this device is in; the server drops old asks itself
  }
  return {AccountJoinStep::Joined{by}};
}

std::vector<AccountJoinOpen> AccountApproving::asking(const std::vector<AccountJoinOpen>& joins) {
  std::vector<AccountJoinOpen> open = joins;
  std::erase_if(open, [](const AccountJoinOpen& each) { return each.mine || each.approver; });
  return open;
}

AccountApproving::AccountApproving(AccountJoinOpen join, E2EStore& store, AccountJoinServer& server)
    : join_(std::move(join)), store_(store), server_(server), nonce_(AccountJoin::nonce(store.sealer())) {
  if (!store.inVault()) throw E2EError(E2EError::notInVault);
  if (!server.approve(join_.id, store.sealer().me(), nonce_)) throw AccountJoinError(AccountJoinError::taken);
}

std::optional<std::string> AccountApproving::digits() {
  const AccountJoinOpen now = listed(server_, join_.id);
  if (!now.nonce) return std::nullopt;
  const VaultSealer& sealer = store_.sealer();
  if (AccountJoin::commit(join_.ask(), now.nonce->bytes, sealer) != join_.commit.bytes) {
    throw AccountJoinError(AccountJoinError::broken);
  }
  revealed_ = now.nonce->bytes;
  return AccountJoin::digits(join_.ask(), *revealed_, sealer.me(), nonce_, sealer);
}

void AccountApproving::admit() {
  if (!revealed_) throw AccountJoinError(AccountJoinError::broken);
  server_.answer(join_.id, store_.admit(join_.ask()));
}

}  // namespace PlimVault
