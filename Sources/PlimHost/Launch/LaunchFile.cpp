#include "PlimHost/Launch/LaunchFile.h"

#include <fmt/format.h>

#include <cstdio>
#include <mutex>
#include <optional>

#include "Base/Text/Text.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Files/WholeFile.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"

namespace plim_host {

using PlimCore::LaunchSetting;
using PlimCore::LaunchSwitch;
using PlimWords::Lang;

OptionRefused::OptionRefused(Words why) : std::runtime_error(why(Lang::en)), why(std::move(why)) {}
OptionRefused::OptionRefused(PlimWords::Phrase why)
    : OptionRefused([why = std::move(why)](Lang lang) { return say(why, lang); }) {}

namespace LaunchFile {

BASE_JSON(Saved);

Base::JSON recordToJSON(const Saved& saved, const Base::JSONForm&) {
  return std::visit([](const auto& value) { return Base::JSON(value); }, saved.value);
}

void recordFromJSON(Saved& saved, const Base::JSON& json, const Base::JSONForm& form) {
  if (json.boolean()) {
    saved.value = *json.boolean();
  } else {
    saved.value = Base::fromJSON<std::string>(json, form);
  }
}

namespace {

using TextOf = std::function<std::string(LaunchSetting)>;
using Map = std::map<std::string, Saved>;

Base::JSONFile<Map> file() { return PlimCore::PlimFolder::file<Map>("launch.json"); }

/// All of it or an error, since the person writes it too and is told of a slip.
Map saved() { return PlimCore::readWhole<Map>(file().path()).value_or(Map()); }

std::string keyOf(auto which) { return std::string(Base::textOf(which)); }

std::optional<PlimCore::PortClash> clashIn(const TextOf& textOf) {
  auto port = PlimCore::portOf(textOf(LaunchSetting::port)), mcp = PlimCore::portOf(textOf(LaunchSetting::mcpPort)),
       remote = PlimCore::portOf(textOf(LaunchSetting::mcpRemotePort));
  if (!port || !mcp || !remote) return std::nullopt;
  return PlimCore::portClash(*port, *mcp, *remote, PlimCore::Policy::standard());
}

std::string inQuotes(std::string_view text) {
  std::string out = "\"";
  for (char c : text) {
    switch (c) {
      case '"':
      case '\'':
      case '\\':
        out += {'\\', c};
        break;
      case '\t':
        out += "\\t";
        break;
      case '\n':
        out += "\\n";
        break;
      case '\r':
        out += "\\r";
        break;
      case '\0':
        out += "\\0";
        break;
      default:
        if (static_cast<unsigned char>(c) < 0x20 || c == 0x7F) {
          out += fmt::format("\\u{{{:x}}}", c);
        } else {
          out += c;
        }
    }
  }
  return out + "\"";
}

/// The file is read at each refresh of the rows; a slip in it is told once.
void tellOnce(const std::string& problem) {
  static std::mutex lock;
  static std::string told;
  std::lock_guard hold(lock);
  if (std::exchange(told, problem) != problem) logLine("launch.json: " + problem + "; starting with the flags only");
}

/// Changes one member under the lock.
void put(const std::string& key, Saved value) {
  file().changeFrom(saved, [&](Map& map) { map[key] = std::move(value); });
}

template <class T>
std::map<std::string, T> kept() {
  std::map<std::string, T> out;
  for (const auto& [key, saved] : all()) {
    if (const T* value = std::get_if<T>(&saved.value)) out.emplace(key, *value);
  }
  return out;
}

/// A misspelt name, or a value that its setting does not take: the person counts on it.
void tellStrange() {
  for (const auto& [key, saved] : all()) {
    const bool isText = std::holds_alternative<std::string>(saved.value);
    if (isText ? !Base::fromText<LaunchSetting>(key) : !Base::fromText<LaunchSwitch>(key)) {
      fmt::print("launch: {} in launch.json is left out: no setting takes it\n", inQuotes(key));
    }
  }
}

}  // namespace

const Base::Path& path() {
  static const Base::Path path = file().path();
  return path;
}

std::optional<std::string> problem() {
  try {
    saved();
    return std::nullopt;
  } catch (const std::exception& error) {
    return error.what();
  }
}

std::map<std::string, Saved> all() {
  try {
    return saved();
  } catch (const std::exception& error) {
    tellOnce(error.what());
    return {};
  }
}

std::map<std::string, std::string> texts() { return kept<std::string>(); }
std::map<std::string, bool> switches() { return kept<bool>(); }

/// Starts without a saved value that cannot be used.
static void leaveOut(LaunchSetting setting, PlimCore::ResolvedSetting& value, std::string_view why) {
  const std::string_view standard = standardOf(setting);
  fmt::print("launch: {} {} in launch.json is left out: {}; {} is used\n", Base::textOf(setting), inQuotes(value.text),
             why, standard);
  value = {std::string(standard), false};
}

Settings resolveSettings(const std::vector<std::string>& arguments) {
  tellStrange();
  std::map<std::string, std::string> saved = texts();
  Settings resolved;
  for (const auto& [setting, key] : textsOf(LaunchSetting())) {
    PlimCore::ResolvedSetting value = PlimCore::resolve(setting, arguments, saved);
    const bool isPort = setting != LaunchSetting::agentApps;  // no list of applications would mean all of them
    if (isPort && !value.byFlag && !PlimCore::portOf(value.text)) {
      leaveOut(setting, value, PlimCore::problem(setting, value.text, Lang::en).value());
    }
    if (value.text != standardOf(setting)) {
      std::string source = value.byFlag ? "--" + std::string(flagOf(setting)) : "launch.json";
      fmt::print("launch: {} {} ({})\n", key, inQuotes(value.text), source);
    }
    resolved[setting] = std::move(value);
  }
  auto clash = clashIn([&](LaunchSetting setting) { return resolved[setting].text; });
  for (LaunchSetting setting : clash ? clash->settings : std::vector<LaunchSetting>()) {
    PlimCore::ResolvedSetting& value = resolved[setting];
    if (!value.byFlag && value.text != standardOf(setting)) leaveOut(setting, value, say(clash->why, Lang::en));
  }
  // What is left comes from flags alone. Without this the second door would only find its port taken.
  clash = clashIn([&](LaunchSetting setting) { return resolved[setting].text; });
  if (clash && clash->settings.size() > 1) {
    std::vector<std::string> flags;
    for (LaunchSetting setting : clash->settings) flags.push_back("--" + std::string(flagOf(setting)));
    fail(Base::joined(flags, " and ") + ": " + say(clash->why, Lang::en));
  }
  return resolved;
}

Switches resolveSwitches(const std::vector<std::string>& arguments) {
  std::map<std::string, bool> saved = switches();
  Switches resolved;
  for (const auto& [which, key] : textsOf(LaunchSwitch())) {
    PlimCore::ResolvedSwitch value = PlimCore::resolve(which, arguments, saved);
    if (value.on != standardOf(which)) {
      fmt::print("launch: {} {} ({})\n", key, value.on ? "on" : "off", value.byFlag ? flagOf(which) : "launch.json");
    }
    resolved[which] = value;
  }
  return resolved;
}

std::string nextText(LaunchSetting setting) { return PlimCore::cleaned(resolve(setting, {}, texts()).text); }

bool nextState(LaunchSwitch which) { return resolve(which, {}, LaunchFile::switches()).on; }

size_t waiting(const Settings& settings, const Switches& switches) {
  const std::map<std::string, bool> saved = LaunchFile::switches();
  return static_cast<size_t>(std::ranges::count_if(switches,
                                                   [&](const auto& each) {
                                                     const auto& [which, now] = each;
                                                     return !now.byFlag && now.on != resolve(which, {}, saved).on;
                                                   }) +
                             std::ranges::count_if(settings, [](const auto& each) {
                               const auto& [setting, now] = each;
                               return !now.byFlag && PlimCore::cleaned(now.text) != nextText(setting);
                             }));
}

void save(LaunchSetting setting, const std::string& text) {
  if (PlimCore::problem(setting, text, Lang::ko)) {
    throw OptionRefused([=](Lang lang) { return *PlimCore::problem(setting, text, lang); });
  }
  std::map<std::string, std::string> saved = texts();
  saved[keyOf(setting)] = PlimCore::cleaned(text);
  auto clash = clashIn([&](LaunchSetting each) {
    auto found = saved.find(keyOf(each));
    return found == saved.end() ? std::string(standardOf(each)) : found->second;
  });
  if (clash && std::ranges::find(clash->settings, setting) != clash->settings.end()) {
    throw OptionRefused(clash->why);
  }
  put(keyOf(setting), {PlimCore::cleaned(text)});
}

void save(LaunchSwitch which, bool on) { put(keyOf(which), {on}); }

}  // namespace LaunchFile
}  // namespace plim_host
