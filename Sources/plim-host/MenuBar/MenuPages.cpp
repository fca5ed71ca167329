#include "plim-host/MenuBar/MenuPages.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "Base/Text/Text.h"
#include "Base/Time/LocalDate.h"
#include "PlimCore/Person/PersonCardID.h"
#include "PlimCore/Records/AgentWords.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reach/Reach.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Devices/StreamScreen.h"
#include "plim-host/Loop/AgentSeen.h"
#include "plim-host/Loop/BrowserShown.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DesktopShown.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/PlimCard.h"

namespace plim_host {
namespace {

using PlimProtocol::ClientStats;
using PlimProtocol::StreamQuality;
using PlimWords::Lang;
using PlimWords::phrase;
using PlimWords::phraseOf;
namespace AgentWords = PlimCore::AgentWords;

std::string joined(std::vector<std::string> parts, std::string_view between = " · ") {
  std::erase(parts, "");
  return Base::joined(parts, between);
}

std::string quoted(const std::optional<std::string>& text) { return text && !text->empty() ? "“" + *text + "”" : ""; }

std::string routeText(const ClientStats& stats, Lang lang) {
  const std::string route = stats.route.value_or("");
  const char* way = route == "near"      ? "같은 네트워크"
                    : route == "outside" ? "밖에서 바로"
                    : route == "relay"   ? "릴레이"
                                         : nullptr;
  return joined({way ? say(phraseOf(way), lang) : "", "QUIC"});
}

std::string numbersText(const ClientStats& stats, int64_t kbps, Lang lang) {
  const std::optional<double> latency = stats.latencyMs ? stats.latencyMs : stats.rttMs;
  const int64_t fps = stats.fps.value_or(0);
  return joined({latency && std::isfinite(*latency) ? fmt::format("{:.0f} ms", std::round(*latency)) : "– ms",
                 fps < 1 ? say(phrase("정지"), lang) : std::to_string(fps) + " fps",
                 fmt::format("{:g} Mbps", double(kbps) / 1000)});
}

std::string shownSource(const Host& host) {
  const auto window = std::ranges::find_if(host.desktopShown.windows, [&](const CatalogWindow& each) {
    return host.desktopShown.source && host.desktopShown.source->window == each.id;
  });
  if (window == host.desktopShown.windows.end()) return say(phrase("데스크톱 전체"), host.language);
  return joined({window->app.value_or(""), window->title.value_or("")}, " — ");
}

std::vector<MenuPage::Device> devices(const Host& host) {
  const int64_t kbps = numbersOf(host.desktopShown.quality, host.policy).kbps;
  const std::string showing = say(phrase("보여주는 것: %@", shownSource(host)), host.language);
  std::vector<MenuPage::Device> all;
  for (const auto& [link, client] : host.clients) {
    const ClientStats stats = client.stats.value_or(ClientStats());
    all.push_back(
        {link, client.name, routeText(stats, host.language), numbersText(stats, kbps, host.language), showing});
  }
  std::ranges::stable_sort(all, {}, &MenuPage::Device::name);
  return all;
}

/// A press that the person of this machine has to stand for: what opens the vault, and all that lets somebody in.
std::vector<int64_t> ownersButtons(const PlimCard& card, const PlimProtocol::PromptShown& shown) {
  std::vector<int64_t> buttons = card.opens();
  if (shown.owner) buttons.insert(buttons.end(), shown.owner->begin(), shown.owner->end());
  if (std::holds_alternative<PlimCore::PersonCardID::SignIn>(PlimCore::PersonCardID::of(card.id).value)) {
    buttons.push_back(shown.primary.value_or(0));
  }
  return buttons;
}

/// The card that unlocks the screen would lie behind the lock.
bool isAskedHere(const PlimCard& card) { return card.id != PlimCore::PersonCardID::unlockWire; }

std::vector<MenuPage::Question> questions(const Host& host) {
  using Takes = MenuPage::Question::Takes;
  std::vector<MenuPage::Question> all;
  for (const PlimCard& card : host.cards) {
    if (!isAskedHere(card)) continue;
    PlimProtocol::PromptShown it = card.make(host.language);
    MenuPage::Question question{
        .id = it.id, .text = it.text, .buttons = it.buttons, .primary = it.primary.value_or(-1)};
    if (card.here) question.text = Base::trimmed(say(card.here->text, host.language));
    question.command = it.command.value_or("");
    const std::string said = quoted(card.here ? card.here->said : it.said);
    if (!said.empty()) question.said = say(phrase("에이전트의 말: %@", said), host.language);
    question.hasWindow = it.tab && host.browser.windows;
    question.value = it.value ? *it.value : it.code.value_or("");
    question.note = card.here ? say(card.here->note, host.language) : it.note.value_or("");
    question.unread = say(phrase("끝까지 읽어야 허용할 수 있어요. End 키가 끝을 보여 줘요"), host.language);
    question.owner = ownersButtons(card, it);
    question.takes = it.field.value_or(false)                     ? Takes::secret
                     : it.oneTimeCode.value_or(false) || it.entry ? Takes::text
                                                                  : Takes::nothing;
    question.typed = card.typed;
    if (question.takes != Takes::nothing) question.hint = say(phrase("붙여넣거나 입력"), host.language);
    all.push_back(std::move(question));
  }
  return all;
}

std::vector<MenuPage::Waiting> waiting(const Host& host) {
  std::vector<MenuPage::Waiting> all;
  for (const PlimProtocol::HostOption& row : host.shownOptions.waiting()) {
    all.push_back({row.id, row.title + ": " + row.valueTitle(), row.action});
  }
  return all;
}

PlimWords::Phrase waitingAgent(const Host& host) {
  return phrase("%@가 기다리는 중", AgentWords::name(host.lastAgent->sight.acted.client, host.language));
}

MenuPage::Agent agent(const Host& host, double now) {
  const Lang lang = host.language;
  const bool atWork = agentAtWork(host, now) > 0;
  const bool asks = std::ranges::any_of(host.cards, isAskedHere);
  const PlimWords::Phrase status = host.agentsStopped                   ? phrase("에이전트를 멈췄어요")
                                   : !atWork && asks                    ? phrase("답을 기다리고 있어요")
                                   : !atWork                            ? phrase("에이전트 대기")
                                   : host.lastAgent->sight.waitingUntil ? waitingAgent(host)
                                   : host.lastAgent->sight.reading      ? phrase("에이전트가 보는 중")
                                                                        : phrase("에이전트가 조작 중");
  MenuPage::Agent agent{.stopped = host.agentsStopped,
                        .atWork = atWork,
                        .status = say(status, lang),
                        .note = say(phrase("사람이 마우스, 키보드, 폰을 만지면 %@초 동안 자동으로 멈춰요.",
                                           static_cast<int64_t>(host.policy.humanGrace)),
                                    lang),
                        .button = say(phraseOf(host.agentsStopped ? "다시 허용" : "멈추기"), lang)};
  if (atWork) {
    const PlimProtocol::AgentActed& acted = host.lastAgent->sight.acted;
    agent.who = joined({AgentWords::name(acted.client, lang), quoted(acted.summary)});
  }
  for (const AgentLine& line : host.agentLines) {
    agent.lines.push_back({Base::localClock(line.at),
                           line.acted.summary.value_or(AgentWords::action(line.acted.action, lang)),
                           AgentWords::risk(line.acted.action, lang).value_or("")});
  }
  return agent;
}

std::vector<MenuPage::Row> rows(const Host& host) {
  const std::pair<MenuCommand, const char*> all[] = {
      {MenuCommand::pair, "폰 연결하기…"},
      {MenuCommand::watchTab, host.browser.here ? "에이전트 탭 창 닫기" : "에이전트 탭 지켜보기"},
      {MenuCommand::watchDemo, "에이전트 손 시연 보기"},
      {MenuCommand::comment, "코멘트 남기기…"},
      {MenuCommand::pairApp, "앱 기기 연결…"},
      {MenuCommand::log, "에이전트 기록 보기"},
      {MenuCommand::vault, "plim vault…"},
      {MenuCommand::settings, "설정…"},
      {MenuCommand::quit, "plim 끄기"}};
  std::vector<MenuPage::Row> rows;
  for (const auto& [command, title] : all) {
    const bool works = host.ownScreen && host.ownScreen->commands.contains(command);
    if (command == MenuCommand::watchDemo && !host.browser.here) continue;
    if (!works && command != MenuCommand::log) continue;
    const char* off = works ? "" : "로그인할 때 켜기로 띄운 호스트만 기록 파일이 있어요";
    rows.push_back({command, say(phraseOf(title), host.language), say(phraseOf(off), host.language)});
  }
  return rows;
}

PlimWords::Phrase connected(const Host& host) {
  if (host.reach.closedPort != 0) return phrase("지금은 폰을 연결할 수 없어요");
  const size_t count = host.clients.size();
  return count > 0 ? phrase("%@대 연결됨", count) : phrase("연결된 기기 없음");
}

}  // namespace

PlimWords::Phrase portTaken(uint16_t port) {
  return phrase("다른 프로그램이 %@번 포트를 쓰고 있어서 폰이 연결하지 못해요. 비면 바로 열어요", port);
}

double agentAtWork(const Host& host, double now) {
  if (host.agentsStopped || !host.lastAgent) return 0;
  const auto& [sight, at] = *host.lastAgent;
  return std::max(0.0, sight.waitingUntil.value_or(at + host.policy.agentBannerLife) - now);
}

MenuPage menuPage(const Host& host, double now) {
  const Lang lang = host.language;
  return {.connected = say(connected(host), lang),
          .questions = questions(host),
          .waiting = waiting(host),
          .devices = devices(host),
          .drop = say(phrase("끊기"), lang),
          .agent = agent(host, now),
          .quality = say(phrase("화질"), lang),
          .qualities = {say(phrase("빠르게"), lang), say(phrase("균형"), lang), say(phrase("선명하게"), lang)},
          .chosenQuality = static_cast<int>(host.desktopShown.quality),
          .rows = rows(host)};
}

std::optional<PillLook> pillLook(const Host& host, std::optional<double> stoppedAt, double now) {
  const Lang lang = host.language;
  auto always = [&](std::string text) { return [text = std::move(text)](double) { return text; }; };
  const std::string stop = say(phrase("멈추기"), lang);

  if (host.agentsStopped) {
    const double left = stoppedAt ? *stoppedAt + host.policy.agentBannerLife - now : 0;
    if (left <= 0) return std::nullopt;
    return PillLook{.mark = PillLook::Mark::stopped,
                    .title = say(phrase("에이전트를 멈췄어요"), lang),
                    .detail = always(say(phrase("다시 허용할 때까지 아무것도 하지 않아요"), lang)),
                    .button = say(phrase("다시 허용"), lang),
                    .seconds = left};
  }
  if (!host.lastAgent) return std::nullopt;
  const auto& [sight, at] = *host.lastAgent;
  const auto& [client, action, summary] = sight.acted;
  const std::string who = AgentWords::name(client, lang);

  const double left = agentAtWork(host, now);
  if (left <= 0) return std::nullopt;
  if (sight.waitingUntil) {
    return PillLook{.mark = PillLook::Mark::waiting,
                    .title = say(waitingAgent(host), lang),
                    .detail =
                        [lang](double left) {
                          return say(phrase("Mac을 쓰는 동안 멈췄어요 · %@초 뒤 이어서", fmt::format("{:.1f}", left)),
                                     lang);
                        },
                    .button = stop,
                    .seconds = left,
                    .total = std::max(0.1, *sight.waitingUntil - at)};
  }
  if (sight.reading) {
    return PillLook{.mark = PillLook::Mark::reading,
                    .title = say(phrase("%@ 보는 중 · %@", who, AgentWords::read(action, lang).value_or(action)), lang),
                    .detail = always(say(phrase("읽기만 해요 · 아무것도 바꾸지 않아요"), lang)),
                    .button = stop,
                    .seconds = left};
  }
  const std::string said = quoted(summary);
  return PillLook{.mark = PillLook::Mark::acting,
                  .title = say(phrase("%@ 조작 중 · %@", who, AgentWords::action(action, lang)), lang),
                  .detail = always(action == "shell" ? say(phrase("명령은 Mac을 써도 계속돼요"), lang)
                                   : !said.empty()   ? said
                                                     : say(phrase("Mac을 쓰면 잠깐 멈춰요"), lang)),
                  .button = stop,
                  .seconds = left};
}

}  // namespace plim_host
