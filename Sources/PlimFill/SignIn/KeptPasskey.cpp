#include "PlimFill/SignIn/KeptPasskey.h"

namespace PlimFill {

std::vector<KeptPasskey> passkeysOf(const std::vector<PlimCore::KeptSecret>& items) {
  std::vector<KeptPasskey> found;
  for (const PlimCore::KeptSecret& kept : items) {
    for (PlimCore::Passkey& passkey : kept.item.signing()) found.push_back({kept, std::move(passkey)});
  }
  return found;
}

}  // namespace PlimFill
