#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {
namespace {

using PlimCore::BlockKind;
using PlimCore::BrowserSettings;
using PlimProtocol::OptionPages::browser;

HostOptionEntry switchEntry(const char* id, bool BrowserSettings::*field, const char* title, const char* whenOn,
                            const char* whenOff) {
  return settingEntry({id, browser, title}, {.choices = onOff(whenOn, whenOff),
                                             .load = [=] { return BrowserFile::load().*field ? "on" : "off"; },
                                             .save =
                                                 [=](const std::string& picked) {
                                                   BrowserFile::file().change([&](BrowserSettings& settings) {
                                                     settings.*field = picked == "on";
                                                   });
                                                 }});
}

/// What happens when something holds up a page.
HostOptionEntry ruleEntry(BlockKind kind, const char* title, std::vector<RowChoice> choices) {
  return settingEntry({"browser." + std::string(Base::textOf(kind)), browser, title, "막혔을 때"},
                      {.choices = std::move(choices),
                       .load = [=] { return std::string(BrowserFile::load().rule(kind)); },
                       .save =
                           [=](const std::string& picked) {
                             BrowserFile::file().change([&](BrowserSettings& settings) { settings.set(kind, picked); });
                           }});
}

}  // namespace

HostOptionEntries browserOptions() {
  const std::string downloads = PlimCore::Policy::standard().browserDownloads;
  return {switchEntry("browser.remote", &BrowserSettings::remote, "원격 에이전트도 쓰기",
                      "원격 에이전트도 plim 브라우저를 써요. 거기 로그인된 사이트까지 닿아요",
                      "원격 에이전트가 쓰려 하면 꺼져 있다고 알려요"),
          switchEntry("browser.ads", &BrowserSettings::ads, "광고 걸러내기",
                      "EasyList 규칙으로 광고를 숨긴 뒤 에이전트가 읽어요. 토큰이 줄고, 가려진 버튼이 있으면 끄면 돼요",
                      "페이지를 있는 그대로 읽어요"),
          ruleEntry(BlockKind::captcha, "캡차를 만나면",
                    {{"ask", "물어보기", "폰으로 알리고, 화면에 띄워 직접 풀 수 있어요. 에이전트는 풀지 않아요"},
                     {"refuse", "거절", "에이전트에게 막혔다고 알리고 그 페이지는 넘어가요"}}),
          ruleEntry(BlockKind::signIn, "로그인이 필요하면",
                    {{"ask", "물어보기", "폰으로 알리고, 화면에 띄워 직접 로그인해요. 로그인은 plim 브라우저에 남아요"},
                     {"refuse", "거절", "에이전트에게 로그인이 필요하다고 알리고 넘어가요"}}),
          ruleEntry(BlockKind::dialog, "페이지가 물으면 (알림·확인 창)",
                    {{"ask", "물어보기", "폰에 내용을 보여 주고 확인·취소를 골라요"},
                     {"accept", "확인", "묻지 않고 확인을 눌러요. 지우기 확인도 눌러요"},
                     {"dismiss", "취소", "묻지 않고 취소를 눌러요"}}),
          ruleEntry(BlockKind::download, "파일을 내려받으려 하면",
                    {{"ask", "물어보기", "폰으로 파일 이름을 보여 주고 저장할지 골라요"},
                     {"save", "저장", PlimWords::phrase("묻지 않고 ~/%@에 저장해요", downloads)},
                     {"refuse", "거절", "내려받지 않고 에이전트에게 알려요"}}),
          ruleEntry(BlockKind::upload, "올릴 파일을 고르라면",
                    {{"ask", "물어보기", "에이전트가 고른 파일을 폰으로 보여 주고, 허용하면 plim가 그 칸에 넣어요"},
                     {"refuse", "거절", "파일을 올리지 않고 에이전트에게 알려요"}}),
          ruleEntry(BlockKind::popup, "새 창이 열리면",
                    {{"follow", "따라가기",
                      "새 창을 에이전트의 새 탭으로 열고, 연 탭은 그대로 둬요. 로그인 창이 결과를 돌려줄 수 있어요"},
                     {"ask", "물어보기", "폰으로 주소를 보여 주고 따라갈지 골라요"}})};
}

}  // namespace plim_host
