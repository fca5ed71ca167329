#pragma once

#include <string>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// The last sign-in with a vault item that a site refused.
struct RefusedSignIn {
  enum class Teller {
    page,  ///< the page showed it
    agent  ///< an agent reported it
  };

  std::string site;
  double at = 0;  ///< seconds since 1970
  Teller by = Teller::page;

  bool operator==(const RefusedSignIn&) const = default;
};
constexpr auto textsOf(RefusedSignIn::Teller) {
  return Base::texts<RefusedSignIn::Teller>(
      {{RefusedSignIn::Teller::page, "page"}, {RefusedSignIn::Teller::agent, "agent"}});
}
BASE_JSON(RefusedSignIn);

}  // namespace PlimCore
