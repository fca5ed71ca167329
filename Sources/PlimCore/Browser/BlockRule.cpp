#include "PlimCore/Browser/BlockRule.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Browser/LeavingPage.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {
namespace {

using PlimWords::Phrase;
using PlimWords::phrase;
using Kind = AskChoice::Kind;

constexpr auto is(Kind kind) {
  return [kind](const AskChoice& choice) { return choice.kind == kind; };
}

bool refuses(const AskChoice& choice) {
  return choice.kind == Kind::decline || choice.kind == Kind::back || choice.answer == PageAnswer::dismiss ||
         choice.answer == PageAnswer::deny;
}

Way asking(std::vector<AskChoice> choices) { return {Way::AskPerson{std::move(choices)}}; }

Way refusing(BlockKind kind) {
  return {Way::Refuse{fmt::format("the person set {} to refuse in the plim browser's settings", Base::textOf(kind))}};
}

/// The person takes the page over.
Way handingOver(bool ownChrome) {
  std::vector<AskChoice> choices = {{Kind::live, {}}, {Kind::show, {}}};
  if (ownChrome) choices.push_back({Kind::ownChrome, {}});
  choices.push_back({Kind::decline, {}});
  return asking(std::move(choices));
}

/// The detail on a line of its own, as far as a card has room for it.
std::string detailOf(const Block& block) {
  if (block.detail.empty()) return {};
  return "\n" + Base::shortened(block.detail, static_cast<size_t>(CorePolicy::standard().agentWhyChars));
}

/// As much of a file's name as a disk takes, with its ending and room for a number.
std::string storable(std::string name) {
  constexpr size_t most = 240, longestEnding = 20;  // bytes
  if (name.size() <= most) return name;
  const size_t dot = name.rfind('.');
  const bool hasEnding = dot != name.npos && name.size() - dot <= longestEnding;
  const std::string ending = hasEnding ? name.substr(dot) : "";
  size_t end = most - ending.size();
  while (end > 0 && (name[end] & 0xC0) == 0x80) end--;  // never within a character
  return name.substr(0, end) + ending;
}

}  // namespace

Phrase title(const AskChoice& choice) {
  switch (choice.kind) {
    case Kind::live:
      return phrase("탭 그대로 직접 하기");
    case Kind::show:
      return phrase("Mac에 새 Chrome으로 띄우기");
    case Kind::ownChrome:
      return phrase("내 Chrome에서 이어 하기");
    case Kind::decline:
      return phrase("거절");
    case Kind::done:
      return phrase("다 했어요");
    case Kind::enter:
      return phrase("입력하기");
    case Kind::back:
      return phrase("앞 페이지로 돌아가기");
    case Kind::answer:
      break;
  }
  switch (choice.answer.value_or(PageAnswer::accept)) {
    case PageAnswer::accept:
      return phrase("확인");
    case PageAnswer::dismiss:
      return phrase("취소");
    case PageAnswer::deny:
      return phrase("거부");
    case PageAnswer::save:
      return phrase("저장");
    case PageAnswer::follow:
      return phrase("따라가기");
  }
  return {};
}

Way BlockRule::way(const Block& block, const BrowserSettings& settings, bool ownChrome) {
  const AskChoice decline{Kind::decline, {}};
  auto answering = AskChoice::answering;
  switch (block.kind) {
    case BlockKind::captcha:
      return settings.captcha == AskOrRefuse::refuse ? refusing(block.kind) : handingOver(ownChrome);
    case BlockKind::signIn:
      return settings.signIn == AskOrRefuse::refuse ? refusing(block.kind) : handingOver(ownChrome);
    case BlockKind::dialog:
      if (settings.dialog == DialogRule::accept) return {PageAnswer::accept};
      if (settings.dialog == DialogRule::dismiss) return {PageAnswer::dismiss};
      return asking({answering(PageAnswer::accept), answering(PageAnswer::dismiss)});
    case BlockKind::download:
      if (settings.download == DownloadRule::save) return {PageAnswer::save};
      if (settings.download == DownloadRule::refuse) return refusing(block.kind);
      return asking({answering(PageAnswer::save), decline});
    case BlockKind::upload:
      return settings.upload == AskOrRefuse::refuse ? refusing(block.kind) : Way{Way::FileFromAgent{}};
    case BlockKind::permission:
      if (settings.permission == PermissionRule::deny) return {PageAnswer::deny};
      return asking({{Kind::show, {}}, answering(PageAnswer::deny)});
    case BlockKind::popup:
      if (settings.popup == PopupRule::follow) return {PageAnswer::follow};
      return asking({answering(PageAnswer::follow), decline});
    case BlockKind::action:
      break;
  }
  return handingOver(ownChrome);
}

std::vector<AskChoice> BlockRule::afterLoop(std::vector<AskChoice> choices) {
  std::erase_if(choices, is(Kind::live));
  if (std::ranges::none_of(choices, is(Kind::show))) choices.insert(choices.begin(), {Kind::show, {}});
  return choices;
}

std::vector<AskChoice> BlockRule::mouseFirst(std::vector<AskChoice> choices) {
  std::erase_if(choices, is(Kind::show));
  choices.insert(choices.begin(), {Kind::show, {}});
  return choices;
}

std::vector<AskChoice> BlockCard::order(std::vector<AskChoice> choices) {
  std::ranges::stable_partition(choices, refuses);
  return choices;
}

std::optional<int64_t> BlockCard::primary(const std::vector<AskChoice>& choices) {
  const auto found = std::ranges::find_if_not(choices, refuses);
  return found == choices.end() ? std::nullopt : std::optional(found - choices.begin());
}

Phrase BlockRule::question(const Block& block) {
  const std::string site = block.site(), detail = detailOf(block);
  switch (block.kind) {
    case BlockKind::captcha:
      return phrase("plim 브라우저가 %@에서 사람 확인(캡차)에 막혔어요. 에이전트는 풀지 않아요.", site);
    case BlockKind::signIn:
      return phrase("plim 브라우저가 %@에서 로그인이 필요해요.%@", site, detail);
    case BlockKind::dialog:
      if (block.detail == LeavingPage::question) {
        return phrase("%@ 페이지가 묻고 있어요.%@", site, phrase("\n이 페이지를 떠날까요?"));
      }
      return phrase("%@ 페이지가 묻고 있어요.%@", site, detail);
    case BlockKind::download:
      return phrase("%@에서 파일을 내려받으려고 해요.%@", site, detail);
    case BlockKind::upload:
      return phrase("%@에서 올릴 파일을 고르라고 해요.", site);
    case BlockKind::permission:
      return phrase("%@가 권한을 달라고 해요.%@", site, detail);
    case BlockKind::popup:
      return phrase("%@ 페이지가 새 창을 열었어요.%@", site, detail);
    case BlockKind::action:
      break;
  }
  return phrase("에이전트가 %@에서 직접 해 주실 일을 넘겼어요.%@", site, detail);
}

Phrase BlockRule::looped(const Block& block) {
  return phrase(
      "%@의 사람 확인이 에이전트 탭에서 누른 것을 받지 않아요. 눌러도 다시 돌아와요. Mac에 Chrome으로 띄우면 거기서 "
      "통과한 것을 에이전트 탭이 그대로 이어받아요.",
      block.site());
}

Phrase BlockRule::shown(const Block& block) {
  return phrase("plim 브라우저를 화면에 띄웠어요(%@). 다 하면 %@를 눌러 주세요. 창을 닫지는 마세요.", block.site(),
                phrase("다 했어요"));
}

Phrase BlockRule::onCard() {
  return phrase("위 그림에서 직접 해 주세요. 누르는 대로 에이전트 탭에 눌려요. 다 하면 %@를 눌러 주세요.",
                phrase("다 했어요"));
}

Phrase BlockRule::onScreen() {
  return phrase(
      "Mac 화면에 띄운 Chrome 창이 폰 화면에 나와요. 그 화면에서 직접 누르면 Mac 마우스로 눌려요. 다 하면 %@를 눌러 "
      "주세요.",
      phrase("다 했어요"));
}

Phrase BlockRule::suggested() { return phrase("칸을 비워 두면 페이지가 제안한 위의 글이 들어가요."); }

bool BlockRule::isSame(const HandedOver& one, const HandedOver& other) {
  if (one.block.kind != other.block.kind || one.block.site() != other.block.site()) return false;
  return one.block.kind != BlockKind::action ||
         (one.block.detail == other.block.detail && one.tab == other.tab && one.agent == other.agent);
}

std::string BlockRule::again(const Block& block) {
  return fmt::format(
      "the person did the {} on {} moments ago; the page may still be catching up, so read it again before asking for "
      "them. If it truly still blocks, hand_over again and they will be asked.",
      Base::textOf(block.kind), block.site());
}

std::string BlockRule::savedName(std::string_view suggested, const std::function<bool(const std::string&)>& taken) {
  std::string name(suggested);
  std::ranges::replace_if(
      name, [](char each) { return each == '/' || each == ':' || each == '\0'; }, '_');
  if (name.starts_with('.')) name.insert(0, "_");
  if (name.empty()) name = "download";
  name = storable(std::move(name));
  if (!taken(name)) return name;
  size_t dot = name.rfind('.');
  std::string stem = name.substr(0, dot), extension = dot == std::string::npos ? "" : name.substr(dot);
  for (int number = 2;; number++) {
    std::string next = fmt::format("{} ({}){}", stem, number, extension);
    if (!taken(next)) return next;
  }
}

std::span<const std::string_view> BlockRule::captchaAnswers() {
  static constexpr std::string_view names[] = {"cf-turnstile-response", "g-recaptcha-response", "h-captcha-response"};
  return names;
}

std::vector<std::string> BlockRule::captchaBoxes() {
  const CorePolicy& policy = CorePolicy::standard();
  return {"[data-plim-captcha-field]",
          "[data-plim-captcha-picture]",
          fmt::format("iframe[src*='{}']", policy.captchaChallengeHost),
          "iframe[src*='/recaptcha/'][src*='anchor']",
          "iframe[src*='/recaptcha/'][src*='bframe']",
          fmt::format("iframe[src*='{}'][src*='checkbox']", policy.captchaWidgetDomain),
          fmt::format("iframe[src*='{}'][src*='challenge']", policy.captchaWidgetDomain),
          ".cf-turnstile",
          ".g-recaptcha",
          ".h-captcha"};
}

bool BlockRule::isCaptcha(std::string_view title, const std::vector<std::string>& frames,
                          const std::vector<std::string>& answers) {
  constexpr std::string_view waiting[] = {"just a moment", "attention required", "verify you are human",
                                          "are you a robot", "잠시만 기다리십시오"};
  if (std::ranges::any_of(answers, [](const std::string& answer) { return !answer.empty(); })) return false;
  auto holds = [](std::string_view text, std::string_view part) { return text.find(part) != std::string_view::npos; };
  const std::string lower = Base::lower(title);
  if (std::ranges::any_of(waiting, [&](std::string_view marker) { return holds(lower, marker); })) return true;
  const CorePolicy& policy = CorePolicy::standard();
  return std::ranges::any_of(frames, [&](const std::string& frame) {
    return (holds(frame, "/recaptcha/") && holds(frame, "/anchor") && !holds(frame, "size=invisible")) ||
           (holds(frame, policy.captchaWidgetDomain) && holds(frame, "frame=checkbox")) ||
           holds(frame, policy.captchaChallengeHost + "/cdn-cgi/challenge-platform");
  });
}

}  // namespace PlimCore
