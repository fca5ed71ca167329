#include "plim-host/Options/OptionRows.h"

#include <fmt/format.h>

#include "Base/Text/URL.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {

using PlimCore::LaunchSwitch;
using PlimProtocol::ChangeOption;
using PlimProtocol::HostOption;
using PlimWords::Lang;
using PlimWords::phrase;

namespace {

std::optional<std::string> said(const std::optional<RowText>& text, Lang lang) {
  return text ? std::optional(say(text->phrase, lang)) : std::nullopt;
}

}  // namespace

HostOption::Choice RowChoice::in(Lang lang) const { return {id, say(title.phrase, lang), said(detail, lang), {}, {}}; }

std::vector<RowChoice> onOff(std::optional<RowText> whenOn, std::optional<RowText> whenOff) {
  if (!whenOn) whenOff.reset();
  return {{"on", "켜짐", std::move(whenOn)}, {"off", "꺼짐", std::move(whenOff)}};
}

HostOption RowPlace::row(Lang lang, std::string value, const std::vector<RowChoice>& choices) const {
  HostOption row;
  row.id = id;
  row.group = page;
  row.title = say(title.phrase, lang);
  row.value = std::move(value);
  row.section = said(section, lang);
  for (const RowChoice& choice : choices) row.choices.push_back(choice.in(lang));
  return row;
}

HostOptionEntry settingEntry(RowPlace place, RowSetting setting) {
  std::string id = place.id;
  auto save = [save = setting.save](Host&, const ChangeOption& change, const std::string&) { save(change.value); };
  auto rows = [place = std::move(place), setting = std::move(setting)](const Host&, Lang lang) {
    return std::vector{place.row(lang, setting.load(), setting.choices)};
  };
  return {.id = std::move(id), .rows = std::move(rows), .pick = std::move(save)};
}

HostOptionEntry launchEntry(RowPlace place, RowLaunchSetting launch) {
  std::string id = place.id;
  auto rows = [place = std::move(place), launch](const Host& host, Lang lang) {
    const PlimCore::ResolvedSetting& now = host.launch.settings.at(launch.setting);
    const std::string running = PlimCore::cleaned(now.text);
    const std::string flag(flagOf(launch.setting));
    HostOption row = place.row(lang, running);
    row.change = HostOption::Change::restart;
    const std::optional<PlimWords::Phrase> problem = launch.problem ? launch.problem(host) : std::nullopt;
    const std::string begin = problem ? say(*problem, lang) + " · " : "";
    if (now.byFlag) {
      row.value = launch.shown(running, lang);
      row.how = begin + say(phrase("명령줄 --%@", flag), lang);
      return std::vector{std::move(row)};
    }
    const std::string file = LaunchFile::path().filename().string();
    const std::optional<std::string> hint = launch.hint ? said(launch.hint(host), lang) : std::nullopt;
    row.how = begin + (hint ? *hint + " · " : "") + say(phrase("다음 시작부터 (%@, 또는 --%@)", file, flag), lang);
    std::string saved = LaunchFile::nextText(launch.setting);
    if (saved != running) row.next = std::move(saved);
    row.input = launch.input;
    return std::vector{std::move(row)};
  };
  auto save = [setting = launch.setting](Host&, const ChangeOption& change, const std::string&) {
    LaunchFile::save(setting, change.value);
  };
  return {.id = std::move(id), .rows = std::move(rows), .pick = std::move(save)};
}

HostOptionEntry switchEntry(RowPlace place, RowSwitch what) {
  std::string id = place.id;
  const LaunchSwitch which = what.which;
  auto rows = [which, place = std::move(place), what = std::move(what)](const Host& host, Lang lang) {
    if (const auto settled = what.settled ? what.settled(host) : std::nullopt) {
      HostOption row = place.row(lang, settled->now.id, {settled->now});
      row.change = HostOption::Change::elsewhere;
      row.how = say(settled->why, lang);
      if (LaunchFile::nextState(which)) row.action = RowChoice{"off", "끄기"}.in(lang);
      return std::vector{row};
    }
    const PlimCore::ResolvedSwitch& now = host.launch.switches.at(which);
    const std::string flag(flagOf(which));
    const auto idOf = [](bool on) { return on ? "on" : "off"; };
    if (now.byFlag) {
      HostOption row = place.row(lang, say(now.on ? phrase("켜짐") : phrase("꺼짐"), lang));
      row.change = HostOption::Change::restart;
      row.how = say(phrase("명령줄 %@", flag), lang);
      return std::vector{std::move(row)};
    }
    HostOption row =
        place.row(lang, idOf(now.on), onOff(what.whenOn ? std::optional(what.whenOn(host)) : std::nullopt));
    row.change = HostOption::Change::restart;
    row.how = say(phrase("다음 시작부터 (%@, 또는 %@)", LaunchFile::path().filename().string(), flag), lang);
    if (const bool next = LaunchFile::nextState(which); next != now.on) row.next = idOf(next);
    return std::vector{std::move(row)};
  };
  auto save = [which](Host&, const ChangeOption& change, const std::string&) {
    LaunchFile::save(which, change.value == "on");
  };
  return {.id = std::move(id), .rows = std::move(rows), .pick = std::move(save)};
}

PlimWords::Phrase noService() {
  return PlimWords::phrase("이 컴퓨터에 plim 서비스가 설정되지 않아 쓸 수 없어요 (services.json의 service)");
}

bool isFoundOutside(const Host& host) {
  const PlimCore::ResolvedSwitch& now = host.launch.switches.at(LaunchSwitch::rendezvous);
  return Base::isSetUp(host.policy.serviceURL) &&
         (now.byFlag ? now.on : LaunchFile::nextState(LaunchSwitch::rendezvous));
}

std::string doorText(uint16_t port, Lang lang) {
  return port == 0 ? say(phrase("꺼짐"), lang) : fmt::format("127.0.0.1:{}", port);
}

}  // namespace plim_host
