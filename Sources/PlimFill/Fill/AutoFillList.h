#pragma once

#include <string>
#include <vector>

#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimFill/SignIn/KeptPasskey.h"
#include "PlimFill/SignIn/VaultCandidate.h"

/// What the vault has to offer where a form is filled.
namespace PlimFill::AutoFillList {

/// The asked sites that are web pages.
std::vector<PlimCore::WebOrigin> pages(const std::vector<std::string>& sites);

struct Offer {
  std::vector<VaultCandidate> fit;         ///< logins for one of the pages, the best first
  std::vector<PlimCore::KeptSecret> rest;  ///< all other logins, by name
  bool operator==(const Offer&) const = default;
};
Offer offer(const std::vector<PlimCore::WebOrigin>& pages, const std::vector<PlimCore::KeptSecret>& items,
            const PlimCore::PublicSuffixes& suffixes);

/// The passkeys made for that very site, by the names of their items; of those in `allowed` when there are any.
std::vector<KeptPasskey> passkeys(const std::string& site, const std::vector<Base::Data>& allowed,
                                  const std::vector<PlimCore::KeptSecret>& items);

/// What a desktop may suggest without asking the vault.
struct Identity {
  enum class Kind { password, oneTimeCode };
  Kind kind = Kind::password;
  std::string host;
  std::string label;   ///< as the person sees it
  std::string record;  ///< the vault item's name
  auto operator<=>(const Identity&) const = default;
};
std::vector<Identity> identities(const std::vector<PlimCore::KeptSecret>& items);

/// What a reference stands for, for the person's own use. Throws what resolving throws, and SecretUnknown.
std::string personPart(PlimCore::SecretFilter& filter, const PlimCore::SecretRef& ref);

}  // namespace PlimFill::AutoFillList
