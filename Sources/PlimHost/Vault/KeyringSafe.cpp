#include "PlimHost/Vault/KeyringSafe.h"

#include "Base/Text/Coding.h"
#include "PlimHost/Log/Log.h"

namespace plim_host {
namespace {

constexpr const char* service = "app.plim.keychain";

Desktop::Keyring::Attributes attributesOf(const std::string& id) {
  return {{"service", service}, {"account", Base::hex(id)}};
}

}  // namespace

std::optional<std::string> KeyringSafe::find(const std::string& id) {
  std::optional<Desktop::Keyring::Item> item = keyring_->find(attributesOf(id));
  return item ? std::optional(std::move(item->value)) : std::nullopt;
}

void KeyringSafe::add(const std::string& id, const std::string& text) {
  keyring_->put(attributesOf(id), "plim", text, false);
}

void askForKeyring() {
  try {
    Desktop::makeKeyring()->has({{"service", service}});
  } catch (const Desktop::KeyringError& error) {
    logLine(std::string("vault: ") + error.what());
  }
}

}  // namespace plim_host
