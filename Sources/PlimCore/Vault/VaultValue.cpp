#include "PlimCore/Vault/VaultValue.h"

#include <algorithm>

#include "Base/JSON/Record.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimCore/Vault/OneTimeSecret.h"
#include "PlimCore/Vault/VaultItem.h"

namespace PlimCore {
namespace {

using namespace std::string_view_literals;

constexpr std::string_view header = "\0plim-value:1\n"sv;

struct Envelope {
  std::string main;
  std::optional<std::string> oneTime;
  std::optional<std::vector<std::string>> previous;
  std::optional<double> changed;
  std::optional<std::map<std::string, std::string>> keys;  // both in Base64
  std::optional<double> named;
};
BASE_JSON(Envelope);
BASE_FIELDS(Envelope) {
  field("main", it.main);
  field("oneTime", it.oneTime);
  field("previous", it.previous);
  field("changed", it.changed);
  field("keys", it.keys);
  field("named", it.named);
}

}  // namespace

VaultValue VaultValue::of(std::string_view stored) {
  VaultValue value;
  if (stored.starts_with(header)) {
    try {
      auto envelope = Base::fromJSON<Envelope>(Base::JSON::parse(stored.substr(header.size())));
      value.main = std::move(envelope.main);
      value.oneTime = std::move(envelope.oneTime);
      value.previous = envelope.previous.value_or(std::vector<std::string>());
      value.changed = envelope.changed;
      value.named = envelope.named;
      for (const auto& [id, key] : envelope.keys.value_or(std::map<std::string, std::string>())) {
        auto idBytes = Base::fromBase64(id), keyBytes = Base::fromBase64(key);
        if (idBytes && keyBytes) value.keys.emplace(std::move(*idBytes), std::move(*keyBytes));
      }
      return value;
    } catch (const Base::JSONError&) {
    }
  }
  value.main = stored;
  return value;
}

std::string VaultValue::stored() const {
  if (!oneTime && previous.empty() && !changed && keys.empty() && !named) return main;
  Envelope envelope{main, oneTime, {}, changed, {}, named};
  if (!previous.empty()) envelope.previous = previous;
  if (!keys.empty()) envelope.keys.emplace();
  for (const auto& [id, key] : keys) envelope.keys->emplace(Base::base64(id), Base::base64(key));
  return std::string(header) + Base::toJSON(envelope).encoded({.escapeSlash = true});
}

std::string VaultValue::storedWithin(int64_t most, size_t staying) const {
  VaultValue value = *this;
  std::string stored = value.stored();
  while (value.previous.size() > staying && Base::characters(stored) > static_cast<size_t>(most)) {
    value.previous.pop_back();
    stored = value.stored();
  }
  return stored;
}

VaultValue VaultValue::changing(const std::string& password, int64_t keep, double at) const {
  VaultValue value = *this;
  if (password == main) return value;
  std::erase(value.previous, password);
  if (!main.empty()) value.previous.insert(value.previous.begin(), main);
  value.previous.resize(std::min(value.previous.size(), static_cast<size_t>(std::max<int64_t>(keep, 0))));
  value.main = password;
  value.changed = at;
  return value;
}

bool VaultValue::hasOtherCodes(const VaultValue& than) const {
  if (!oneTime || !than.oneTime || *oneTime == *than.oneTime) return false;
  const auto own = OneTimeSecret::of(*oneTime), its = OneTimeSecret::of(*than.oneTime);
  return !own || !its || own->key() != its->key();
}

std::optional<std::string> VaultValue::keyOf(const VaultItem& item, const std::string& credential) const {
  const std::vector<Passkey> passkeys = item.signing();
  const auto isIt = [&](const Passkey& each) { return each.credential.bytes == credential; };
  if (std::ranges::none_of(passkeys, isIt)) return std::nullopt;
  if (item.kind.passkey()) return Base::fromBase64(main);
  const auto found = keys.find(credential);
  return found == keys.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace PlimCore
