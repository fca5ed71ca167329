#pragma once

#include <functional>
#include <map>
#include <optional>
#include <stdexcept>
#include <string>
#include <variant>
#include <vector>

#include "Base/Files/Files.h"
#include "PlimCore/Launch/LaunchSettings.h"
#include "PlimWords/Phrase.h"

namespace plim_host {

/// A change of an option was refused; the person reads why.
struct OptionRefused : std::runtime_error {
  using Words = std::function<std::string(PlimWords::Lang)>;
  explicit OptionRefused(Words why);
  explicit OptionRefused(PlimWords::Phrase why);
  Words why;
};

/// What the person chose for the next start of the host, in the file launch.json. Every call reads the file anew.
namespace LaunchFile {

/// A switch's state or a setting's text.
struct Saved {
  std::variant<bool, std::string> value;
  bool operator==(const Saved&) const = default;
};

using Settings = std::map<PlimCore::LaunchSetting, PlimCore::ResolvedSetting>;
using Switches = std::map<PlimCore::LaunchSwitch, PlimCore::ResolvedSwitch>;

const Base::Path& path();

/// Why the file cannot be read; missing when it can, or there is none.
std::optional<std::string> problem();
/// All that is saved; nothing, with a line in the log, when the file cannot be read.
std::map<std::string, Saved> all();
std::map<std::string, std::string> texts();
std::map<std::string, bool> switches();

/// What this start uses: a flag, else the saved value, else the default. Says on standard output what is no default.
Settings resolveSettings(const std::vector<std::string>& arguments);
Switches resolveSwitches(const std::vector<std::string>& arguments);

/// What the next start uses, where no flag says otherwise.
std::string nextText(PlimCore::LaunchSetting setting);
bool nextState(PlimCore::LaunchSwitch which);
/// How many saved values differ from those that this run uses, and wait for the next start.
size_t waiting(const Settings& settings, const Switches& switches);

/// Throws OptionRefused when the text cannot be used, or what reading and writing threw; then nothing has changed. A
/// file that cannot be read is never written over.
void save(PlimCore::LaunchSetting setting, const std::string& text);
void save(PlimCore::LaunchSwitch which, bool on);

}  // namespace LaunchFile
}  // namespace plim_host
