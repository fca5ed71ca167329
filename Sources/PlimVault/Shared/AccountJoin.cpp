#include "PlimVault/Shared/AccountJoin.h"

#include <fmt/format.h>

#include "Base/Text/Bytes.h"

namespace PlimVault {
namespace {

constexpr size_t nonceSize = 16, commitSize = 32, digitsSize = 4;

PlimWords::Phrase wordsOf(AccountJoinError::Kind kind) {
  using PlimWords::phrase;
  switch (kind) {
    case AccountJoinError::broken:
      return phrase("들어오려는 기기가 처음 보낸 것과 나중에 보낸 것이 달라요. 서버가 끼어들었을 수 있어서 멈췄어요");
    case AccountJoinError::taken:
      return phrase("다른 기기가 먼저 허락하고 있어요");
    case AccountJoinError::gone:
      return phrase("들어가기 요청이 사라졌어요 (시간이 지났거나 거절됐어요)");
    case AccountJoinError::notTheApprover:
      return phrase("숫자를 맞춰 본 기기가 아닌 곳에서 답이 왔어요. 서버가 끼어들었을 수 있어서 멈췄어요");
  }
  return {};
}

/// The texts one after the other, each behind its length, so that no two lists give the same bytes.
std::string bound(std::initializer_list<std::string_view> texts) {
  std::string bytes;
  for (const std::string_view each : texts) {
    Base::append(bytes, static_cast<uint32_t>(each.size()));
    bytes += each;
  }
  return bytes;
}

}  // namespace

AccountJoinError::AccountJoinError(Kind kind) : SpokenError(wordsOf(kind)), kind(kind) {}

BASE_FIELDS(AccountJoinOpen::Approver) {
  field("key", it.key);
  field("nonce", it.nonce);
  field("name", it.name);
}

BASE_FIELDS(AccountJoinOpen) {
  field("id", it.id);
  field("name", it.name);
  field("key", it.key);
  field("commit", it.commit);
  field("at", it.at);
  field("mine", it.mine);
  field("approver", it.approver);
  field("nonce", it.nonce);
  field("answer", it.answer);
}

std::string AccountJoin::nonce(const VaultSealer& sealer) { return sealer.newVaultKey().raw.substr(0, nonceSize); }

std::string AccountJoin::commit(const JoinAsk& ask, const std::string& nonce, const VaultSealer& sealer) {
  const std::string said = bound({ask.name, ask.key.signing.bytes, ask.key.sealing.bytes, nonce});
  return sealer.derive(said, "plim account join commit", commitSize);
}

std::string AccountJoin::digits(const JoinAsk& ask, const std::string& nonce, const DeviceKey& approver,
                                const std::string& approverNonce, const VaultSealer& sealer) {
  const std::string said = bound({ask.name, ask.key.signing.bytes, ask.key.sealing.bytes, nonce, approver.signing.bytes,
                                  approver.sealing.bytes, approverNonce});
  const std::string derived = sealer.derive(said, "plim account join digits", digitsSize);
  std::string_view bytes = derived;
  return fmt::format("{:06}", Base::take<uint32_t>(bytes) % 1'000'000);
}

}  // namespace PlimVault
