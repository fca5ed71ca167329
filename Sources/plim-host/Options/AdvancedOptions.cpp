#include <charconv>
#include <utility>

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
  auto hint = [=](const Host& host) -> RowText {
    const Launch& launch = host.launch;
    const bool isForRelay = setting == PlimCore::LaunchSetting::mcpRemotePort && launch.mcpRemotePort != 0 &&
                            PlimCore::portOf(launch.settings.at(setting).text) == 0;
    if (isForRelay) return phrase("‘AI가 밖에서 들어오기’ 때문에 %@번 포트에 열려 있어요", launch.mcpRemotePort);
    return "0 = 꺼짐";
  };
  return launchEntry(
      {id, advanced, title},
      {.setting = setting, .input = HostOption::Input::number, .hint = hint, .shown = shown, .problem = problem});
}

/// Phones dial the port of their invitation, and only the service tells those that are away another.
HostOptionEntry devicesPortEntry() {
  const auto shutsOut = [](const Host& host) -> std::optional<RowText> {
    if (isFoundOutside(host)) return std::nullopt;
    return "포트를 바꾸면 연결된 폰이 이 컴퓨터를 찾지 못해, 컴퓨터에서 새 코드를 찍어야 해요";
  };
  HostOptionEntry entry =
      launchEntry({"flag.port", advanced, "QUIC 포트"}, {.setting = PlimCore::LaunchSetting::port,
                                                         .input = HostOption::Input::number,
                                                         .hint = shutsOut,
                                                         .shown = [](const std::string& text, Lang) { return text; }});
  entry.pick = [shutsOut, save = entry.pick](Host& host, const PlimProtocol::ChangeOption& change,
                                             const std::string& who, const OptionAsker& asker) {
    const bool isNew = PlimCore::portOf(change.value) != host.launch.port;
    const std::optional<RowText> why = asker.device && isNew ? shutsOut(host) : std::nullopt;
    if (why) throw OptionRefused(why->phrase);
    return save(host, change, who, asker);
  };
  return entry;
}

HostOptionEntry pathLayerEntry() {
  const auto brought = [](const Host& host) -> std::optional<RowSwitch::Settled> {
    if (!host.launch.isBrought(PlimCore::LaunchSwitch::pathLayer)) return std::nullopt;
    return RowSwitch::Settled{{"on", "켜짐"}, phrase("‘밖에서 폰으로 연결’에 필요해서 함께 켜져 있어요")};
  };
  return switchEntry({"flag.pathLayer", advanced, "plim 경로 층"},
                     {.which = PlimCore::LaunchSwitch::pathLayer, .settled = brought});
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
  return {devicesPortEntry(),
          doorEntry("flag.mcpPort", PlimCore::LaunchSetting::mcpPort, "MCP 문 (이 Mac)"),
          doorEntry("flag.mcpRemotePort", PlimCore::LaunchSetting::mcpRemotePort, "MCP 원격 문"),
          pathLayerEntry(),
          switchEntry({"flag.relayOnly", advanced, "릴레이로만 (측정용)"}, {.which = LaunchSwitch::relayOnly}),
          {.id = "secrets", .rows = secretRows}};
}

}  // namespace plim_host
