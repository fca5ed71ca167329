#include "plim-host/Start/SetupPages.h"

#include <algorithm>
#include <span>

#include "Base/Text/Coding.h"
#include "Base/Text/URL.h"
#include "plim-host/Loop/HostDesktop.h"

namespace plim_host {
namespace {

using PlimWords::phrase;
using PlimWords::Phrase;

/// A command: elsewhere the Korean word names a choice, which is "On" in English.
std::string turnOn(PlimWords::Lang lang) { return lang == PlimWords::Lang::en ? "Turn on" : "켜기"; }

SetupPage::Step doorStep(const SetupState::Door& door, bool enabled, PlimWords::Lang lang) {
  auto said = [&](const Phrase& phrase) { return say(phrase, lang); };
  SetupPage::Step step{.title = said(phrase("Claude·ChatGPT에서 쓰기 (선택)")), .enabled = enabled};
  if (door.url && connectorLink(*door.url)) {
    step.done = true;
    step.detail =
        said(phrase("Claude에 더하기를 누르면 이름과 주소가 채워진 Claude 커넥터 창이 열려요. ChatGPT에는 주소를 "
                    "복사해 넣어요: %@",
                    *door.url));
    step.button = said(phrase("Claude에 더하기"));
    step.also = said(phrase("주소 복사"));
  } else if (door.url) {
    step.done = true;
    step.detail = said(phrase("Claude나 ChatGPT의 커넥터에 이 주소를 더하면 돼요: %@", *door.url));
    step.also = said(phrase("주소 복사"));
  } else if (door.on) {
    step.detail =
        said(door.problem ? phrase("%@에 문을 열지 못했어요: %@. 다시 해 볼게요.", door.service, *door.problem)
                          : phrase("%@에 이 Mac의 문을 여는 중이에요. 보통 1분 안에 끝나요.", door.service));
    step.button = said(phrase("다시 시작"));
  } else {
    step.detail =
        said(phrase("켜면 Claude나 ChatGPT가 밖에서도 이 Mac을 써요. 새 AI가 들어올 때마다 폰에서 허락해요."));
    step.button = turnOn(lang);
  }
  return step;
}

SetupPage::Step serviceStep(const SetupState& now, PlimWords::Lang lang) {
  using enum SetupState::ByHand;
  Phrase detail = phrase("Mac을 켜면 plim가 켜지고, 꺼지면 다시 켜져요.");
  std::string button = turnOn(lang);
  if (now.byHand == own) {
    detail = phrase(
        "이 plim는 터미널에서 돌고 있어요. 로그인할 때 켜려면 scripts/host-app.sh로 설치한 뒤, 앱 메뉴에서 plim를 열어 "
        "주세요.");
    button.clear();
  } else if (now.byHand == other) {
    detail = phrase(
        "plim가 터미널에서 돌고 있어요. 넘겨받으면 그 plim는 꺼지고, 여기 설치한 plim가 로그인할 때마다 켜져요.");
    button = say(phrase("넘겨받기"), lang);
  } else if (now.service) {
    detail = now.failing
                 ? phrase("plim가 꺼져서 다시 켜는 중이에요. 자꾸 꺼지면 까닭은 여기에 있어요: %@", *now.failing)
                 : phrase("켜져 있어요. 꺼져도 다시 켜져요.");
    button = say(phrase("끄고 plim 끝내기"), lang);
  }
  return {.title = say(phrase("로그인할 때 켜기"), lang),
          .detail = say(detail, lang),
          .done = now.byHand == none && now.service && !now.failing,
          .button = std::move(button)};
}

std::vector<SetupPage::Step> steps(const SetupState& now, PlimWords::Lang lang) {
  auto said = [&](const Phrase& phrase) { return say(phrase, lang); };
  const Phrase allowed = phrase("허용됨");
  std::vector<SetupPage::Step> steps = {
      {.title = said(phrase("화면 기록")),
       .detail = said(now.screen ? allowed : phrase("에이전트와 폰이 이 화면을 보지 못해요. %@", screenAdvice())),
       .done = now.screen},
      {.title = said(phrase("손쉬운 사용")),
       .detail = said(now.input ? allowed : phrase("에이전트와 폰이 프로그램을 읽지 못해요. %@", readingAdvice())),
       .done = now.input},
      serviceStep(now, lang),
      {.title = said(phrase("폰 연결")),
       .detail = said(now.devices > 0 ? phrase("%@대 연결됨", now.devices) : phrase("폰의 plim 앱으로 QR을 찍어요.")),
       .done = now.devices > 0,
       .button = said(now.devices > 0 ? phrase("다른 폰 추가") : phrase("QR 보기")),
       .enabled = now.service || now.byHand != SetupState::ByHand::none},
  };
  if (now.door) steps.push_back(doorStep(*now.door, now.service, lang));
  if (now.movedAside) {
    steps.insert(steps.begin(),
                 {.title = said(phrase("응용 프로그램 폴더로 옮기기")),
                  .detail = said(phrase("지금은 내려받은 자리에서 열려 있어서, Mac을 다시 켜면 plim를 찾지 "
                                        "못해요. 누르면 옮긴 뒤 거기서 다시 열어요.")),
                  .button = said(phrase("옮기기"))});
  }
  return steps;
}

}  // namespace

std::optional<std::string> connectorLink(const std::string& door) {
  const std::optional<Base::URL> url = Base::URL::parse(door);
  if (!url || url->scheme != "https" || url->host.value_or("").empty()) return std::nullopt;
  return "https://claude.ai/settings/connectors?modal=add-custom-connector&connectorName=plim&connectorUrl=" +
         Base::percentEncoded(door);
}

SetupStep firstStep(const SetupState& state) { return state.movedAside ? SetupStep::move : SetupStep::screen; }

SetupPage setupPage(const SetupState& state, PlimWords::Lang lang) {
  auto placeOf = [&](SetupStep step) { return static_cast<size_t>(step) - static_cast<size_t>(firstStep(state)); };
  SetupPage page{.window = say(phrase("plim 설정"), lang), .steps = steps(state, lang), .note = state.note};
  // This machine is ready without a phone too.
  const std::span required(page.steps.data(), placeOf(SetupStep::phone));
  const auto done = std::ranges::count(required, true, &SetupPage::Step::done);
  page.ready = done == std::ssize(required);
  // A host that is started again needs nobody for that.
  const auto* service = state.service ? &page.steps[placeOf(SetupStep::service)] : nullptr;
  const auto current =
      std::ranges::find_if(page.steps, [&](const SetupPage::Step& step) { return !step.done && &step != service; });
  if (current != page.steps.end()) {
    current->current = true;
    for (auto later = std::next(current); later != page.steps.end(); ++later) later->waits = true;
  }
  page.count = std::to_string(done) + "/" + std::to_string(required.size());
  page.title = say(page.ready ? phrase("이 Mac은 준비됐어요") : phrase("이 Mac을 폰과 에이전트가 쓰려면"), lang);
  page.said = say(page.ready ? phrase("이 창은 닫아도 돼요. 메뉴 막대의 plim에서 다시 열 수 있어요.")
                             : phrase("아래를 차례로 해 주세요."),
                  lang);
  return page;
}

}  // namespace plim_host
