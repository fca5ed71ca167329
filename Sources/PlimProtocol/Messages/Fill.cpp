#include "PlimProtocol/Messages/Fill.h"

namespace PlimProtocol {

BASE_FIELDS(FillLogin) {
  field("name", it.name);
  field("account", it.account);
  field("downgraded", it.downgraded);
}

BASE_FIELDS(FillTarget) {
  field("app", it.app);
  field("field", it.field);
  field("secure", it.secure);
  field("names", it.names);
  field("refusal", it.refusal);
  field("mark", it.mark);
  field("said", it.said);
  field("filled", it.filled);
  field("place", it.place);
  field("logins", it.logins);
  field("locked", it.locked);
}

BASE_FIELDS(FillValue) {
  field("name", it.name);
  field("mark", it.mark);
  field("signIn", it.signIn);
}

}  // namespace PlimProtocol
