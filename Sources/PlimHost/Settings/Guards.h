#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimVault/Shared/E2EStore.h"
#include "PlimWords/Phrase.h"

namespace PlimCore {
struct StepQuestion;
}  // namespace PlimCore

/// The settings that keep agents in bounds, and which paired device loosened one: the file loosened.json.
namespace plim_host::Guards {

/// How loose a setting is; 0 is the strictest.
struct Level {
  int64_t loose = 0;
  std::string text = {};  ///< what it says, where the number does not tell
  bool operator==(const Level&) const = default;
};
/// By the id of the guard, which is that of its option. Each allowed command is one too, each value that is not hidden,
/// and each thing of the vault that an agent's key reaches.
using Levels = std::map<std::string, Level>;
/// Those that lie in setting files.
Levels levels();

/// A guard as a device left it, which may also be stricter.
struct Loosened {
  std::string guard;
  int64_t was = 0;
  int64_t now = 0;
  std::string by;                        ///< the device's key
  std::optional<std::string> text = {};  ///< what the setting said before
  bool operator==(const Loosened&) const = default;
};
BASE_JSON(Loosened);

/// Notes what a change did to the guards. `by` is the key of the device that asked for it; without one the person did
/// it at this computer, and it counts as theirs. Problems are logged.
void note(const Levels& before, const Levels& now, const std::optional<std::string>& by);
/// Makes a change and notes what it did to the guards, also where it throws: a part of it may hold then, or all of it
/// but for a power cut.
void noting(const std::optional<std::string>& by, const std::function<void()>& change);
/// The same for what agents may do with an item of the vault, and for the agent keys that reach it through its groups.
void note(const PlimCore::VaultItem& before, const PlimCore::VaultItem& now, const std::optional<std::string>& by);
/// Like the other, for a change of these items of the vault.
void noting(const std::optional<std::string>& by, PlimCore::SecretStore& vault, const std::vector<std::string>& names,
            const std::function<void()>& change);
/// Notes what an agent's step will open for good. It counts once it is done.
void noteAllowed(const PlimCore::StepQuestion& step, PlimCore::SecretStore& vault,
                 const std::optional<std::string>& by);
/// Notes that a machine will be a member of the shared vault. It counts once it is.
void noteMember(const PlimVault::DeviceKey& member, const std::optional<std::string>& by);
/// Notes that a login will be used at one more place. It counts once it is.
void notePlace(const std::string& login, const PlimCore::VaultPlace& place, const std::optional<std::string>& by);
/// Notes that a value will not be hidden any more. It counts once that is so.
void noteShown(const std::string& value, const std::optional<std::string>& by);
/// Puts a command on the allowed ones for good, as a card asked.
void allow(const std::string& command, const std::optional<std::string>& by);

bool concernsVault(const Loosened& guard);
/// What stands as that device left it. Without the vault's items each of theirs counts as such.
std::vector<Loosened> loosenedBy(const std::string& device, const std::vector<PlimCore::KeptSecret>* items);
/// Of the members of the shared vault those that the device let in.
std::vector<PlimVault::E2EStore::Seat> letInBy(const std::string& device,
                                               const std::vector<PlimVault::E2EStore::Seat>& seats);
PlimWords::Phrase nameOf(const Loosened& guard);
/// Sets it to what it was. Throws when it could not be saved. `vault` may be null where no guard concerns it.
void tighten(const Loosened& guard, PlimCore::SecretStore* vault);
/// Drops what is noted of a device, once all of it was taken back.
void drop(const std::string& device);

}  // namespace plim_host::Guards
