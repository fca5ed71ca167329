#include "PlimCore/Settings/Policy.h"

#include "Base/Files/PersonFolders.h"

namespace PlimCore {

Policy::Policy() {
  using namespace Base::PersonFolders;
  for (const Base::Path& each : {config(), data(), state()}) fileNever.push_back(each / "plim");
}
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
