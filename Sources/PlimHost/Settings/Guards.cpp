#include "PlimHost/Settings/Guards.h"

#include <algorithm>
#include <functional>

#include "Base/Files/JSONFile.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimCore/Actions/ActionKinds.h"
#include "PlimCore/Admission/YesBook.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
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
#include "PlimHost/Vault/VaultFile.h"

namespace plim_host::Guards {
namespace {

using PlimCore::Action;
using PlimCore::LaunchSetting;
using PlimCore::LaunchSwitch;
using PlimCore::ShellSettings;
using PlimCore::VaultAgents;
using PlimCore::VaultItem;
using PlimCore::VaultPlace;
using PlimWords::Phrase;
using PlimWords::phrase;

constexpr std::string_view commands = "shell.commands.", keys = "agentKeys.";
constexpr std::string_view vaultScope = "vaultScope.", vaultHold = "vaultHold.", vaultPlain = "vaultPlain.";
constexpr std::string_view vaultGroup = "vaultGroup.";  // with ITEM/GROUP behind it
constexpr std::string_view vaultPlace = "vaultPlace.";  // with ITEM/PLACE behind it, the place as JSON
constexpr std::string_view shown = "secrets.shown.", members = "vaultMember.";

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
Guard field(std::string_view id, Phrase name, const PersonFile<Settings>& (*file)(), Value Settings::*field,
            std::vector<Value> values) {
  return {id, std::move(name), [=] { return Level{std::ranges::find(values, file().load().*field) - values.begin()}; },
          [=](const Loosened& guard) {
            const Value was = values.at(static_cast<size_t>(guard.was));
            file().change([&](Settings& settings) { settings.*field = was; });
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

/// By the seconds for which an open vault stays so without a use.
Level vaultLock() {
  constexpr int64_t always = 1'000'000'000;
  const VaultFile::Lock lock = VaultFile::lock(PlimCore::Policy());
  if (!lock.on) return {always, "off"};
  const auto idle = static_cast<int64_t>(lock.idle);
  return {idle, std::to_string(idle)};
}

// These let agents do no more: browser.ads, flag.port, flag.mcpPort, flag.mapPort, flag.rendezvous, flag.pathLayer,
// flag.relayOnly, flag.menuBar, update.mode. And agents.trust sets others, which stand here.

const std::vector<Guard>& guards() {
  using PlimCore::ApprovalSettings, PlimCore::AutoApproval, PlimCore::BrowserSettings, PlimCore::DialogRule,
      PlimCore::DownloadRule, PlimCore::RevealMode, PlimCore::SecretLevel, PlimCore::SecretRulesFile,
      PlimCore::ShellMode;
  const std::vector<ShellMode> modes = {ShellMode::off, ShellMode::list, ShellMode::ask, ShellMode::all};
  static const std::vector<Guard> all = {
      field("shell.remote", phrase("원격 에이전트의 셸 명령"), ShellFile::file, &ShellSettings::remote, modes),
      field("shell.local", phrase("이 컴퓨터 에이전트의 셸 명령"), ShellFile::file, &ShellSettings::local, modes),
      field("approvals.auto", phrase("승인 카드 자동 승인"), ApprovalsFile::file, &ApprovalSettings::auto_,
            {AutoApproval::off, AutoApproval::askSecrets, AutoApproval::handsOnly}),
      field("browser.remote", phrase("원격 에이전트의 plim 브라우저"), BrowserFile::file, &BrowserSettings::remote,
            {false, true}),
      field("trails.run", phrase("화면 작업 다시 하기"), TrailsFile::file, &TrailsFile::Settings::run,
            {TrailsFile::Run::off, TrailsFile::Run::on}),
      field("browser.dialog", phrase("페이지가 물으면 (알림·확인 창)"), BrowserFile::file, &BrowserSettings::dialog,
            {DialogRule::dismiss, DialogRule::ask, DialogRule::accept}),
      field("browser.download", phrase("파일을 내려받으려 하면"), BrowserFile::file, &BrowserSettings::download,
            {DownloadRule::refuse, DownloadRule::ask, DownloadRule::save}),
      {"secrets.level", phrase("키처럼 생긴 값"),
       [] { return Level{int64_t(SecretsFile::rules().level.value_or(SecretLevel::normal))}; },
       [](const Loosened& guard) {
         SecretsFile::change([&](SecretRulesFile& rules) { rules.level = SecretLevel(guard.was); });
       }},
      {"secrets.reveal", phrase("가린 값 보여 달라는 요청"),
       [] { return Level{SecretsFile::rules().reveal.value_or(RevealMode::ask) == RevealMode::ask}; },
       [](const Loosened&) { SecretsFile::change([](SecretRulesFile& rules) { rules.reveal = RevealMode::off; }); }},
      {"vaultLockIdle", phrase("자동 잠금"), vaultLock,
       [](const Loosened& guard) { VaultFile::write("lock", guard.text.value_or("")); }},
      {"flag.mcpRelay", phrase("AI가 밖에서 들어오기"),
       [] { return Level{LaunchFile::nextState(LaunchSwitch::mcpRelay)}; },
       [](const Loosened& guard) { LaunchFile::save(LaunchSwitch::mcpRelay, guard.was != 0); }},
      launched("flag.mcpRemotePort", phrase("MCP 원격 문"), LaunchSetting::mcpRemotePort,
               [](std::string_view port) -> int64_t { return PlimCore::portOf(port).value_or(0) != 0; }),
      launched("flag.agentApps", phrase("에이전트가 쓰는 앱"), LaunchSetting::agentApps, appsIn)};
  return all;
}

/// Of a thing that the agent key reaches.
std::string guardOf(const std::string& key, const std::string& thing) { return std::string(keys) + key + "." + thing; }

void addKeys(Levels& levels) {
  for (const PlimMCP::AgentKeys::Key& key : keyFile().load()) {
    for (const std::string& each : AgentKeyFile::thingsIn(key.reach)) levels[guardOf(key.id, each)] = {1};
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

std::vector<std::string> reachedGroups() {
  std::vector<std::string> groups;
  for (const PlimMCP::AgentKeys::Key& key : keyFile().load()) {
    groups.insert(groups.end(), key.reach.collections.begin(), key.reach.collections.end());
  }
  return groups;
}

bool has(const std::vector<std::string>& groups, const std::string& group) {
  return std::ranges::any_of(groups, [&](const std::string& each) { return Base::same(each, group); });
}

/// The item, and its group or place.
std::pair<std::string, std::string> itemPart(const std::string& rest) {
  const size_t slash = rest.find('/');
  return {rest.substr(0, slash), rest.substr(slash + 1)};
}

std::string guardOf(const VaultItem& item, const std::string& group) {
  return std::string(vaultGroup) + item.name + "/" + group;
}

std::string guardOf(const PlimVault::DeviceKey& member) {
  return std::string(members) + Base::hex(member.signing.bytes);
}

std::string guardOf(const std::string& login, const VaultPlace& place) {
  return std::string(vaultPlace) + login + "/" + Base::toJSON(place).encoded();
}

/// What agents may do with an item of the vault. `reached` are the groups that agent keys open.
Levels levelsOf(const VaultItem& item, const std::vector<std::string>& reached) {
  Levels levels = {
      {std::string(vaultScope) + item.name, {static_cast<int64_t>(VaultAgents::none) - int64_t(item.agents)}},
      {std::string(vaultHold) + item.name, {item.hold}},
      {std::string(vaultPlain) + item.name, {item.plain}}};
  for (const std::string& group : item.collections) {
    if (has(reached, group)) levels[guardOf(item, group)] = {1};
  }
  if (item.kind.login()) {
    for (const VaultPlace& place : item.places) levels[guardOf(item.name, place)] = {1};
  }
  return levels;
}

/// The groups that the item leaves, one a line. In place of one into which the same device had put it stand those that
/// it left for that one.
std::string groupsLeft(const VaultItem& before, const VaultItem& now, const std::optional<std::string>& by) {
  const std::vector<Loosened> noted = file().loadClosed(logStanding);
  std::vector<std::string> left;
  for (const std::string& group : before.collections) {
    if (has(now.collections, group)) continue;
    const auto its = std::ranges::find(noted, guardOf(before, group), &Loosened::guard);
    const std::string first = its != noted.end() && its->by == by ? its->text.value_or("") : group;
    if (!first.empty()) left.push_back(first);
  }
  return Base::joined(left, "\n");
}

void putBack(VaultItem& item, const std::string& group, const std::string& left) {
  std::erase(item.collections, group);
  for (const std::string_view each : Base::split(left, '\n')) item.collections.emplace_back(each);
  item.collections = VaultItem::collectionNames(item.collections);
}

std::exception_ptr thrownBy(const std::function<void()>& work) {
  try {
    work();
  } catch (...) {
    return std::current_exception();
  }
  return nullptr;
}

void logUnnoted(const std::exception& error) {
  logLine("not noted who opened what of the vault: " + std::string(error.what()));
}

/// What an allowed step opens for good.
struct Opening {
  std::optional<std::string> key = {};     ///< the agent key that reaches more
  PlimMCP::AgentKeys::Reach reach = {};    ///< what it reaches then
  std::optional<std::string> keeps = {};   ///< an item that may be new
  std::function<void(VaultItem&)> change;  ///< what becomes of each item of the vault
};

Opening regrouping(const Action::GroupSecrets& it) {
  return {.change = [it](VaultItem& item) {
    VaultItem now = item;
    for (const auto& [group, names] : it.groups) {
      if (has(names, item.name)) now.collections.push_back(group);
    }
    if (now.collections == item.collections) return;
    for (const auto& [group, names] : it.leaving) {
      if (has(names, item.name)) std::erase(now.collections, group);
    }
    now.collections = VaultItem::collectionNames(now.collections);
    item = std::move(now);
  }};
}

Opening openingOf(const PlimCore::StepQuestion& step) {
  using Base::OneOf;
  const auto* agent = std::get_if<PlimCore::Actor::Agent>(&step.by.value);
  const std::optional<std::string> own = agent ? PlimMCP::keyOf(agent->credential) : std::nullopt;
  return std::visit(
      Base::ByKind{
          // They are over once they are done.
          [](const PlimCore::InputAction auto&) { return Opening(); },
          [](const OneOf<Action::OpenApp, Action::OpenURL, Action::FocusApp, Action::QuitApp, Action::Window> auto&) {
            return Opening();
          },
          [](const OneOf<Action::SetValue, Action::SetClipboard, Action::Shell, Action::AnswerPrompt> auto&) {
            return Opening();
          },
          [](const OneOf<Action::PullFile, Action::PushFile, Action::AttachFile> auto&) { return Opening(); },
          // The agent reaches less, or a value that was nobody's before.
          [](const OneOf<Action::ForgetSecret, Action::GiveBackSecrets, Action::MakePassword> auto&) {
            return Opening();
          },
          // It lands in a group that agent keys open, or on the list of this one.
          [&](const OneOf<Action::KeepSecret, Action::KeepFile> auto& it) {
            return Opening{own, {.items = {it.name}}, it.name, [name = it.name](VaultItem& item) {
                             if (item.name != name) return;
                             std::ranges::copy(reachedGroups(), std::back_inserter(item.collections));
                             item.collections = VaultItem::collectionNames(item.collections);
                           }};
          },
          [&](const Action::TakeSecrets& it) {
            Opening opening{.key = own};
            for (const auto& [name, groups] : it.items) opening.reach.items.push_back(name);
            return opening;
          },
          [](const Action::SetKeyNames& it) { return Opening{.key = it.key, .reach = {.names = it.on}}; },
          [](const Action::SetPlain& it) {
            return Opening{.change = [it](VaultItem& item) { item.plain |= it.on && has(it.names, item.name); }};
          },
          [](const Action::GroupSecrets& it) { return regrouping(it); }},
      step.action.value);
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
  for (const PlimCore::ShownValue& each : SecretsFile::rules().shown.value_or(std::vector<PlimCore::ShownValue>())) {
    levels[std::string(shown) + each.digest] = {1};
  }
  addKeys(levels);
  return levels;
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
      // Also what it made stricter: that is not what the person had, once it loosens it.
      if (by && is.loose != was.loose) {
        all.push_back({guard, was.loose, is.loose, *by, was.text.empty() ? std::nullopt : std::optional(was.text)});
      }
    }
  });
}

void noting(const std::optional<std::string>& by, const std::function<void()>& change) {
  const Levels before = levels();
  const std::exception_ptr thrown = thrownBy(change);
  note(before, levels(), by);
  if (thrown) std::rethrow_exception(thrown);
}

void noting(const std::optional<std::string>& by, PlimCore::SecretStore& vault, const std::vector<std::string>& names,
            const std::function<void()>& change) {
  const std::vector<PlimCore::KeptSecret> before = vault.items();
  const std::exception_ptr thrown = thrownBy(change);
  try {
    const std::vector<PlimCore::KeptSecret> now = vault.items();
    for (const std::string& name : names) {
      const PlimCore::KeptSecret* was = PlimCore::current(before, name);
      const PlimCore::KeptSecret* is = PlimCore::current(now, name);
      if (was && is) note(was->item, is->item, by);
    }
  } catch (const std::exception& error) {
    logUnnoted(error);
  }
  if (thrown) std::rethrow_exception(thrown);
}

void note(const VaultItem& before, const VaultItem& now, const std::optional<std::string>& by) {
  const std::vector<std::string> reached = reachedGroups();
  Levels was = levelsOf(before, reached);
  const Levels is = levelsOf(now, reached);
  const std::string left = groupsLeft(before, now, by);
  for (const auto& [guard, level] : is) was.try_emplace(guard, Level{0, left});
  note(was, is, by);
}

void noteAllowed(const PlimCore::StepQuestion& step, PlimCore::SecretStore& vault,
                 const std::optional<std::string>& by) {
  try {
    const Opening opening = openingOf(step);
    if (opening.key) {
      const Levels before = levels();
      Levels now = before;
      for (const std::string& each : AgentKeyFile::thingsIn(opening.reach)) now[guardOf(*opening.key, each)] = {1};
      note(before, now, by);
    }
    if (!opening.change) return;
    std::vector<PlimCore::KeptSecret> items = vault.items();
    if (opening.keeps && !current(items, *opening.keeps)) items.push_back(PlimCore::KeptSecret::value(*opening.keeps));
    for (const PlimCore::KeptSecret& each : items) {
      VaultItem now = each.item;
      opening.change(now);
      if (now != each.item) note(each.item, now, by);
    }
  } catch (const std::exception& error) {
    logUnnoted(error);
  }
}

void noteMember(const PlimVault::DeviceKey& member, const std::optional<std::string>& by) {
  note(Levels(), {{guardOf(member), {1}}}, by);
}

void notePlace(const std::string& login, const VaultPlace& place, const std::optional<std::string>& by) {
  note(Levels(), {{guardOf(login, place), {1}}}, by);
}

void noteShown(const std::string& value, const std::optional<std::string>& by) {
  const Levels before = levels();
  Levels now = before;
  now[std::string(shown) + PlimCore::ShownValue::of(value).digest] = {1};
  note(before, now, by);
}

void allow(const std::string& command, const std::optional<std::string>& by) {
  noting(by, [&] { ShellFile::allow(command); });
}

bool concernsVault(const Loosened& guard) {
  return behind(guard, vaultScope) || behind(guard, vaultHold) || behind(guard, vaultPlain) ||
         behind(guard, vaultGroup) || behind(guard, vaultPlace);
}

std::vector<Loosened> loosenedBy(const std::string& device, const std::vector<PlimCore::KeptSecret>* items) {
  std::vector<Loosened> all = file().loadClosed(logStanding);
  std::erase_if(all, [&](const Loosened& each) { return each.by != device || each.now < each.was; });
  if (all.empty()) return all;
  Levels now = levels();
  if (items) {
    const std::vector<std::string> reached = reachedGroups();
    for (const PlimCore::KeptSecret& each : *items) now.merge(levelsOf(each.item, reached));
  }
  std::erase_if(all, [&](const Loosened& each) {
    return (items || !concernsVault(each)) && levelOf(now, each.guard).loose != each.now;
  });
  return all;
}

std::vector<PlimVault::E2EStore::Seat> letInBy(const std::string& device,
                                               const std::vector<PlimVault::E2EStore::Seat>& seats) {
  const std::vector<Loosened> all = file().loadClosed(logStanding);
  std::vector<PlimVault::E2EStore::Seat> its;
  std::ranges::copy_if(seats, std::back_inserter(its), [&](const auto& seat) {
    const auto noted = std::ranges::find(all, guardOf(seat.key), &Loosened::guard);
    return noted != all.end() && noted->by == device;
  });
  return its;
}

Phrase nameOf(const Loosened& guard) {
  const auto known = std::ranges::find(guards(), guard.guard, &Guard::id);
  if (known != guards().end()) return known->name;
  if (const auto rest = behind(guard, keys)) return nameOfReach(*rest);
  if (const auto item = behind(guard, vaultScope)) return phrase("'%@' 값을 쓸 수 있는 에이전트", *item);
  if (const auto item = behind(guard, vaultHold)) return phrase("'%@' 값을 다시 묻지 않고 쓰기", *item);
  if (const auto item = behind(guard, vaultPlain)) return phrase("'%@' 값을 가리지 않기", *item);
  if (const auto rest = behind(guard, vaultGroup)) {
    const auto [item, group] = itemPart(*rest);
    return phrase("에이전트 열쇠가 여는 모음 '%@'에 든 '%@'", group, item);
  }
  if (const auto rest = behind(guard, vaultPlace)) {
    const auto [login, place] = itemPart(*rest);
    return phrase("'%@'에서 쓰는 로그인 '%@'", Base::fromJSON<VaultPlace>(Base::JSON::parse(place)).text(), login);
  }
  if (const auto digest = behind(guard, shown)) {
    const auto values = SecretsFile::rules().shown.value_or(std::vector<PlimCore::ShownValue>());
    const auto value = std::ranges::find(values, *digest, &PlimCore::ShownValue::digest);
    return phrase("가리지 않는 값 '%@'", value == values.end() ? *digest : value->hint);
  }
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
  if (const auto digest = behind(guard, shown)) return SecretsFile::hideAgain(*digest);
  if (!concernsVault(guard)) return;
  if (!vault) throw std::runtime_error("the vault could not be opened");
  if (const auto rest = behind(guard, vaultGroup)) {
    const auto [name, group] = itemPart(*rest);
    describeAnew(*vault, name, [&](VaultItem& item) { putBack(item, group, guard.text.value_or("")); });
    return;
  }
  if (const auto rest = behind(guard, vaultPlace)) {
    const std::string name = itemPart(*rest).first;
    describeAnew(*vault, name, [&](VaultItem& item) {
      std::erase_if(item.places, [&](const VaultPlace& each) { return guardOf(name, each) == guard.guard; });
    });
    return;
  }
  describeAnew(*vault, guard.guard.substr(guard.guard.find('.') + 1), [&](VaultItem& item) {
    if (behind(guard, vaultScope)) item.agents = VaultAgents(static_cast<int64_t>(VaultAgents::none) - guard.was);
    if (behind(guard, vaultHold)) item.hold = guard.was != 0;
    if (behind(guard, vaultPlain)) item.plain = guard.was != 0;
  });
}

void drop(const std::string& device) {
  const auto isIts = [&](const Loosened& each) { return each.by == device; };
  if (std::ranges::none_of(file().loadClosed(logStanding), isIts)) return;
  file().changeKept(logLine, [&](std::vector<Loosened>& all) { std::erase_if(all, isIts); });
}

}  // namespace plim_host::Guards
