#include "PlimCore/Browser/HandsBatch.h"

namespace PlimCore {

BASE_FIELDS(HandsBatch) {
  field("seq", it.seq);
  field("events", it.events);
}

}  // namespace PlimCore
