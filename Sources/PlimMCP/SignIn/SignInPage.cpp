#include "PlimMCP/SignIn/SignInPage.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimCore/Shared/Look.h"

namespace PlimMCP::SignInPage {
namespace {

namespace Look = PlimCore::Look;
using Look::Color::hex;
using PlimWords::Lang;
using PlimWords::phrase;

/// What one page has of its own.
struct Parts {
  std::string head;
  std::string style;
  std::string main;
};

/// A screen with the product's initial on it.
const std::string& mark() {
  static const std::string mark = fmt::format(
      R"(<svg xmlns="http://www.w3.org/2000/svg" width="56" height="56" viewBox="0 0 64 64" aria-hidden="true">)"
      R"(<rect width="64" height="64" rx="14" fill="{}"/>)"
      R"(<rect x="9.5" y="13.5" width="45" height="29.5" rx="4" fill="{}" stroke="{}"/>)"
      R"(<path d="M27 21h7a4.75 4.75 0 0 1 0 9.5h-3.5V35H27ZM30.5 24v3.5h3.25a1.75 1.75 0 0 0 0-3.5Z" fill="{}"/>)"
      R"(<circle cx="32" cy="50.2" r="2.2" fill="{}"/></svg>)",
      hex(Look::Color::background), hex(Look::Color::surface), hex(Look::Color::line), hex(Look::Color::mint),
      hex(Look::Color::mint));
  return mark;
}

const std::string& tokens() {
  static const std::string tokens = [] {
    using namespace Look;
    std::vector<std::string> all;
    for (auto [name, color] : std::to_array<std::pair<std::string_view, uint32_t>>({{"bg", Color::background},
                                                                                    {"surface", Color::surface},
                                                                                    {"raised", Color::raised},
                                                                                    {"text", Color::text},
                                                                                    {"secondary", Color::secondary},
                                                                                    {"tertiary", Color::tertiary},
                                                                                    {"mint", Color::mint},
                                                                                    {"on-mint", Color::onMint},
                                                                                    {"amber", Color::amber}})) {
      all.push_back(fmt::format("--{}:{}", name, hex(color)));
    }
    for (auto [name, size] : std::to_array<std::pair<std::string_view, double>>({{"fs-title", Size::title},
                                                                                 {"fs-body", Size::body},
                                                                                 {"fs-secondary", Size::secondary},
                                                                                 {"fs-caption", Size::caption},
                                                                                 {"fs-compare", Size::compare},
                                                                                 {"r-small", Radius::small},
                                                                                 {"r-card", Radius::card}})) {
      all.push_back(fmt::format("--{}:{}px", name, size));
    }
    return Base::joined(all, ";");
  }();
  return tokens;
}

constexpr std::string_view frameStyle =
    R"(*{box-sizing:border-box}
html,body{margin:0;background:var(--bg);color:var(--text)}
body{font:var(--fs-body)/1.55 "IBM Plex Sans KR",-apple-system,BlinkMacSystemFont,"Apple SD Gothic Neo","Noto Sans KR",sans-serif;
  -webkit-font-smoothing:antialiased}
main{max-width:24rem;margin:0 auto;padding:12vh 16px 48px}
.brand{display:flex;align-items:center;gap:12px;margin-bottom:28px;font-size:var(--fs-secondary);color:var(--secondary)}
.brand svg{border-radius:14px}
h1{font-size:var(--fs-title);line-height:1.25;font-weight:700;margin:0 0 10px;letter-spacing:-.01em}
p{margin:0}
::selection{background:var(--mint);color:var(--on-mint)}
.foot{font-size:var(--fs-caption);color:var(--secondary);margin-top:28px}
)";

constexpr std::string_view fontsPath =
    "/css2?family=IBM+Plex+Sans+KR:wght@400;700&family=IBM+Plex+Mono:wght@500&display=swap";

std::string page(const Parts& parts, Lang lang, const std::string& fonts) {
  std::string icon;
  for (char byte : mark()) {
    const bool plain = (byte >= '0' && byte <= '9') || (byte >= 'A' && byte <= 'Z') || (byte >= 'a' && byte <= 'z');
    icon += plain ? std::string(1, byte) : fmt::format("%{:02X}", static_cast<unsigned char>(byte));
  }
  std::string html = "<!doctype html><html lang=\"" + std::string(Base::textOf(lang)) +
                     R"("><head><meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1"><meta name="color-scheme" content="dark">
<title>)" + say(phrase("plim 연결 승인"), lang) +
                     R"(</title><link rel="icon" href="data:image/svg+xml,)";
  html += icon + "\">" + parts.head + "\n<link rel=\"stylesheet\" href=\"" + fonts;
  html.append(fontsPath).append("\">\n<style>\n:root{").append(tokens());
  html += ";--mono:\"IBM Plex Mono\",ui-monospace,SFMono-Regular,Menlo,monospace}\n";
  html.append(frameStyle).append(parts.style).append("\n</style></head>\n<body><main><div class=\"brand\">");
  html += mark() + "<span>plim</span></div>\n" + parts.main + "\n</main></body></html>";
  return html;
}

constexpr std::string_view waitingStyle =
    R"(.plate{{background:var(--surface);border-radius:var(--r-card);padding:28px 16px 20px;margin:28px 0 20px;text-align:center}}
.num{{font:500 var(--fs-compare)/1 var(--mono);letter-spacing:.18em;margin-right:-.18em}}
.cap{{font-size:var(--fs-caption);color:var(--tertiary);margin-top:14px}}
.track{{height:4px;border-radius:2px;background:var(--raised);overflow:hidden}}
.fill{{height:100%;background:var(--mint);width:{:.3f}%;
  animation:down {}s linear forwards}}
@keyframes down{{to{{width:0}}}}
.row{{display:flex;justify-content:space-between;align-items:center;margin-top:10px;font-size:var(--fs-caption);color:var(--secondary)}}
.left{{font-family:var(--mono);font-variant-numeric:tabular-nums}}
.dot{{display:inline-block;width:8px;height:8px;border-radius:4px;background:var(--mint);margin-right:8px}}
@media (prefers-reduced-motion:reduce){{.fill{{animation:none}}}})";

constexpr std::string_view waitingMain =
    R"(<h1>{}</h1>
<p>{}</p>
<div class="plate"><div class="num">{}</div><div class="cap">{}</div></div>
<div class="track" aria-hidden="true"><div class="fill"></div></div>
<div class="row"><span><span class="dot"></span>{}</span><span class="left">{}</span></div>
<p class="foot">{}</p>)";

}  // namespace

Lang languageOf(std::string_view accepted) {
  for (std::string_view each : Base::split(accepted, ',')) {
    const std::string tag = Base::lower(Base::trimmed(each));
    if (tag.starts_with("ko")) return Lang::ko;
    if (tag.starts_with("en")) return Lang::en;
  }
  return Lang::en;
}

std::string waiting(const Waiting& now, Lang lang, const std::string& fonts) {
  auto said = [&](const PlimWords::Phrase& phrase) { return say(phrase, lang); };
  const auto seconds = static_cast<int64_t>(std::ceil(std::max(0.0, now.left)));
  const double share = now.life > 0 ? std::clamp(now.left / now.life, 0.0, 1.0) : 0;
  return page(
      {.head = "<meta http-equiv=\"refresh\" content=\"2;url=/authorize/wait?key=" + now.key + "\">",
       .style = fmt::format(waitingStyle, share * 100, seconds),
       .main = fmt::format(
           waitingMain, said(phrase("plim에서 승인해 주세요")),
           said(now.isTyped
                    ? phrase("%@에서 이 컴퓨터를 쓰려고 해요. 다른 연결이 많이 기다리고 있어요. 그 컴퓨터의 plim "
                             "패널이나 연결된 폰에 뜬 카드에 아래 번호를 넣어 주세요.",
                             now.asker)
                    : phrase("%@에서 이 Mac을 쓰려고 해요. 그 Mac의 plim 패널과 연결된 폰에 카드가 떠요. 카드의 "
                             "번호가 아래와 같은지 보고 승인해 주세요.",
                             now.asker)),
           now.number, said(now.isTyped ? phrase("카드에 넣을 번호") : phrase("카드의 번호")),
           said(phrase("기다리는 중")), said(phrase("%@:%@ 남음", seconds / 60, fmt::format("{:02}", seconds % 60))),
           said(phrase("승인하면 이 창이 저절로 연결하던 앱으로 돌아가요. 번호가 다르면 카드에서 거절해 주세요.")))},
      lang, fonts);
}

std::string ended(End end, Lang lang, const std::string& fonts) {
  auto said = [&](const PlimWords::Phrase& phrase) { return say(phrase, lang); };
  const PlimWords::Phrase why =
      end == End::timedOut ? phrase("제시간에 승인이 없어서 연결을 멈췄어요.")
                           : phrase("plim가 이 연결을 더는 몰라요. 이미 끝났거나, 그사이 plim가 다시 시작됐어요.");
  return page(
      {.style = ".tag{display:inline-flex;align-items:center;gap:8px;margin-top:24px;font-size:var(--fs-caption);"
                "color:var(--amber)}.tag i{width:8px;height:8px;border-radius:4px;background:var(--amber)}",
       .main =
           fmt::format("<h1>{}</h1>\n<p>{} {}</p>\n<div class=\"tag\"><i></i>{}</div>",
                       said(end == End::timedOut ? phrase("시간이 지났어요") : phrase("연결이 끝났어요")), said(why),
                       said(phrase("연결하던 앱(Claude, ChatGPT)의 커넥터 설정에서 plim를 다시 연결해 주세요.")),
                       said(phrase("연결 안 됨")))},
      lang, fonts);
}

}  // namespace PlimMCP::SignInPage
