#include "PlimCore/SignIn/PasswordPut.h"

#include <algorithm>

#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Vault/SecretStore.h"

namespace PlimCore {
namespace {

VaultPart::Part partOf(const SecretRef& ref, const std::vector<KeptSecret>& items) {
  switch (ref.kind) {
    case SecretRef::Kind::account:
      return VaultPart::Part::account;
    case SecretRef::Kind::oneTime:
      return VaultPart::Part::oneTimeCode;
    case SecretRef::Kind::seen:
      return VaultPart::Part::seen;
    case SecretRef::Kind::given:
      return VaultPart::Part::given;
    case SecretRef::Kind::named:
      break;
  }
  const KeptSecret* item = named(items, ref.text);
  return item && item->item.kind.login() ? VaultPart::Part::password : VaultPart::Part::value;
}

}  // namespace

std::vector<VaultPart> VaultPart::all(std::string_view text, const std::vector<KeptSecret>& items) {
  std::vector<VaultPart> parts;
  for (auto& [range, ref] : SecretRef::all(text)) parts.push_back({ref.text, partOf(ref, items)});
  return parts;
}

namespace PasswordPut {

bool standsAlone(std::string_view text) {
  if (text.ends_with('\n') || text.ends_with('\r')) text.remove_suffix(1);
  return SecretRef::isOneRef(text);
}

std::optional<std::string> login(std::string_view text, const std::vector<KeptSecret>& items) {
  const std::vector<VaultPart> parts = VaultPart::all(text, items);
  auto found = std::ranges::find(parts, VaultPart::Part::password, &VaultPart::part);
  return found == parts.end() ? std::nullopt : std::optional(found->name);
}

Step step(std::string_view text, std::optional<FieldFocus> focus, bool isPage) {
  if (!standsAlone(text)) {
    return Refuse{
        "a login's password is typed on its own (a Return after it is fine), with the password field focused; type the "
        "account and other text in calls of their own. Nothing was sent"};
  }
  if (!focus || (*focus == FieldFocus::text && !isPage)) return AsIs{};
  if (*focus == FieldFocus::password) return Replace{};
  if (*focus == FieldFocus::text) {
    return Refuse{
        "the focused field shows what is typed, so a password does not go in; click the page's password field and type "
        "again. Nothing was sent"};
  }
  return Refuse{
      "no field has the focus, so the password would go nowhere; click the password field and type again. Nothing was "
      "sent"};
}

}  // namespace PasswordPut
}  // namespace PlimCore
