#include "Base/Text/Text.h"
#include "Base/Time/LocalDate.h"
#include "PlimHost/VaultDesk/VaultPanes.h"

namespace plim_host {

using PlimCore::VaultAgents;
using PlimCore::VaultItem;
using PlimWords::phrase;
using Section = VaultPane::Section;

namespace {

std::string agentsText(const VaultDesk& desk, const VaultItem& item) {
  if (!item.kind.forAgents()) return desk.text("나만 (에이전트는 이름도 못 봐요)");
  if (item.agents == VaultAgents::all) return desk.text("에이전트도 써요 (값은 못 봐요)");
  return desk.text(item.agents == VaultAgents::local ? "이 Mac의 에이전트만" : "나만");
}

Section facts(const VaultDesk& desk, const PlimCore::KeptSecret& kept) {
  const VaultItem& item = kept.item;
  Section section;
  auto add = [&](const char* label, std::string value) {
    section.rows.push_back(VaultPane::Fact{desk.text(label), std::move(value)});
  };
  add("종류", kindWord(item.kind, desk.state.language));
  const auto* login = item.kind.login();
  if (login) add("계정", login->account);
  if (item.kind.isValue() || (login && (item.hasPassword || item.hasOneTime))) {
    section.rows.push_back(VaultPane::Fact{desk.text(login ? "비밀번호" : "값"), "", desk.showing(item.name)});
  }
  const std::vector<std::string> places = PlimFill::VaultShelf::places(item);
  if (!places.empty()) add("쓰는 곳", Base::joined(places, ", "));
  if (item.hasOneTime) add("2FA", desk.text("코드 있음"));
  if (!item.passkeys.empty()) add("패스키", std::to_string(item.passkeys.size()));
  if (kept.kept) add("넣은 때", Base::localDate(*kept.kept));
  return section;
}

std::function<void(bool)> switching(const VaultDesk& desk, const char* row, const std::string& item) {
  return [on = desk.changing(row, item, "on"), off = desk.changing(row, item, "off")](bool isOn) {
    isOn ? on() : off();
  };
}

Section plainness(const VaultDesk& desk, const VaultItem& item) {
  return {.rows = {VaultPane::Switch{desk.text("비밀 아님"), "", item.plain, switching(desk, "vaultPlain", item.name)}},
          .foot = desk.text("켜면 이 값을 화면·명령 결과에서 가리지 않고, 에이전트가 글자 그대로 읽어요. 비밀이면 켜지 마세요")};
}

Section collection(const VaultDesk& desk, const VaultItem& item) {
  const std::vector<std::string> names = desk.collections();
  VaultPane::Picker picker{desk.text("모음"), {desk.text("모음 없음")}, 0, {}};
  for (const std::string& each : names) {
    if (each == item.collection()) picker.chosen = picker.choices.size();
    picker.choices.push_back(each);
  }
  picker.pick = [actions = desk.actions, item = item.name, names](size_t place) {
    actions->shelve({item}, place == 0 ? std::nullopt : std::optional(names.at(place - 1)));
  };
  return {.rows = {picker, desk.toNewGroup("새 모음에 넣기…", {item.name})}};
}

Section agents(const VaultDesk& desk, const VaultItem& item) {
  if (!item.kind.forAgents()) return {.rows = {VaultPane::Fact{desk.text("에이전트"), agentsText(desk, item)}}};
  Section section{.title = desk.text("에이전트"), .foot = agentsText(desk, item)};
  section.rows.push_back(VaultPane::Picker{
      desk.text("쓸 수 있는 에이전트"),
      {desk.text("모두"), desk.text("이 Mac만"), desk.text("사람만")},
      size_t(item.agents),
      [actions = desk.actions, row = "vaultScope." + item.name](size_t place) {
        actions->change({row, std::string(Base::textOf(VaultAgents(place)))});
      }});
  if (item.agents == VaultAgents::none) return section;
  section.rows.push_back(VaultPane::Switch{desk.text("같은 곳에는 다시 묻지 않기"), "", item.hold,
                                           switching(desk, "vaultHold", item.name)});
  std::vector<std::string> holders;
  for (const auto& key : desk.state.keys) {
    if (opens(key, item)) holders.push_back(key.agent);
  }
  section.rows.push_back(VaultPane::Fact{
      desk.text("열쇠"), holders.empty() ? desk.text("이 항목을 여는 열쇠가 없어요") : Base::joined(holders, ", ")});
  return section;
}

}  // namespace

VaultPane itemPane(const VaultDesk& desk, const PlimCore::KeptSecret& kept) {
  VaultPane pane{.title = kept.name(), .sections = {facts(desk, kept)}};
  if (kept.item.kind.isValue()) pane.sections.push_back(plainness(desk, kept.item));
  pane.sections.push_back(collection(desk, kept.item));
  pane.sections.push_back(agents(desk, kept.item));
  pane.sections.push_back({.rows = {desk.removal(kept.name())}});
  return pane;
}

}  // namespace plim_host
