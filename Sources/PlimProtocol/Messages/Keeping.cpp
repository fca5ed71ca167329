#include "PlimProtocol/Messages/Keeping.h"

namespace PlimProtocol {

BASE_FIELDS(KeepPlace::Site) {
  field("address", it.address);
  field("thisHostOnly", it.thisHostOnly);
}

BASE_FIELDS(KeepPlace::App) { field("bundleID", it.bundleID); }

BASE_CASES(KeepPlace, "site", "app")

BASE_FIELDS(KeepLogin) {
  field("account", it.account);
  field("places", it.places);
  field("hasOneTime", it.hasOneTime);
}

BASE_FIELDS(KeepValue) {
  field("name", it.name);
  field("value", it.value);
  field("replace", it.replace);
  field("login", it.login);
  field("edit", it.edit);
  field("oneTime", it.oneTime);
  field("note", it.note);
}

BASE_FIELDS(OpenNote) { field("name", it.name); }

BASE_FIELDS(NoteText) {
  field("name", it.name);
  field("text", it.text);
  field("refusal", it.refusal);
}

BASE_FIELDS(JoinVault) { field("words", it.words); }

}  // namespace PlimProtocol
