#include "PlimHost/Devices/Guards.h"

#include <algorithm>
#include <array>

#include "Base/Files/JSONFile.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Approval/ApprovalsFile.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Log/StandingTrouble.h"
#include "PlimHost/Shell/ShellFile.h"

namespace plim_host::Guards {
namespace {

using PlimWords::phrase;

constexpr std::string_view commands = "shell.commands.";

Base::JSONFile<std::vector<Loosened>> file() {
  return PlimCore::PlimFolder::file<std::vector<Loosened>>("loosened.json");
}

int levelOf(const Levels& levels, const std::string& guard) {
  const auto found = levels.find(guard);
  return found == levels.end() ? 0 : found->second;
}

/// Sets a field whose values go from strict to loose.
template <class Value>
void set(Value& field, int level) {
  field = static_cast<Value>(level);
}

}  // namespace

BASE_FIELDS(Loosened) {
  field("guard", it.guard);
  field("was", it.was);
  field("now", it.now);
  field("by", it.by);
}

Levels levels() {
  const PlimCore::ShellSettings shell = ShellFile::load();
  Levels levels = {{"shell.remote", static_cast<int>(shell.remote)},
                   {"shell.local", static_cast<int>(shell.local)},
                   {"approvals.auto", static_cast<int>(ApprovalsFile::load().auto_)},
                   {"browser.remote", static_cast<int>(BrowserFile::load().remote)}};
  for (const std::string& each : shell.commands) levels[std::string(commands) + each] = 1;
  return levels;
}

void note(const Levels& before, const std::optional<std::string>& by) {
  const Levels now = levels();
  if (now == before) return;
  file().changeKept(logLine, [&](std::vector<Loosened>& all) {
    Levels either = now;
    either.insert(before.begin(), before.end());
    for (const auto& [guard, any] : either) {
      int was = levelOf(before, guard);
      const int is = levelOf(now, guard);
      if (is == was) continue;
      const auto noted = std::ranges::find(all, guard, &Loosened::guard);
      if (noted != all.end()) {
        if (noted->by == by && noted->now == was) was = noted->was;
        all.erase(noted);
      }
      if (by && is > was) all.push_back({guard, was, is, *by});
    }
  });
}

void allow(const std::string& command, const std::optional<std::string>& by) {
  const Levels before = levels();
  ShellFile::allow(command);
  note(before, by);
}

std::vector<Loosened> loosenedBy(const std::string& device) {
  std::vector<Loosened> all = file().loadClosed(logStanding);
  const Levels now = levels();
  std::erase_if(all, [&](const Loosened& each) { return each.by != device || levelOf(now, each.guard) != each.now; });
  return all;
}

PlimWords::Phrase nameOf(const Loosened& guard) {
  if (guard.guard == "shell.remote") return phrase("원격 에이전트의 셸 명령");
  if (guard.guard == "shell.local") return phrase("이 컴퓨터 에이전트의 셸 명령");
  if (guard.guard == "approvals.auto") return phrase("승인 카드 자동 승인");
  if (guard.guard == "browser.remote") return phrase("원격 에이전트의 plim 브라우저");
  return phrase("허용한 명령 '%@'", guard.guard.substr(std::min(commands.size(), guard.guard.size())));
}

void tighten(const Loosened& guard) {
  if (guard.guard == "approvals.auto") {
    ApprovalsFile::file().change({}, [&](auto& settings) { set(settings.auto_, guard.was); });
  } else if (guard.guard == "browser.remote") {
    BrowserFile::file().change({}, [&](auto& settings) { set(settings.remote, guard.was); });
  } else {
    ShellFile::change([&](PlimCore::ShellSettings& settings) {
      if (guard.guard == "shell.remote") set(settings.remote, guard.was);
      if (guard.guard == "shell.local") set(settings.local, guard.was);
      std::erase_if(settings.commands, [&](const auto& each) { return std::string(commands) + each == guard.guard; });
    });
  }
}

}  // namespace plim_host::Guards
