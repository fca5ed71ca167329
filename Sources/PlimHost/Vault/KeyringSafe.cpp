#include "PlimHost/Vault/KeyringSafe.h"

#include "Base/Text/Coding.h"

namespace plim_host {
namespace {

Desktop::Keyring::Attributes attributesOf(const std::string& id) {
  return {{"service", "app.plim.keychain"}, {"account", Base::hex(id)}};
}

}  // namespace

std::optional<std::string> KeyringSafe::find(const std::string& id) {
  std::optional<Desktop::Keyring::Item> item = keyring_->find(attributesOf(id));
  return item ? std::optional(std::move(item->value)) : std::nullopt;
}

void KeyringSafe::add(const std::string& id, const std::string& text) {
  keyring_->put(attributesOf(id), "plim", text, false);
}

}  // namespace plim_host
