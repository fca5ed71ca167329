#include "PlimVault/Book/VaultJoins.h"

#include "Base/Text/Coding.h"

namespace PlimVault {
namespace {

template <class Record>
std::string boxed(const Record& record, const JoinCode& code, const VaultSealer& sealer) {
  return sealer.seal(Base::toJSON(record).encoded(), VaultBook::joinKey(code, sealer));
}

template <class Record>
Record unboxed(std::string_view box, const JoinCode& code, const VaultSealer& sealer) {
  return Base::fromJSON<Record>(Base::JSON::parse(sealer.open(box, VaultBook::joinKey(code, sealer))));
}

}  // namespace

BASE_FIELDS(JoinAsk) {
  field("name", it.name);
  field("key", it.key);
}

BASE_FIELDS(JoinAnswer) {
  field("vault", it.vault);
  field("addedBy", it.addedBy);
  field("name", it.name);
  field("list", it.list);
}

std::string VaultBook::joinID(const JoinCode& code, const VaultSealer& sealer) {
  return Base::hex(sealer.derive(code.seed(), "plim join id", 16));
}

VaultKey VaultBook::joinKey(const JoinCode& code, const VaultSealer& sealer) {
  return {sealer.derive(code.seed(), "plim join key", 32)};
}

std::string VaultBook::seal(const JoinAsk& ask, const JoinCode& code, const VaultSealer& sealer) {
  return boxed(ask, code, sealer);
}

std::string VaultBook::seal(const JoinAnswer& answer, const JoinCode& code, const VaultSealer& sealer) {
  return boxed(answer, code, sealer);
}

JoinAsk VaultBook::openAsk(std::string_view box, const JoinCode& code, const VaultSealer& sealer) {
  return unboxed<JoinAsk>(box, code, sealer);
}

JoinAnswer VaultBook::openAnswer(std::string_view box, const JoinCode& code, const VaultSealer& sealer) {
  return unboxed<JoinAnswer>(box, code, sealer);
}

}  // namespace PlimVault
