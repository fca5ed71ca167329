#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/Time/LocalDate.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Apps/Catalogue.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Records/AgentWords.h"
#include "PlimHost/Keys/GrantFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimMCP/SignIn/SignIn.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {
namespace {

using PlimMCP::Grants;
using PlimProtocol::HostOption;
using PlimProtocol::OptionPages::agent;
using PlimWords::Lang;
using PlimWords::phrase;

constexpr const char* signInSection = "AI 연결";
constexpr std::string_view signIns = "signIns";

GrantFile grantFile() { return {PlimCore::PlimFolder::path(), logLine}; }

HostOption nobody(Lang lang) {
  HostOption row =
      RowPlace{std::string(signIns), agent, "로그인한 에이전트", signInSection}.row(lang, say(phrase("없어요"), lang));
  row.change = HostOption::Change::elsewhere;
  row.how = say(phrase("커넥터(Claude, ChatGPT)는 폰에서 허용하면 로그인돼요"), lang);
  return row;
}

PlimWords::Phrase stateOf(const Grants::Grant& grant, const std::optional<double>& used) {
  const std::string made = Base::localDay({grant.made});
  if (!used) return phrase("%@에 로그인", made);
  return phrase("%@ · %@에 로그인, %@에 마지막으로 씀", grant.asker, made, Base::localText({*used}));
}

std::vector<HostOption> signInRows(const Host& host, Lang lang) {
  const RowChoice revoke = {"revoke", "끊기",
                            "이 로그인의 토큰을 바로 거절해요. 다시 쓰려면 폰에서 새로 허용해야 해요"};
  std::vector<HostOption> rows;
  for (const Grants::Grant& grant : grantFile().load()) {
    const std::string name = grant.client ? PlimCore::AgentWords::name(*grant.client, lang) : grant.asker;
    RowPlace place{fmt::format("{}.{}", signIns, grant.id), agent, name, signInSection};
    rows.push_back(
        place.row(lang, say(stateOf(grant, host.signIn ? host.signIn->grants().lastUse(grant) : grant.used), lang)));
    rows.back().action = revoke.in(lang);
    rows.back().action->confirm = say(phrase("%@ 로그인을 끊을까요? 지금 이걸로 일하는 에이전트가 멈춰요", name), lang);
  }
  if (rows.empty()) rows.push_back(nobody(lang));
  return rows;
}

HostOptionEntry signInsEntry() {
  auto revoke = [](Host&, const PlimProtocol::ChangeOption& change, const std::string& who) {
    const std::string id = change.part();
    grantFile().file.change({}, [&](std::vector<Grants::Grant>& grants) {
      std::erase_if(grants, [&](const Grants::Grant& grant) { return grant.id == id; });
    });
    logLine("sign-in " + id + " cut off by " + who);
  };
  return {.id = std::string(signIns), .rows = signInRows, .pick = revoke, .many = true, .isRestless = true};
}

/// The ids of the applications that the person named by them or as people know them, with commas between.
std::string idsOf(const Host& host, const std::string& named) {
  Desktop::Apps& apps = *host.desktop.apps;
  const std::string listed = LaunchFile::nextText(PlimCore::LaunchSetting::agentApps);
  const std::vector<std::string_view> before = Base::split(listed, ',');
  std::vector<std::string> ids;
  const std::string cleaned = PlimCore::cleaned(named);
  for (const std::string_view each : Base::split(cleaned, ',')) {
    const bool isKnown = each.empty() || each == PlimCore::PlimBrowser::bundleID ||
                         std::ranges::find(before, each) != before.end() || apps.withId(each);
    const std::optional<std::string> id = isKnown ? std::string(each) : apps.called(each);
    if (!id) {
      const std::string there = Base::joined(Desktop::nearest(*Desktop::Catalogue().all(), each), ", ");
      throw OptionRefused(phrase("'%@' 앱이 없어요. 있는 앱: %@", std::string(each), there));
    }
    if (std::ranges::find(ids, *id) == ids.end()) ids.push_back(*id);
  }
  return Base::joined(ids, ",");
}

HostOptionEntry appsEntry() {
  auto shown = [](const std::string& apps, Lang lang) {
    return apps.empty() ? say(phrase("모든 앱"), lang) : Base::replaced(apps, ",", ", ");
  };
  const auto hint = [](const Host&) -> RowText {
    return phrase("앱 이름이나 id를 쉼표로, 비우면 모든 앱. 다른 앱은 보기만 해요. 에이전트 브라우저는 %@",
                  std::string(PlimCore::PlimBrowser::bundleID));
  };
  HostOptionEntry entry = launchEntry(
      {"flag.agentApps", agent, "에이전트가 쓰는 앱", signInSection},
      {.setting = PlimCore::LaunchSetting::agentApps, .input = HostOption::Input::text, .hint = hint, .shown = shown});
  entry.pick = [save = entry.pick](Host& host, const PlimProtocol::ChangeOption& change, const std::string& who,
                                   const OptionAsker& asker) {
    return save(host, {change.id, idsOf(host, change.value)}, who, asker);
  };
  return entry;
}

}  // namespace

HostOptionEntries signInOptions() { return {signInsEntry(), agentKeysEntry(), appsEntry()}; }

}  // namespace plim_host
