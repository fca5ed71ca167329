#include "PlimProtocol/Messages/OptionPages.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimProtocol::OptionPages {
namespace {

using PlimWords::Phrase;
using PlimWords::phrase;
using Rows = HostOptionRows;
using Parts = std::vector<Phrase>;

const HostOption* row(const Rows& rows, std::string_view id) {
  auto found = std::ranges::find(rows, id, &HostOption::id);
  return found == rows.end() ? nullptr : &*found;
}

auto idBegins(std::string_view start) {
  return [start](const HostOption& row) { return row.id.starts_with(start); };
}

Parts valueOf(const HostOption* row) { return row ? Parts{phrase("%@", row->valueTitle())} : Parts{}; }

Parts screenParts(const Rows& rows) { return valueOf(row(rows, "quality")); }

Parts devicesParts(const Rows& rows) {
  const HostOption* devices = row(rows, "devices");
  return devices ? Parts{phrase("폰 %@", devices->valueTitle())} : Parts{};
}

Parts agentParts(const Rows& rows) {
  Parts parts;
  if (const HostOption* agents = row(rows, "agents")) {
    parts.push_back(agents->value == "off" ? phrase("멈춤") : phrase("허용"));
  }
  if (auto count = std::ranges::count_if(rows, idBegins("signIns."))) {
    parts.push_back(phrase("로그인 %@", phrase("%@개", count)));
  } else if (const HostOption* none = row(rows, "signIns")) {
    parts.push_back(phrase("로그인 %@", none->valueTitle()));
  }
  return parts;
}

Parts browserParts(const Rows& rows) {
  const HostOption* remote = row(rows, "browser.remote");
  return remote ? Parts{phrase("원격 에이전트 %@", remote->valueTitle())} : Parts{};
}

Parts vaultParts(const Rows& rows) {
  Parts parts = valueOf(row(rows, "vaultPlace"));
  auto keeps = std::ranges::find_if(rows, [](const HostOption& row) { return row.keeps.has_value(); });
  if (keeps != rows.end()) parts.push_back(phrase("%@", keeps->valueTitle()));
  return parts;
}

Parts filesParts(const Rows& rows) {
  const HostOption* inbox = row(rows, "files.inbox");
  return inbox ? Parts{phrase("받은 파일 %@", inbox->valueTitle())} : Parts{};
}

Parts connectionParts(const Rows& rows) {
  const HostOption* outside = row(rows, "flag.rendezvous");
  if (!outside) return {};
  return {outside->value == "off" ? phrase("같은 네트워크만") : phrase("밖에서도 열림")};
}

Parts macParts(const Rows& rows) {
  auto missing = std::ranges::count_if(
      rows, [](const HostOption& row) { return idBegins("permission.")(row) && row.waits.value_or(false); });
  return {missing > 0 ? phrase("권한 %@개 꺼짐", missing) : phrase("권한 모두 허용")};
}

Parts noParts(const Rows&) { return {}; }

struct Known {
  Page page;
  Parts (*parts)(const Rows&);
};

constexpr Known table[] = {
    {{"screen", screen, "display", "폰에 보이는 Mac 화면의 화질이에요."}, screenParts},
    {{"devices", devices, "iphone", "이 Mac에 연결할 수 있는 폰이에요."}, devicesParts},
    {{"agent", agent, "sparkles", "에이전트가 이 Mac에서 할 수 있는 것과 Claude·ChatGPT와 잇는 길이에요."}, agentParts},
    {{"history", history, "clock.arrow.circlepath",
      "남긴 코멘트와 그 답, 에이전트가 남긴 개선 요청, 승인 카드에 어떻게 답했는지, 에이전트가 이 Mac에서 읽고 한 "
      "일이에요."},
     noParts},
    {{"browser", browser, "safari", "에이전트 전용 브라우저가 막혔을 때 어떻게 할지 정해요."}, browserParts},
    {{"vault", vault, "lock", "에이전트가 이름으로만 쓰는 비밀값을 보관해요. 값은 에이전트에게 보이지 않아요."},
     vaultParts},
    {{"files", files, "folder", "폰과 에이전트가 이 Mac과 주고받는 파일 폴더예요."}, filesParts},
    {{"connection", connection, "network", "폰과 에이전트가 밖에서 이 Mac에 닿는 길이에요."}, connectionParts},
    {{"mac", mac, "desktopcomputer", "plim가 이 Mac에서 쓰는 권한과 켜지는 방식이에요."}, macParts},
    {{"advanced", advanced, "slider.horizontal.3", "포트와 경로 층처럼 개발하거나 잴 때만 바꾸는 것들이에요."},
     noParts},
};

const Page* find(std::string_view Page::*member, std::string_view text) {
  auto found = std::ranges::find(all(), text, member);
  return found == all().end() ? nullptr : &*found;
}

}  // namespace

const std::vector<Page>& all() {
  static const std::vector<Page> pages = [] {
    std::vector<Page> pages;
    for (const Known& each : table) pages.push_back(each.page);
    return pages;
  }();
  return pages;
}

const Page* ofKey(std::string_view key) { return find(&Page::key, key); }
const Page* ofTitle(std::string_view title) { return find(&Page::title, title); }

const Page* of(const OptionPage& page) {
  const Page* known = page.key ? ofKey(*page.key) : nullptr;
  return known ? known : ofTitle(page.title);
}

std::string symbol(std::string_view group) {
  const Page* page = ofTitle(group);
  return std::string(page ? page->symbol : "gearshape");
}

std::vector<OptionPage> pages(const Rows& rows, PlimWords::Lang lang) {
  std::vector<std::string> titles;
  for (const auto& part : rows.parts()) {
    for (const std::string& title : part->pages) {
      if (std::ranges::find(titles, title) == titles.end()) titles.push_back(title);
    }
  }
  std::vector<OptionPage> pages;
  for (const Page& page : all()) {
    if (std::erase(titles, page.title) == 0) continue;
    pages.push_back({page.titleIn(lang), std::string(page.symbol), summary(page, rows, lang), std::string(page.key)});
  }
  for (const std::string& title : titles) pages.push_back({title, symbol(title), "", {}});
  return pages;
}

std::string summary(const Page& page, const Rows& rows, PlimWords::Lang lang) {
  std::vector<std::string> said;
  for (const Phrase& part :
       std::ranges::find(table, page.key, [](const Known& each) { return each.page.key; })->parts(rows)) {
    said.push_back(say(part, lang));
  }
  return Base::joined(said, " · ");
}

bool takesSecret(std::string_view row) { return row == "vaultJoinWords" || row == "vaultCodeWords"; }

}  // namespace PlimProtocol::OptionPages
