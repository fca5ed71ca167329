#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "Base/Time/LocalDate.h"
#include "Desktop/Session/Session.h"
#include "PlimCore/Devices/DeviceRoster.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Devices/LetIn.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {
namespace {

using PlimProtocol::ChangeOption;
using PlimProtocol::HostOption;
using PlimWords::Lang;
using PlimWords::phrase;
namespace OptionPages = PlimProtocol::OptionPages;

constexpr const char* pill = "agentPill";

using Device = PlimCore::DeviceRoster::Device;

constexpr const char* takeBack = "takeBack";

LetIn letInBy(const Device& device, const VaultSnapshot& vault) {
  const auto* seats = vault.seats ? vault.seats->read() : nullptr;
  return LetIn::by(device, seats ? *seats : LetIn::Seats(), vault.names.read());
}
LetIn letInBy(const Device& device, const Host& host) { return letInBy(device, *host.vaultShown.snapshot); }

std::string listed(const std::vector<PlimWords::Phrase>& names, Lang lang) {
  std::vector<std::string> texts;
  for (const PlimWords::Phrase& each : names) texts.push_back(say(each, lang));
  return Base::joined(texts, ", ");
}

/// A row with a button for the owner, who is asked first.
HostOption buttonRow(const std::string& id, const RowText& title, const std::string& value, const RowChoice& button,
                     const PlimWords::Phrase& question, Lang lang) {
  HostOption row = RowPlace{id, OptionPages::devices, title}.row(lang, value);
  row.change = HostOption::Change::elsewhere;
  row.action = button.in(lang);
  row.action->confirm = say(question, lang);
  row.action->owner = true;
  return row;
}

std::string idOf(const Device& device) { return "devices." + device.key; }

/// The device, and what it let in.
void addDevice(std::vector<HostOption>& rows, const Device& device, const Host& host, Lang lang) {
  const std::vector<PlimWords::Phrase> names = letInBy(device, host).names();
  rows.push_back(buttonRow(idOf(device), device.name, say(phrase("%@에 허용함", Base::localDay(device.pairedAt)), lang),
                           {"forget", "잊기", "이 기기는 더는 연결하지 못해요"},
                           names.empty() ? phrase("%@을(를) 잊을까요?", device.name)
                                         : phrase("%@을(를) 잊을까요? 이 기기가 들인 것은 남아요", device.name),
                           lang));
  if (names.empty()) return;
  const std::string all = listed(names, lang);
  rows.push_back(buttonRow(idOf(device) + ".letIn", phrase("%@이(가) 들인 것", device.name), all,
                           {takeBack, "잊고 모두 거두기", all},
                           phrase("%@을(를) 잊고, 이 기기가 들인 것도 모두 거둘까요?", device.name), lang));
}

/// What is left of a device that was forgotten.
void addForgotten(std::vector<HostOption>& rows, const Device& device, const Host& host, Lang lang) {
  const std::vector<PlimWords::Phrase> names = letInBy(device, host).names();
  if (names.empty()) return;
  const std::string all = listed(names, lang);
  rows.push_back(buttonRow(idOf(device) + ".letIn", phrase("잊은 기기 %@이(가) 들인 것", device.name), all,
                           {takeBack, "모두 거두기", all}, phrase("%@이(가) 들인 것을 모두 거둘까요?", device.name),
                           lang));
}

std::function<void()> forget(Host& host, const ChangeOption& change, const std::string& who) {
  std::vector<Device> all = host.devices.devices();
  std::ranges::copy(PairingStore::forgotten(), std::back_inserter(all));
  const auto device = std::ranges::find_if(all, [&](const Device& each) { return change.id.starts_with(idOf(each)); });
  if (device == all.end()) return {};
  const bool takesBack = change.value == takeBack || letInBy(*device, host).names().empty();
  return [device = *device, takesBack, snapshot = host.vaultShown.snapshot, &vault = host.vault, who] {
    PairingStore::forget(device.key);
    logLine("device " + device.name + " forgotten by " + who);
    if (!takesBack) return;
    // From now on it lets nobody in; all that it did until then is there.
    const std::vector<PlimWords::Phrase> stayed =
        letInBy(device, *snapshot).takeBack(vault.shared.get(), vault.store.get());
    if (stayed.empty()) return PairingStore::dropForgotten(device.key);
    throw OptionRefused([=](Lang lang) {
      return say(phrase("%@을(를) 잊었지만, 거두지 못한 것이 있어요: %@", device.name, listed(stayed, lang)), lang);
    });
  };
}

/// How many there are, or why that cannot be told.
PlimWords::Phrase countOf(const Host& host) {
  try {
    PairingStore::devices();
    return phrase("%@대", host.devices.devices().size());
  } catch (const std::exception& error) {
    return phrase("연결 목록을 읽지 못했어요: %@", PlimWords::whyOf(error));
  }
}

std::vector<HostOption> deviceRows(const Host& host, Lang lang) {
  HostOption row = RowPlace{"devices", OptionPages::devices, "연결을 허용한 기기"}.row(lang, say(countOf(host), lang));
  row.change = HostOption::Change::elsewhere;
  row.how = say(phrase("plim 패널의 ‘폰 연결하기…’로 더해요"), lang);
  std::vector<HostOption> rows = {std::move(row)};
  for (const Device& each : host.devices.devices()) addDevice(rows, each, host, lang);
  for (const Device& each : PairingStore::forgotten()) addForgotten(rows, each, host, lang);
  return rows;
}

std::vector<HostOption> welcomeRows(const Host& host, Lang lang) {
  const std::string& page = host.policy.welcomePage;
  if (!Base::isSetUp(page)) return {};  // it leads there
  HostOption row = RowPlace{"welcome", OptionPages::devices, "트랙패드 체험"}.row(lang, page);
  row.change = HostOption::Change::elsewhere;
  if (host.ownScreen && host.ownScreen->welcome) {
    row.action = RowChoice{HostOption::pad, "시작",
                           "폰이 트랙패드가 되고 Mac에 '폰으로 여기를 눌러 보세요'가 떠요. 누르면 브라우저에서 체험이 "
                           "이어져요"}
                     .in(lang);
  }
  return {std::move(row)};
}

void welcome(Host& host, const ChangeOption& change, const std::string&) {
  if (change.value == HostOption::pad && host.ownScreen && host.ownScreen->welcome) host.ownScreen->welcome();
}

std::vector<HostOption> pillRows(const Host& host, Lang lang) {
  static const std::vector<RowChoice> choices = onOff(
      "에이전트가 쓰거나 사람을 기다리는 동안 화면 위 가운데에 보여요. 폰 화면과 에이전트 스크린샷에는 찍히지 않아요",
      "메뉴 막대와 폰에서만 보여요");
  const RowPlace place{pill, OptionPages::agent, "Mac 화면에 에이전트 표시", "사람이 Mac을 쓰면"};
  return {place.row(lang, host.desktop.session->flag(pill).value_or(true) ? "on" : "off", choices)};
}

void showPill(Host& host, const ChangeOption& change, const std::string&) {
  host.desktop.session->setFlag(pill, change.value == "on");
}

}  // namespace

HostOptionEntries deviceOptions() {
  return {{.id = "devices", .rows = deviceRows, .pick = forget, .many = true},
          {.id = "welcome", .rows = welcomeRows, .pick = welcome}};
}

HostOptionEntries pillOptions() { return {{.id = pill, .rows = pillRows, .pick = showPill}}; }

}  // namespace plim_host
