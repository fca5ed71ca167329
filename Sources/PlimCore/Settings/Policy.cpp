#include "PlimCore/Settings/Policy.h"

#include "Base/Text/URL.h"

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

bool isSetUp(std::string_view address) {
  std::optional<Base::URL> url = Base::URL::parse(address);
  std::string_view host = url && url->host ? std::string_view(*url->host) : address;
  return !host.empty() && !host.ends_with(".example");
}

}  // namespace PlimCore
