#include "Base/Text/Text.h"
#include "Base/Time/LocalDate.h"
#include "PlimHost/VaultDesk/VaultPanes.h"

namespace plim_host {

using PlimCore::VaultAgents;
using PlimCore::VaultItem;
using PlimWords::phrase;
using Section = VaultPane::Section;

namespace {

std::string agentsText(const VaultView& view, const VaultItem& item) {
  if (!item.kind.forAgents()) return view.text("나만 (에이전트는 이름도 못 봐요)");
  if (item.agents == VaultAgents::all) return view.text("에이전트도 써요 (값은 못 봐요)");
  if (item.agents == VaultAgents::none) return view.text("나만");
  return view.text(view.state.isShared ? "금고를 함께 쓰는 컴퓨터마다, 그 컴퓨터의 에이전트만" : "이 Mac의 에이전트만");
}

Section facts(const VaultView& view, const PlimCore::KeptSecret& kept) {
  const VaultItem& item = kept.item;
  Section section;
  auto add = [&](const char* label, std::string value) {
    section.rows.push_back(VaultPane::Fact{view.text(label), std::move(value)});
  };
  add("종류", kindWord(item.kind, view.state.language));
  const auto* login = item.kind.login();
  if (login) add("계정", login->account);
  if (auto showing = view.showing(item)) {
    const char* label = login ? "비밀번호" : item.kind.isNote() ? "메모" : "값";
    section.rows.push_back(VaultPane::Fact{view.text(label), "", *std::move(showing)});
  }
  const std::vector<std::string> places = PlimFill::VaultShelf::places(item);
  if (!places.empty()) add("쓰는 곳", Base::joined(places, ", "));
  if (item.hasOneTime) add("2FA", view.text("코드 있음"));
  if (!item.passkeys.empty()) add("패스키", std::to_string(item.passkeys.size()));
  if (kept.kept) add("넣은 때", Base::localDate(*kept.kept));
  return section;
}

std::function<void(bool, const Reply&)> switching(const VaultView& view, const char* row, const std::string& item) {
  return [on = view.changing(row, item, "on"), off = view.changing(row, item, "off")](bool isOn, const Reply& reply) {
    isOn ? on(reply) : off(reply);
  };
}

Section plainness(const VaultView& view, const VaultItem& item) {
  return {.rows = {VaultPane::Switch{view.text("비밀 아님"),
                                     "",
                                     item.plain,
                                     switching(view, "vaultPlain", item.name),
                                     {{view.text(asksToShowPlainly(item.name)), view.text("가리지 않기")}}}},
          .foot = view.text(
              "켜면 이 값을 화면·명령 결과에서 가리지 않고, 에이전트가 글자 그대로 읽어요. 비밀이면 켜지 마세요")};
}

}  // namespace

PlimWords::Phrase asksToShowPlainly(const std::string& item) {
  return phrase("에이전트가 '%@' 값을 글자 그대로 읽게 할까요?", item);
}

namespace {

/// Passwords that another one took the place of. Which is which shows with "Show".
std::optional<Section> earlier(const VaultView& view, const std::string& item) {
  const auto found = view.state.earlier.find(item);
  if (found == view.state.earlier.end()) return std::nullopt;
  Section section{.title = view.text("예전 비밀번호"),
                  .foot = view.text("사이트가 새 비밀번호를 받지 않았으면 되돌려요. 지금 것은 예전 비밀번호로 남아요. "
                                    "‘보기’를 누르면 모두 보여요")};
  for (size_t at = 0; at < found->second.size(); at++) {
    const PlimCore::EarlierPassword& each = found->second[at];
    section.rows.push_back(VaultPane::Fact{
        view.text(stepsBack(at)), view.text(phrase("%@자", each.characters)),
        VaultCommand{.title = view.text("되돌리기"), .run = view.changing("vaultEarlier", item, each.id)}});
  }
  return section;
}

Section collection(const VaultView& view, const VaultItem& item) {
  const std::vector<std::string> names = view.collections();
  VaultPane::Picker picker{view.text("모음"), {view.text("모음 없음")}, 0, {}, true};
  for (const std::string& each : names) {
    if (each == item.collection()) picker.chosen = picker.choices.size();
    picker.choices.push_back(each);
  }
  picker.pick = [actions = view.actions, item = item.name, names](size_t place, const Reply& reply) {
    actions->shelve({item}, place == 0 ? std::nullopt : std::optional(names.at(place - 1)), reply);
  };
  return {.rows = {picker, view.toNewGroup("새 모음에 넣기…", {item.name})}};
}

Section agents(const VaultView& view, const VaultItem& item) {
  if (!item.kind.forAgents()) return {.rows = {VaultPane::Fact{view.text("에이전트"), agentsText(view, item)}}};
  Section section{.title = view.text("에이전트"), .foot = agentsText(view, item)};
  section.rows.push_back(
      VaultPane::Picker{view.text("쓸 수 있는 에이전트"),
                        {view.text("모두"), view.text(localAgents(view.state.isShared)), view.text("사람만")},
                        size_t(item.agents),
                        [actions = view.actions, row = "vaultScope." + item.name](size_t place, const Reply& reply) {
                          actions->change({row, std::string(Base::textOf(VaultAgents(place)))}, reply);
                        }});
  if (item.agents == VaultAgents::none) return section;
  section.rows.push_back(VaultPane::Switch{view.text("같은 곳에는 다시 묻지 않기"), "", item.hold,
                                           switching(view, "vaultHold", item.name)});
  std::vector<std::string> holders;
  for (const auto& key : view.state.keys) {
    if (opens(key, item)) holders.push_back(key.agent);
  }
  section.rows.push_back(VaultPane::Fact{
      view.text("열쇠"), holders.empty() ? view.text("이 항목을 여는 열쇠가 없어요") : Base::joined(holders, ", ")});
  return section;
}

}  // namespace

PlimWords::Phrase stepsBack(size_t place) { return phrase("%@번 전", place + 1); }

VaultPane itemPane(const VaultView& view, const PlimCore::KeptSecret& kept) {
  VaultPane pane{.title = kept.name(), .sections = {facts(view, kept)}};
  if (kept.item.kind.isValue()) pane.sections.push_back(plainness(view, kept.item));
  if (auto section = earlier(view, kept.name())) pane.sections.push_back(*std::move(section));
  pane.sections.push_back(collection(view, kept.item));
  pane.sections.push_back(agents(view, kept.item));
  pane.sections.push_back({.rows = {view.removal(kept.name())}});
  return pane;
}

}  // namespace plim_host
