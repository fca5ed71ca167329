#include "PlimHost/Fill/CredentialIDs.h"

#include "PlimCore/Files/PlimFolder.h"
#include "PlimFill/Fill/AutoFillList.h"
#include "PlimHost/Vault/VaultFile.h"

namespace plim_host::CredentialIDs {
namespace {

using Base::JSON;

constexpr const char *choice = "autoFill", *on = "on";

void write(const JSON::Array& list) {
  Base::writeFile(PlimCore::PlimFolder::path() / "autofill-ids.json", JSON(list).encoded());
}

}  // namespace

bool enabled() {
  try {
    const auto choices = VaultFile::file().read();
    return choices && choices->contains(choice) && choices->at(choice) == on;
  } catch (const std::exception&) {
    return false;
  }
}

void turnOn() { VaultFile::write(choice, on); }

void replace(const std::vector<PlimCore::KeptSecret>& kept) {
  if (!enabled()) return;
  JSON::Array list;
  for (const auto& each : PlimFill::AutoFillList::identities(kept)) {
    const bool isCode = each.kind == PlimFill::AutoFillList::Identity::Kind::oneTimeCode;
    list.push_back(JSON{{"kind", isCode ? "oneTimeCode" : "password"},
                        {"site", each.host},
                        {"label", each.label},
                        {"record", each.record}});
  }
  for (const PlimFill::KeptPasskey& each : PlimFill::passkeysOf(kept)) {
    list.push_back(JSON{{"kind", "passkey"},
                        {"site", each.passkey.site},
                        {"label", each.passkey.user},
                        {"credential", Base::toJSON(each.passkey.credential)},
                        {"userHandle", Base::toJSON(each.passkey.userHandle)},
                        {"record", each.name()}});
  }
  write(list);
}

void clear() {
  if (enabled()) write({});
}

}  // namespace plim_host::CredentialIDs
