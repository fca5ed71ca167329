#include "PlimCore/Vault/TypedItem.h"

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Settings/Policy.h"

namespace PlimCore {

PlimWords::Phrase TypedItem::Refusal::phrase() const {
  const int64_t* number = std::get_if<int64_t>(&about);
  const std::string* typed = std::get_if<std::string>(&about);
  const int64_t limit = number ? *number : 0;
  const std::string text = typed ? *typed : std::string();
  using PlimWords::phrase;
  switch (kind) {
    case Kind::longValue:
      return phrase("값이 %@자보다 길어요", limit);
    case Kind::longAccount:
      return phrase("아이디가 %@자보다 길어요", limit);
    case Kind::manyPlaces:
      return phrase("쓰는 곳은 %@개까지예요", limit);
    case Kind::badSite:
      return phrase("'%@'은 사이트 주소로 읽을 수 없어요", text);
    case Kind::badApp:
      return phrase("'%@'은 앱의 번들 id가 아니에요", text);
    case Kind::taken:
      return phrase("'%@'은 이미 있어요. 덮어쓰려면 덮어쓰기를 골라 주세요", text);
    case Kind::missing:
      return phrase("'%@'이(가) 금고에 없어요", text);
    case Kind::noLogin:
      return phrase("'%@' 로그인이 금고에 없어요", text);
    case Kind::noValue:
      return phrase("'%@' 값이 금고에 없어요", text);
    case Kind::noNote:
      return phrase("'%@' 메모가 금고에 없어요", text);
    case Kind::badName:
      return phrase("이름은 영문 소문자·숫자·- _ . 로 %@자까지, 소문자나 숫자로 시작해요", SecretRef::maxName);
    case Kind::emptyValue:
      return phrase("값이 비어 있어요");
    case Kind::noAccount:
      return phrase("로그인에는 아이디가 있어야 해요");
    case Kind::oneTimeOffLogin:
      return phrase("2FA 비밀은 로그인에만 넣어요");
    case Kind::badOneTime:
      return phrase("2FA 비밀로 읽을 수 없어요. otpauth:// 주소나 사이트가 보여 준 영문·숫자 비밀을 넣어 주세요");
  }
  return {};
}

std::string TypedItem::Refusal::text() const {
  std::string text(Base::textOf(kind));
  if (auto* limit = std::get_if<int64_t>(&about)) text += "(" + std::to_string(*limit) + ")";
  if (auto* typed = std::get_if<std::string>(&about)) text += "(" + Base::JSON(*typed).encoded() + ")";
  return text;
}

std::optional<std::string> TypedItem::agentKeepRefusal(const std::string& name, const std::string& secret,
                                                       const Policy& policy) {
  const int64_t most = policy.vaultTypedValueMax;
  auto refused = [](Refusal refusal) { return PlimWords::say(refusal.phrase(), PlimWords::Lang::en); };
  if (!SecretRef::isName(name)) return refused({Refusal::Kind::badName, {}});
  if (secret.empty()) return refused({Refusal::Kind::emptyValue, {}});
  if (Base::characters(secret) > static_cast<size_t>(most)) return refused({Refusal::Kind::longValue, most});
  return std::nullopt;
}

}  // namespace PlimCore
