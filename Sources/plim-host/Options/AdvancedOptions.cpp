#include <charconv>

#include "PlimHost/Secrets/SecretsFile.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {
namespace {

using PlimProtocol::HostOption;
using PlimProtocol::OptionPages::advanced;
using PlimWords::Lang;
using PlimWords::phrase;

HostOptionEntry doorEntry(const char* id, PlimCore::LaunchSetting setting, const char* title) {
  auto shown = [](const std::string& text, Lang lang) {
    uint16_t port = 0;
    std::string_view digits = std::string_view(text).substr(text.starts_with('+') ? 1 : 0);
    auto [end, error] = std::from_chars(digits.begin(), digits.end(), port);
    return doorText(error == std::errc() && end == digits.end() ? port : 0, lang);
  };
  auto problem = [=](const Host& host) -> std::optional<PlimWords::Phrase> {
    const Launch& launch = host.launch;
    const auto closed =
        host.closedDoors.find(setting == PlimCore::LaunchSetting::mcpPort ? launch.mcpPort : launch.mcpRemotePort);
    return closed == host.closedDoors.end() ? std::nullopt : std::optional(closed->second);
  };
  return launchEntry(
      {id, advanced, title},
      {.setting = setting, .input = HostOption::Input::number, .hint = "0 = 꺼짐", .shown = shown, .problem = problem});
}

std::vector<HostOption> secretRows(const Host&, Lang lang) {
  SecretsFile::Loaded loaded = SecretsFile::load();
  size_t own = loaded.rules && loaded.rules->patterns ? loaded.rules->patterns->size() : 0;
  auto summary = !loaded.problem.empty() ? phrase("오류: %@", loaded.problem)
                 : own > 0               ? phrase("기본 규칙 + %@개", own)
                                         : phrase("기본 규칙");
  HostOption row = RowPlace{"secrets", advanced, "가릴 비밀값 규칙"}.row(lang, say(summary, lang));
  row.change = HostOption::Change::elsewhere;
  row.how = SecretsFile::file().path().string();
  return {std::move(row)};
}

}  // namespace

HostOptionEntries advancedOptions() {
  using PlimCore::LaunchSwitch;
  return {
      launchEntry({"flag.port", advanced, "QUIC 포트"}, {.setting = PlimCore::LaunchSetting::port,
                                                         .input = HostOption::Input::number,
                                                         .shown = [](const std::string& text, Lang) { return text; }}),
      doorEntry("flag.mcpPort", PlimCore::LaunchSetting::mcpPort, "MCP 문 (이 Mac)"),
      doorEntry("flag.mcpRemotePort", PlimCore::LaunchSetting::mcpRemotePort, "MCP 원격 문"),
      switchEntry({"flag.pathLayer", advanced, "plim 경로 층"}, LaunchSwitch::pathLayer),
      switchEntry({"flag.relayOnly", advanced, "릴레이로만 (측정용)"}, LaunchSwitch::relayOnly),
      {.id = "secrets", .rows = secretRows}};
}

}  // namespace plim_host
