#include "PlimHost/Approval/ApprovalsFile.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Options/AgentStop.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {
namespace {

using PlimCore::AgentTrust;
using PlimProtocol::OptionPages::agent;

HostOptionEntry agentsEntry() {
  const std::vector<RowChoice> choices = {
      {"on", "허용", "확인 규칙 안에서 에이전트가 이 Mac을 써요"},
      {"off", "멈춤", "모든 에이전트 동작을 거절하고, 멈춘 이유를 에이전트에게 알려요"}};
  auto rows = [=](const Host& host, PlimWords::Lang lang) {
    return std::vector{
        RowPlace{"agents", agent, "에이전트 허용"}.row(lang, host.agentsStopped ? "off" : "on", choices)};
  };
  auto pick = [](Host& host, const PlimProtocol::ChangeOption& change, const std::string& who) {
    stopAgents(host, stopsAgents(change), who);
  };
  return {.id = "agents", .rows = rows, .pick = pick};
}

/// Changes several files. When one of them cannot be changed, those before it become what they were.
void changeTogether(const std::vector<Base::Path>& files, const std::function<void()>& change) {
  std::vector<std::optional<std::string>> before;
  for (const Base::Path& each : files) before.push_back(Base::readFile(each));
  try {
    change();
  } catch (const std::exception& error) {
    for (size_t at = 0; at < files.size(); at++) {
      Base::runGuarded("settings put back", [&] {
        if (Base::readFile(files[at]) == before[at]) return;
        before[at] ? Base::writeFile(files[at], *before[at]) : Base::removeFile(files[at]);
      });
    }
    throw PlimWords::SpokenError(PlimWords::whyOf(error));  // some errors say that the change was made all the same
  }
}

/// One pick for the settings of shell, approvals and browser. Each file is changed from what it holds.
void trust(AgentTrust how) {
  PlimCore::ShellSettings shell;
  PlimCore::ApprovalSettings approvals;
  PlimCore::BrowserSettings browser;
  changeTogether({ShellFile::file().path(), ApprovalsFile::file().path(), BrowserFile::file().path()}, [&] {
    ShellFile::change([&](auto& settings) { apply(how, settings, approvals, browser); });
    ApprovalsFile::file().change([&](auto& settings) { apply(how, shell, settings, browser); });
    BrowserFile::file().change([&](auto& settings) { apply(how, shell, approvals, settings); });
  });
}

HostOptionEntry trustEntry() {
  return settingEntry(
      {"agents.trust", agent, "에이전트에게 맡기는 정도"},
      {.choices =
           {{"careful", "조심",
             "목록 밖 명령은 두 문 모두 폰 카드로 물어요. 자동 승인은 끄고, 원격 에이전트는 plim 브라우저를 못 써요"},
            {"trusting", "맡김",
             "모든 명령이 묻지 않고 돌고, 허용만 누르면 되는 카드는 자동으로 지나가요. 원격 에이전트도 plim "
             "브라우저를 써요"},
            {"custom", "직접 고른 값", "아래 줄을 하나씩 고른 상태예요. 이걸 눌러도 아무것도 바뀌지 않아요"}},
       .load =
           [] {
             return std::string(Base::textOf(trustOf(ShellFile::load(), ApprovalsFile::load(), BrowserFile::load())));
           },
       .save =
           [](const std::string& picked) {
             AgentTrust how = Base::fromText<AgentTrust>(picked).value();
             if (how != AgentTrust::custom) trust(how);
           }});
}

HostOptionEntry approvalsEntry() {
  return settingEntry(
      {"approvals.auto", agent, "승인 카드 자동 승인"},
      fieldSetting(ApprovalsFile::file, &PlimCore::ApprovalSettings::auto_,
                   {{"off", "끔", "카드마다 폰에서 물어요"},
                    {"ask_secrets", "켬, 비밀은 물어요",
                     "허용만 누르면 되는 카드는 허용한 것처럼 바로 지나가고 내역에 자동 승인으로 남아요. 캡차·Face "
                     "ID·코드처럼 직접 해야 하는 것과, 가린 값을 보여 주기·로그인에 사이트 더하기·금고에 Mac 더하기는 "
                     "물어요"},
                    {"hands_only", "켬, 직접 할 것만 물어요",
                     "캡차·Face ID·코드·넘겨받는 값·화면에서 할 일·원격 연결처럼 직접 해야 하는 것만 물어요. 가린 값 "
                     "보여 주기도 자동으로 허용해요"}}));
}

}  // namespace

HostOptionEntries agentOptions() { return {agentsEntry(), trustEntry(), approvalsEntry()}; }

}  // namespace plim_host
