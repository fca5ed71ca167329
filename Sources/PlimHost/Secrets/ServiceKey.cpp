#include "PlimHost/Secrets/ServiceKey.h"

#include "PlimHost/Secrets/FileFilter.h"

namespace plim_host {

using PlimCore::BearerKey;

BadServiceKey::BadServiceKey(BearerKey::Refusal refusal) : std::runtime_error(refusal.text()), refusal(refusal) {}

BearerKey serviceKey(const FileFilter& filter, const std::string& name) {
  auto checked = BearerKey::check(filter.now()->own(name));
  if (auto* refusal = std::get_if<BearerKey::Refusal>(&checked)) throw BadServiceKey(*refusal);
  return std::get<BearerKey>(std::move(checked));
}

}  // namespace plim_host
