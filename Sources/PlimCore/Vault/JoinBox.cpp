#include "PlimCore/Vault/JoinBox.h"

namespace PlimCore {

BASE_FIELDS(JoinBox) {
  field("ask", it.ask);
  field("answer", it.answer);
}

}  // namespace PlimCore
