#include "PlimCore/Settings/Policy.h"

namespace PlimCore {

Policy::Policy() = default;
Policy::Policy(const Policy&) = default;
Policy& Policy::operator=(const Policy&) = default;
Policy::~Policy() = default;
bool Policy::operator==(const Policy&) const = default;

const Policy& Policy::standard() {
  static const Policy record;
  return record;
}

const CorePolicy& CorePolicy::standard() { return Policy::standard(); }
const ToolPolicy& ToolPolicy::standard() { return Policy::standard(); }

}  // namespace PlimCore
