#include "PlimHost/Settings/SettingFiles.h"

#include <algorithm>

#include "Base/JSON/Record.h"
#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Approval/ApprovalsFile.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Secrets/SecretsFile.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimHost/Trails/TrailsFile.h"
#include "PlimHost/Vault/VaultFile.h"

namespace plim_host {
namespace {

using PlimCore::ShellMode;
using PlimCore::ShellSettings;
using PlimWords::phrase;
using PlimWords::Phrase;
using Bytes = SettingFile::Bytes;
using Phrases = std::vector<Phrase>;

/// As the host reads the file: `missing` where there is none, and the strictest where it cannot be read.
template <class Settings>
Settings settingsOf(const Bytes& bytes, const Settings& missing = {}) {
  if (!bytes) return missing;
  try {
    return Base::fromJSON<Settings>(Base::JSON::parse(*bytes));
  } catch (const Base::JSONError&) {
    return {};
  }
}

Phrase modeOf(ShellMode mode, const Phrase& who) {
  if (mode == ShellMode::all) return phrase("%@ 어떤 명령이든 실행할 수 있게 돼요.", who);
  if (mode == ShellMode::ask) return phrase("%@ 물어보고 명령을 실행할 수 있게 돼요.", who);
  return phrase("%@ 목록에 있는 명령을 실행할 수 있게 돼요.", who);
}

Phrases shell(const Bytes& before, const Bytes& now) {
  const ShellSettings missing = {.commands = PlimCore::Policy::standard().agentShellAllowed};
  const ShellSettings was = settingsOf(before, missing), is = settingsOf(now, missing);
  std::vector<std::pair<ShellMode, Phrase>> modes;
  if (is.local > was.local) modes.emplace_back(is.local, phrase("이 컴퓨터의 에이전트가"));
  if (is.remote > was.remote) modes.emplace_back(is.remote, phrase("다른 곳의 에이전트가"));
  std::ranges::stable_sort(modes, std::ranges::greater(), &std::pair<ShellMode, Phrase>::first);
  Phrases all;
  for (const auto& [mode, who] : modes) all.push_back(modeOf(mode, who));
  const auto isNew = [&](const std::string& each) {
    return std::ranges::find(was.commands, each) == was.commands.end();
  };
  if (const auto count = std::ranges::count_if(is.commands, isNew)) {
    all.push_back(phrase("묻지 않고 실행하는 명령이 늘어요: %@개", count));
  }
  return all;
}

Phrases approvals(const Bytes& before, const Bytes& now) {
  using PlimCore::ApprovalSettings;
  if (settingsOf<ApprovalSettings>(now).auto_ <= settingsOf<ApprovalSettings>(before).auto_) return {};
  return {phrase("에이전트가 하는 일이 더 많이 묻지 않고 통과해요.")};
}

Phrases browser(const Bytes& before, const Bytes& now) {
  using PlimCore::BrowserSettings;
  const BrowserSettings was = settingsOf<BrowserSettings>(before);
  BrowserSettings is = settingsOf<BrowserSettings>(now);
  Phrases all;
  if (is.remote && !was.remote) all.push_back(phrase("다른 곳의 에이전트가 plim 브라우저를 쓸 수 있게 돼요."));
  is.remote = was.remote;
  if (is != was) all.push_back(phrase("에이전트 브라우저의 규칙이 바뀌어요."));
  return all;
}

Phrases stop(const Bytes& before, const Bytes& now) {
  const auto isStopped = [](const Bytes& bytes) {
    const std::optional<Base::JSON> settings = parsedSetting(bytes);
    return bytes && (!settings || settings->isTrue("stopped"));  // one that cannot be read stops them
  };
  if (isStopped(now) || !isStopped(before)) return {};
  return {phrase("멈춰 둔 에이전트가 다시 일할 수 있게 돼요.")};
}

/// Whoever stands in the list may come in; those that were not in it as they are now.
Phrases list(const Bytes& before, const Bytes& now) {
  const auto entries = [](const Bytes& bytes) {
    const std::optional<Base::JSON> all = parsedSetting(bytes);
    return all && all->array() ? *all->array() : Base::JSON::Array();
  };
  const Base::JSON::Array was = entries(before);
  std::vector<std::string> names;
  for (const Base::JSON& each : entries(now)) {
    if (std::ranges::find(was, each) != was.end()) continue;
    constexpr size_t longest = 40;
    std::string name = "?";
    for (const char* key : {"name", "agent", "label", "client", "asker", "id"}) {
      if (const auto its = each.textAt(key); its && name == "?") name = *its;
    }
    names.push_back(Base::shortened(name, longest));
  }
  if (names.empty()) return {};
  return {phrase("들어올 수 있는 쪽이 늘거나 바뀌어요: %@", Base::joined(names, ", "))};
}

/// Who stands there was shut out.
Phrases nothing(const Bytes&, const Bytes&) { return {}; }

/// Any change may let somebody do more.
auto any(Phrase subject) {
  return [subject = std::move(subject)](const Bytes&, const Bytes&) { return Phrases{subject}; };
}

}  // namespace

const std::map<std::string_view, SettingFile>& settingFiles() {
  using Secret = SettingFile::Secret;
  // These let nobody do more: host-run.json, ids.json, open-asks.json, pushes.json, relay.json, screen.json.
  static const std::map<std::string_view, SettingFile> all = {
      {"shell.json", {.loosened = shell, .read = [] { ShellFile::file().read(); }}},
      {"approvals.json", {.loosened = approvals, .read = [] { ApprovalsFile::file().read(); }}},
      {"browser.json", {.loosened = browser, .read = [] { BrowserFile::file().read(); }}},
      {"launch.json", {.loosened = any(phrase("plim이 어떻게 켜지고 에이전트가 어느 앱을 쓰는지 바뀌어요."))}},
      {"vault.json",
       {.loosened = any(phrase("금고가 있는 곳이나 잠그는 때가 바뀌어요.")), .read = [] { VaultFile::file().read(); }}},
      {"secrets.json",
       {.loosened = any(phrase("에이전트에게 무엇을 가리는지 바뀌어요.")), .read = [] { SecretsFile::file().read(); }}},
      {"remote-door.json", {.loosened = any(phrase("다른 곳의 에이전트가 들어오는 주소가 바뀌어요."))}},
      {"devices.json", {.loosened = list}},
      {"stop.json", {.loosened = stop}},
      {"pairing-offer.json",
       {.loosened = any(phrase("새 기기가 이 컴퓨터에 연결할 수 있게 돼요.")), .secret = Secret::all}},
      {"mcp-token",
       {.loosened = any(phrase("이 컴퓨터의 에이전트가 들어올 때 쓰는 토큰이 바뀌어요.")), .secret = Secret::all}},
      {"mcp-agent-keys.json", {.loosened = list}},
      {"mcp-grants.json", {.loosened = list}},
      {"mcp-pairs.json", {.loosened = list}},
      {"mcp-handoff-keys.json", {.loosened = list}},
      {"services.json", {.loosened = any(phrase("plim이 믿는 바깥 서비스가 바뀌어요."))}},
      {"trails.json",
       {.loosened = any(phrase("에이전트가 남긴 화면 작업을 다시 할 수 있는지 바뀌어요.")),
        .read = [] { TrailsFile::file().read(); }}},
      {"keychain-groups.json", {.loosened = any(phrase("다른 프로그램에 넘길 수 있는 비밀이 바뀌어요."))}},
      {"approval-queue.json",
       {.loosened = any(phrase("누가 어디에서 대신 답할 수 있는지 바뀌어요.")), .secret = Secret::key}},
      {"review-devices.json",
       {.loosened = any(phrase("코멘트를 남길 수 있는 기기가 바뀌어요.")), .secret = Secret::key}},
      {"vault-input.json", {.loosened = any(phrase("금고가 있는 곳이나 잠그는 때가 바뀌어요."))}},
      {"unlock.json", {.loosened = any(phrase("어떤 값으로 화면 잠금을 푸는지 바뀌어요."))}},
      {"loosened.json", {.loosened = any(phrase("잃어버린 기기가 풀어 둔 설정의 기록이 바뀌어요."))}},
      {"mcp-peers.json", {.loosened = list}},
      {"tracer.json", {.loosened = any(phrase("에이전트가 한 일을 어디에 알리는지 바뀌어요."))}},
      {"update.json", {.loosened = any(phrase("새 버전을 어떻게 설치하는지 바뀌어요."))}},
      {"service.json", {.loosened = any(phrase("plim이 어떻게 켜지고 에이전트가 어느 앱을 쓰는지 바뀌어요."))}},
      {"app.plim.mac.plist", {.loosened = any(phrase("로그인할 때 무엇이 실행되는지 바뀌어요."))}},
      {"forgotten-devices.json", {.loosened = nothing}}};
  return all;
}

std::optional<Base::JSON> parsedSetting(const SettingFile::Bytes& bytes) {
  if (!bytes) return std::nullopt;
  try {
    return Base::JSON::parse(*bytes);
  } catch (const Base::JSONError&) {
    return std::nullopt;
  }
}

}  // namespace plim_host
