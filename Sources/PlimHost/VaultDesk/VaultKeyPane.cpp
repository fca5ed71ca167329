#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/Time/LocalDate.h"
#include "PlimHost/VaultDesk/VaultPanes.h"
#include "PlimMCP/Keys/ShelfRoles.h"

namespace plim_host {

using PlimCore::KeptSecret;
using PlimMCP::AgentKeys::Key;
using PlimMCP::AgentKeys::Step;
using PlimWords::phrase;
using Section = VaultPane::Section;

namespace {

/// Changes one thing of what the key reaches.
struct KeySteps {
  const std::shared_ptr<const VaultDeskActions> actions;
  const std::string key;

  std::function<void(bool, const Reply&)> flip(Step step) const {
    return [*this, step](bool on, const Reply& reply) mutable {
      step.on = on;
      actions->step(key, step, reply);
    };
  }
  std::function<void(const Reply&)> take(const Step& step) const {
    return [*this, step](const Reply& reply) { actions->step(key, step, reply); };
  }
};

/// Agents can use the item, whoever may.
bool isUsable(const KeptSecret& kept) { return kept.item.kind.forAgents(); }

Section about(const VaultView& view, const Key& key) {
  return {.rows = {VaultPane::Fact{view.text("만든 날"), Base::localDate({key.made})},
                   VaultPane::Fact{view.text("열쇠 번호"), key.id}}};
}

std::string countText(const VaultView& view, const std::string& collection) {
  const auto count = std::ranges::count_if(
      view.kept(), [&](const KeptSecret& each) { return isUsable(each) && each.item.collection() == collection; });
  return count > 0 ? view.text(phrase("값 %@개", count)) : view.text("지금은 비어 있어요");
}

Section collections(const VaultView& view, const Key& key, const KeySteps& steps) {
  const std::vector<std::string>& reached = key.reach.collections;
  std::vector<std::string> names = view.collections();
  for (const std::string& each : reached) {
    if (std::ranges::find(names, each) == names.end()) names.push_back(each);
  }
  Section section{.title = view.text("모음"),
                  .foot = view.text("모음에 나중에 넣은 항목도 바로 열려요. 켜면 그 모음의 값을 이 에이전트가 써요.")};
  for (const std::string& each : names) {
    const bool on = std::ranges::find(reached, each) != reached.end();
    section.rows.push_back(VaultPane::Switch{each, countText(view, each), on, steps.flip(Step::shelf(each, on))});
  }
  if (names.empty()) section.rows.push_back(VaultPane::Remark{view.text("금고에 모음이 없어요")});
  return section;
}

Section items(const VaultView& view, const Key& key, const KeySteps& steps) {
  const std::vector<std::string>& reached = key.reach.items;
  Section section{.title = view.text("값 하나씩")};
  for (const std::string& each : reached) {
    section.rows.push_back(VaultPane::Entry{each, {view.text("빼기"), steps.take(Step::item(each, false))}});
  }
  VaultPane::Menu menu{view.text("값 더하기"), {}};
  for (const KeptSecret& each : view.kept()) {
    if (!isUsable(each) || std::ranges::find(reached, each.name()) != reached.end()) continue;
    menu.entries.push_back({each.name(), steps.take(Step::item(each.name(), true))});
  }
  section.rows.push_back(std::move(menu));
  return section;
}

Section names(const VaultView& view, const Key& key, const KeySteps& steps) {
  return {.rows = {VaultPane::Switch{view.text("모든 이름 보기"), "", key.reach.names,
                                     steps.flip(Step::names(key.reach.names))}},
          .foot = view.text("값은 못 보고 이름·종류·모음만 봐요. 이미 있는 값을 사람에게 다시 묻지 않으려는 에이전트를 "
                            "위한 거예요.")};
}

Section openNow(const VaultView& view, const Key& key) {
  Section section;
  for (const KeptSecret& each : view.kept()) {
    if (!isUsable(each) || !opens(key, each.item)) continue;
    section.rows.push_back(VaultPane::Fact{each.name(), each.item.agents == PlimCore::VaultAgents::none
                                                            ? view.text("사람만이라 못 써요")
                                                            : each.item.collection().value_or("")});
  }
  section.title = view.text(phrase("지금 열리는 값 %@", section.rows.size()));
  if (section.rows.empty()) section.rows.push_back(VaultPane::Remark{view.text("지금 열리는 값이 없어요")});
  return section;
}

Section cutting(const VaultView& view, const Key& key) {
  const VaultCommand cut{
      .title = view.text("열쇠 끊기…"),
      .run = [actions = view.actions, id = key.id](const Reply& reply) { actions->revoke(id, reply); },
      .question = {
          {view.text(phrase("%@ 열쇠를 끊을까요? 에이전트는 금고 값을 못 써요", key.agent)), view.text("끊기")}}};
  return {.rows = {cut},
          .foot = view.text("끊으면 이 에이전트는 금고 값을 못 써요. 새 열쇠는 에이전트가 다시 청해야 해요.")};
}

}  // namespace

VaultPane keyPane(const VaultView& view, const Key& key) {
  const KeySteps steps{view.actions, key.id};
  return {.title = key.agent,
          .sections = {about(view, key), collections(view, key, steps), items(view, key, steps),
                       names(view, key, steps), openNow(view, key), cutting(view, key)}};
}

std::string reachText(const PlimMCP::AgentKeys::Reach& reach, PlimWords::Lang lang) {
  std::vector<std::string> parts;
  if (!reach.collections.empty()) parts.push_back(say(phrase("모음 %@", Base::joined(reach.collections, ", ")), lang));
  if (!reach.items.empty()) parts.push_back(say(phrase("값 %@", Base::joined(reach.items, ", ")), lang));
  if (reach.names) parts.push_back(say(phrase("이름 목록"), lang));
  return parts.empty() ? say(phrase("닿는 값 없음"), lang) : Base::joined(parts, " · ");
}

bool opens(const Key& key, const PlimCore::VaultItem& item) {
  return PlimMCP::ShelfRoles::declared(key).lets(key.id, item.name, item.collections);
}

}  // namespace plim_host
