#include "PlimHost/Devices/Guards.h"

#include <algorithm>
#include <functional>

#include "Base/Files/JSONFile.h"
#include "Base/Text/Text.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimHost/Approval/ApprovalsFile.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Log/StandingTrouble.h"
#include "PlimHost/Secrets/SecretsFile.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimHost/Trails/TrailsFile.h"
#include "PlimHost/Vault/DescribeAnew.h"

namespace plim_host::Guards {
namespace {

using PlimCore::LaunchSetting;
using PlimCore::LaunchSwitch;
using PlimCore::ShellSettings;
using PlimCore::VaultAgents;
using PlimCore::VaultItem;
using PlimWords::Phrase;
using PlimWords::phrase;

constexpr std::string_view commands = "shell.commands.", keys = "agentKeys.";
constexpr std::string_view vaultScope = "vaultScope.", vaultHold = "vaultHold.", vaultPlain = "vaultPlain.";

Base::JSONFile<std::vector<Loosened>> file() {
  return PlimCore::PlimFolder::file<std::vector<Loosened>>("loosened.json");
}

AgentKeyFile keyFile() { return {PlimCore::PlimFolder::path(), logLine}; }

/// One setting that a device can loosen.
struct Guard {
  std::string_view id;
  Phrase name;
  std::function<Level()> level;
  std::function<void(const Loosened&)> tighten;
};

/// A field of a setting file, with its values from strict to loose.
template <class Settings, class Value>
Guard field(std::string_view id, Phrase name, Settings (*load)(), Base::JSONFile<Settings> (*file)(),
            Value Settings::*field, std::vector<Value> values) {
  return {id, std::move(name), [=] { return Level{std::ranges::find(values, load().*field) - values.begin()}; },
          [=](const Loosened& guard) {
            const Value was = values.at(static_cast<size_t>(guard.was));
            file().change({}, [&](Settings& settings) { settings.*field = was; });
          }};
}

/// A text with which the host is started, and how loose it is.
Guard launched(std::string_view id, Phrase name, LaunchSetting setting, int64_t (*loose)(std::string_view text)) {
  return {id, std::move(name),
          [=] {
            const std::string text = LaunchFile::nextText(setting);
            return Level{loose(text), text};
          },
          [=](const Loosened& guard) { LaunchFile::save(setting, guard.text.value_or("")); }};
}

/// No list names every application.
int64_t appsIn(std::string_view list) {
  constexpr int64_t every = 1'000'000;
  return list.empty() ? every : std::ranges::count(list, ',') + 1;
}

TrailsFile::Settings trails() { return {TrailsFile::load()}; }

const std::vector<Guard>& guards() {
  using PlimCore::ApprovalSettings, PlimCore::AutoApproval, PlimCore::BrowserSettings, PlimCore::DialogRule,
      PlimCore::DownloadRule, PlimCore::SecretLevel, PlimCore::SecretRulesFile, PlimCore::ShellMode;
  const std::vector<ShellMode> modes = {ShellMode::off, ShellMode::list, ShellMode::ask, ShellMode::all};
  static const std::vector<Guard> all = {
      field("shell.remote", phrase("원격 에이전트의 셸 명령"), ShellFile::load, ShellFile::file, &ShellSettings::remote,
            modes),
      field("shell.local", phrase("이 컴퓨터 에이전트의 셸 명령"), ShellFile::load, ShellFile::file,
            &ShellSettings::local, modes),
      field("approvals.auto", phrase("승인 카드 자동 승인"), ApprovalsFile::load, ApprovalsFile::file,
            &ApprovalSettings::auto_, {AutoApproval::off, AutoApproval::askSecrets, AutoApproval::handsOnly}),
      field("browser.remote", phrase("원격 에이전트의 plim 브라우저"), BrowserFile::load, BrowserFile::file,
            &BrowserSettings::remote, {false, true}),
      field("trails.run", phrase("화면 작업 다시 하기"), trails, TrailsFile::file, &TrailsFile::Settings::run,
            {TrailsFile::Run::off, TrailsFile::Run::on}),
      field("browser.dialog", phrase("페이지가 물으면 (알림·확인 창)"), BrowserFile::load, BrowserFile::file,
            &BrowserSettings::dialog, {DialogRule::dismiss, DialogRule::ask, DialogRule::accept}),
      field("browser.download", phrase("파일을 내려받으려 하면"), BrowserFile::load, BrowserFile::file,
            &BrowserSettings::download, {DownloadRule::refuse, DownloadRule::ask, DownloadRule::save}),
      {"secrets.level", phrase("키처럼 생긴 값"),
       [] { return Level{int64_t(SecretsFile::rules().level.value_or(SecretLevel::normal))}; },
       [](const Loosened& guard) {
         SecretsFile::change([&](SecretRulesFile& rules) { rules.level = SecretLevel(guard.was); });
       }},
      {"flag.mcpRelay", phrase("AI가 밖에서 들어오기"),
       [] { return Level{LaunchFile::nextState(LaunchSwitch::mcpRelay)}; },
       [](const Loosened& guard) { LaunchFile::save(LaunchSwitch::mcpRelay, guard.was != 0); }},
      launched("flag.mcpRemotePort", phrase("MCP 원격 문"), LaunchSetting::mcpRemotePort,
               [](std::string_view port) -> int64_t { return PlimCore::portOf(port).value_or(0) != 0; }),
      launched("flag.agentApps", phrase("에이전트가 쓰는 앱"), LaunchSetting::agentApps, appsIn)};
  return all;
}

void addKeys(Levels& levels) {
  for (const PlimMCP::AgentKeys::Key& key : keyFile().load()) {
    for (const std::string& each : AgentKeyFile::thingsIn(key.reach)) {
      levels[std::string(keys) + key.id + "." + each] = {1};
    }
  }
}

/// What follows such a beginning; missing for another guard.
std::optional<std::string> behind(const Loosened& guard, std::string_view beginning) {
  return guard.guard.starts_with(beginning) ? std::optional(guard.guard.substr(beginning.size())) : std::nullopt;
}

/// The id of the key, and what it reaches.
std::pair<std::string, std::string> keyPart(const std::string& rest) {
  const size_t dot = std::min(rest.find('.'), rest.size());
  return {rest.substr(0, dot), rest.substr(std::min(dot + 1, rest.size()))};
}

Phrase nameOfReach(const std::string& rest) {
  const auto [id, thing] = keyPart(rest);
  const std::vector<PlimMCP::AgentKeys::Key> all = keyFile().load();
  const auto key = std::ranges::find(all, id, &PlimMCP::AgentKeys::Key::id);
  const std::string agent = key == all.end() ? id : key->agent;
  const size_t dot = thing.find('.');
  if (dot == thing.npos) return phrase("%@의 열쇠가 보는 금고 이름", agent);
  return phrase("%@의 열쇠가 쓰는 금고의 '%@'", agent, thing.substr(dot + 1));
}

Level levelOf(const Levels& levels, const std::string& guard) {
  const auto found = levels.find(guard);
  return found == levels.end() ? Level() : found->second;
}

}  // namespace

BASE_FIELDS(Loosened) {
  field("guard", it.guard);
  field("was", it.was);
  field("now", it.now);
  field("by", it.by);
  field("text", it.text);
}

Levels levels() {
  Levels levels;
  for (const Guard& each : guards()) levels[std::string(each.id)] = each.level();
  for (const std::string& each : ShellFile::load().commands) levels[std::string(commands) + each] = {1};
  addKeys(levels);
  return levels;
}

Levels levelsOf(const VaultItem& item) {
  return {{std::string(vaultScope) + item.name, {static_cast<int64_t>(VaultAgents::none) - int64_t(item.agents)}},
          {std::string(vaultHold) + item.name, {item.hold}},
          {std::string(vaultPlain) + item.name, {item.plain}}};
}

void note(const Levels& before, const Levels& now, const std::optional<std::string>& by) {
  if (now == before) return;
  file().changeKept(logLine, [&](std::vector<Loosened>& all) {
    Levels either = now;
    either.insert(before.begin(), before.end());
    for (const auto& [guard, any] : either) {
      Level was = levelOf(before, guard);
      const Level is = levelOf(now, guard);
      if (is == was) continue;
      const auto noted = std::ranges::find(all, guard, &Loosened::guard);
      if (noted != all.end()) {
        if (noted->by == by && noted->now == was.loose) was = {noted->was, noted->text.value_or("")};
        all.erase(noted);
      }
      if (by && is.loose > was.loose) {
        all.push_back({guard, was.loose, is.loose, *by, was.text.empty() ? std::nullopt : std::optional(was.text)});
      }
    }
  });
}

void allow(const std::string& command, const std::optional<std::string>& by) {
  const Levels before = levels();
  ShellFile::allow(command);
  note(before, by);
}

bool concernsVault(const Loosened& guard) {
  return behind(guard, vaultScope) || behind(guard, vaultHold) || behind(guard, vaultPlain);
}

std::vector<Loosened> loosenedBy(const std::string& device, const std::vector<PlimCore::KeptSecret>* items) {
  std::vector<Loosened> all = file().loadClosed(logStanding);
  std::erase_if(all, [&](const Loosened& each) { return each.by != device; });
  if (all.empty()) return all;
  Levels now = levels();
  if (items) {
    for (const PlimCore::KeptSecret& each : *items) now.merge(levelsOf(each.item));
  }
  std::erase_if(all, [&](const Loosened& each) {
    return (items || !concernsVault(each)) && levelOf(now, each.guard).loose != each.now;
  });
  return all;
}

Phrase nameOf(const Loosened& guard) {
  const auto known = std::ranges::find(guards(), guard.guard, &Guard::id);
  if (known != guards().end()) return known->name;
  if (const auto rest = behind(guard, keys)) return nameOfReach(*rest);
  if (const auto item = behind(guard, vaultScope)) return phrase("'%@' 값을 쓸 수 있는 에이전트", *item);
  if (const auto item = behind(guard, vaultHold)) return phrase("'%@' 값을 다시 묻지 않고 쓰기", *item);
  if (const auto item = behind(guard, vaultPlain)) return phrase("'%@' 값을 가리지 않기", *item);
  return phrase("허용한 명령 '%@'", behind(guard, commands).value_or(guard.guard));
}

void tighten(const Loosened& guard, PlimCore::SecretStore* vault) {
  const auto known = std::ranges::find(guards(), guard.guard, &Guard::id);
  if (known != guards().end()) return known->tighten(guard);
  if (const auto rest = behind(guard, keys)) {
    const auto [id, thing] = keyPart(*rest);
    if (const auto step = AgentKeyFile::stepOf(thing, false)) keyFile().step(id, *step);
    return;
  }
  if (const auto command = behind(guard, commands)) {
    return ShellFile::change([&](ShellSettings& settings) { std::erase(settings.commands, *command); });
  }
  if (!concernsVault(guard)) return;
  if (!vault) throw std::runtime_error("the vault could not be opened");
  describeAnew(*vault, guard.guard.substr(guard.guard.find('.') + 1), [&](VaultItem& item) {
    if (behind(guard, vaultScope)) item.agents = VaultAgents(static_cast<int64_t>(VaultAgents::none) - guard.was);
    if (behind(guard, vaultHold)) item.hold = guard.was != 0;
    if (behind(guard, vaultPlain)) item.plain = guard.was != 0;
  });
}

}  // namespace plim_host::Guards
