#include "PlimHost/Vault/VaultFile.h"

#include "Base/Text/Text.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Files/WholeFile.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host::VaultFile {
namespace {

using Choices = std::map<std::string, std::string>;

/// All of them or none: a missing one could send values to another place. Throws FileError or JSONError.
Choices whole() { return PlimCore::readWhole<Choices>(file().path()).value_or(Choices()); }

std::optional<std::string> choice(const std::string& key) {
  Choices choices = whole();
  auto found = choices.find(key);
  return found == choices.end() ? std::nullopt : std::optional(std::move(found->second));
}

std::optional<std::string> readable(const std::string& key) {
  try {
    return choice(key);
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

bool isOn(const std::string& key, bool standard) {
  const std::optional<std::string> chosen = readable(key);
  return chosen ? *chosen == "on" : standard;
}

}  // namespace

Base::JSONFile<Choices> file() { return PlimCore::PlimFolder::file<Choices>("vault.json"); }

std::string place() { return choice("place").value_or(here); }

Lock lock(const PlimCore::Policy& policy) {
  const std::string chosen = readable("lock").value_or("");
  if (const std::optional<double> idle = Base::decimalNumber(chosen)) return {true, *idle};
  return {chosen != "off" && policy.vaultLockOn, policy.vaultLockIdle};
}

bool passkeyByPhone(const PlimCore::Policy& policy) { return isOn("passkeyByPhone", policy.vaultPasskeyByPhoneOn); }
bool fillIDs(const PlimCore::Policy& policy) { return isOn("fillIDs", policy.vaultFillIDsOn); }
bool breaches(const PlimCore::Policy& policy) { return isOn("breaches", policy.vaultBreachCheckOn); }
bool twoFactor(const PlimCore::Policy& policy) { return isOn("twoFactor", policy.vaultTwoFactorOn); }

void write(const std::string& key, const std::string& value) {
  file().changeFrom(whole, [&](Choices& choices) { choices[key] = value; });
}

}  // namespace plim_host::VaultFile
