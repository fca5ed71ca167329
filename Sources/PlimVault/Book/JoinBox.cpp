#include "PlimVault/Book/JoinBox.h"

namespace PlimVault {

BASE_FIELDS(JoinBox) {
  field("ask", it.ask);
  field("answer", it.answer);
}

}  // namespace PlimVault
