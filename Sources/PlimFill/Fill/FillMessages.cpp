#include "PlimFill/Fill/FillMessages.h"

namespace PlimFill {

// A single value without a name of its own is "_0".

BASE_FIELDS(FillNewPasskey) {
  field("site", it.site);
  field("user", it.user);
  field("userHandle", it.userHandle);
}

BASE_FIELDS(FillAsk::List) {
  field("sites", it.asked.sites);
  field("codes", it.asked.codes);
  field("passkeySite", it.asked.passkeySite);
  field("allowed", it.asked.allowed);
}
BASE_FIELDS(FillAsk::Text) { field("_0", it.name); }
BASE_FIELDS(FillAsk::Entry) { field("_0", it.name); }
BASE_FIELDS(FillAsk::Password) { field("_0", it.name); }
BASE_FIELDS(FillAsk::Code) { field("_0", it.name); }
BASE_FIELDS(FillAsk::Assert) {
  field("_0", it.name);
  field("credential", it.credential);
  field("clientDataHash", it.clientDataHash);
}
BASE_FIELDS(FillAsk::Web) {
  field("_0", it.sign);
  field("opened", it.opened, Base::mayBeMissing);
}
BASE_FIELDS(FillAsk::Home) { field("_0", it.passkey); }
BASE_FIELDS(FillAsk::Register) { field("_0", it.passkey); }
BASE_FIELDS(FillAsk::AddSite) {
  field("_0", it.name);
  field("site", it.site);
}
BASE_CASES(FillAsk, "list", "texts", "text", "entry", "password", "code", "assert", "web", "home", "register",
           "addSite")

bool FillAsk::needsOwner() const {
  return !std::holds_alternative<List>(value) && !std::holds_alternative<Texts>(value) &&
         !std::holds_alternative<Entry>(value) && !std::holds_alternative<Home>(value);
}

BASE_FIELDS(FillAssertion) {
  field("site", it.site);
  field("credential", it.credential);
  field("userHandle", it.userHandle);
  field("authenticatorData", it.authenticatorData);
  field("signature", it.signature);
  field("clientData", it.clientData);
}

BASE_FIELDS(FillRegistration) {
  field("name", it.name);
  field("site", it.site);
  field("credential", it.credential);
  field("attestationObject", it.attestationObject);
}

BASE_FIELDS(FillReply::List) { field("_0", it.list); }
BASE_FIELDS(FillReply::Entry) { field("_0", it.entry); }
BASE_FIELDS(FillReply::Password) {
  field("account", it.account);
  field("password", it.password);
}
BASE_FIELDS(FillReply::Code) { field("_0", it.code); }
BASE_FIELDS(FillReply::Text) { field("_0", it.text); }
BASE_FIELDS(FillReply::Assertion) { field("_0", it.assertion); }
BASE_FIELDS(FillReply::Registration) { field("_0", it.registration); }
BASE_FIELDS(FillReply::Refused) { field("_0", it.why); }
BASE_CASES(FillReply, "list", "entry", "password", "code", "text", "assertion", "registration", "added", "refused")

}  // namespace PlimFill
