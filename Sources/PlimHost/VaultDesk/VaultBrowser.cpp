#include "PlimHost/VaultDesk/VaultBrowser.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimFill/Shelves/ShelfSuggestion.h"
#include "PlimHost/VaultDesk/VaultPanes.h"

namespace plim_host {

using PlimCore::KeptSecret;
using PlimCore::PublicSuffixes;
using PlimCore::VaultItem;
using PlimCore::VaultKind;
using PlimWords::Lang;
using PlimWords::phrase;
namespace VaultShelf = PlimFill::VaultShelf;
using Names = std::vector<std::string>;

namespace {

constexpr const char* howToAdd =
    "설정 > 금고 > 값 넣기로 넣어요. 다른 비밀번호 관리자에서 내보낸 파일은 터미널에서 ~/.local/bin/plim-host vault "
    "import "
    "파일로 가져와요";

const char* symbolOf(const VaultKind& kind) {
  if (kind.login()) return "circle-user";
  if (kind.passkey()) return "user-round-key";
  return kind.isNote() ? "sticky-note" : "key";
}

std::string sayText(const char* korean, Lang lang) { return say(PlimWords::phraseOf(korean), lang); }

class ShownVault : public VaultBrowser {
 public:
  ShownVault(VaultView view, const PlimCore::Policy& policy) : view_(std::move(view)), policy_(policy) {}

  std::string text(const char* korean) const override { return view_.text(korean); }

  std::vector<Shelves> shelves() const override {
    return {
        {view_.text("보기별"), views()},
        {view_.text("모음"), collections()},
        {view_.text("에이전트"), {{view_.text("열쇠"), "key-round", view_.state.keys.size(), {ShelfPick::Keys{}}}}}};
  }

  List list(const ShelfPick& pick, const std::string& query) const override {
    if (pick.isKeys()) return keys();
    List list;
    if (const auto* shelf = std::get_if<ShelfPick::Shelf>(&pick.value); shelf && !*shelf && query.empty())
      addOffers(list);
    const std::vector<VaultShelf::Section> sections = sectionsOf(pick, query);
    for (const VaultShelf::Section& each : sections) {
      Section section{sections.size() > 1 ? each.collection.value_or(view_.text("모음 없음")) : "", {}};
      for (const VaultShelf::Row& row : each.rows) section.rows.push_back(rowOf(row));
      list.sections.push_back(std::move(section));
    }
    const auto& vault = view_.state.vault;
    list.isReading = !vault.read() && !vault.failed();
    if (vault.failed())
      list.notice = {view_.text("금고를 읽지 못했어요"), "triangle-alert", view_.text(*vault.failed())};
    if (vault.read() && sections.empty()) {
      list.notice = {view_.text("항목이 없어요"), "key", vault.read()->empty() ? view_.text(howToAdd) : ""};
    }
    return list;
  }

  Detail detail(const ShelfPick& pick, const std::set<std::string>& chosen) const override {
    if (pick.isKeys()) {
      const auto& keys = view_.state.keys;
      const auto key = std::ranges::find_if(keys, [&](const auto& each) { return chosen.contains(each.id); });
      if (key != keys.end()) return keyPane(view_, *key);
      return Notice{view_.text("열쇠를 고르세요"), "key-round",
                    view_.text("에이전트마다 쓸 수 있는 모음과 값을 여기서 바꿔요")};
    }
    std::vector<const KeptSecret*> items;
    Names names;
    for (const KeptSecret& each : view_.kept()) {
      if (!chosen.contains(each.name())) continue;
      items.push_back(&each);
      names.push_back(each.name());
    }
    if (items.size() == 1) return itemPane(view_, *items.front());
    if (!items.empty()) return many(names, view_.text("왼쪽 모음에 끌어 놓거나 여기서 옮겨요"));
    const std::string toMove = view_.text("목록에서 끌어 왼쪽 모음에 놓으면 모음이 바뀌어요");
    return Notice{view_.text("항목을 고르세요"), "key",
                  view_.kept().empty() ? toMove : toMove + "\n" + view_.text(howToAdd)};
  }

  VaultMenu menu(const std::set<std::string>& chosen) const override {
    const Names names(chosen.begin(), chosen.end());
    if (names.empty()) return {};
    VaultMenu menu = {{.title = view_.text("모음으로 옮기기"), .entries = view_.moves(names)}};
    const KeptSecret* kept = PlimCore::current(view_.kept(), names.front());
    if (names.size() > 1 || !kept) return menu;
    const VaultItem& item = kept->item;
    menu.push_back({});
    if (auto showing = view_.showing(item)) menu.push_back(*std::move(showing));
    menu.push_back(view_.removal(item.name));
    return menu;
  }

  Many bar(const std::set<std::string>& names) const override { return many({names.begin(), names.end()}, ""); }

  bool drop(const std::string& text, const ShelfPick& onto, const Reply& reply) const override {
    Names names;
    for (const std::string_view each : Base::split(text, '\n')) names.emplace_back(each);
    const auto* shelf = std::get_if<ShelfPick::Shelf>(&onto.value);
    if (names.empty() || !shelf) return false;
    view_.actions->shelve(names, *shelf, reply);
    return true;
  }

 private:
  std::vector<Shelf> views() const {
    using View = VaultShelf::View;
    std::map<View, size_t> counts = VaultShelf::counts(view_.kept(), view_.state.twins);
    auto shelf = [&](View view, const char* title, const char* symbol) {
      return Shelf{view_.text(title), symbol, counts[view], {view}};
    };
    return {shelf(View::all, "전체", "inbox"), shelf(View::oneTime, "2FA", "clock"),
            shelf(View::passkeys, "패스키", "user-round-key"), shelf(View::check, "고칠 로그인", "triangle-alert")};
  }

  std::vector<Shelf> collections() const {
    std::map<ShelfPick::Shelf, size_t> counts;
    for (const KeptSecret& each : view_.kept()) counts[each.item.collection()]++;
    std::vector<Shelf> shelves;
    for (const std::string& name : view_.collections()) {
      shelves.push_back({name, "folder", counts[name], {ShelfPick::Shelf(name)}});
    }
    if (const size_t loose = counts[std::nullopt]) {
      shelves.push_back({view_.text("모음 없음"), "inbox", loose, {ShelfPick::Shelf()}});
    }
    return shelves;
  }

  std::vector<VaultShelf::Section> sectionsOf(const ShelfPick& pick, const std::string& query) const {
    const auto* view = std::get_if<VaultShelf::View>(&pick.value);
    if (view) return VaultShelf::sections(view_.kept(), *view, query, policy_, view_.state.twins);
    std::vector<KeptSecret> items = view_.kept();
    const auto& shelf = std::get<ShelfPick::Shelf>(pick.value);
    std::erase_if(items, [&](const KeptSecret& each) { return each.item.collection() != shelf; });
    return VaultShelf::sections(items, VaultShelf::View::all, query, policy_, view_.state.twins);
  }

  Row rowOf(const VaultShelf::Row& row) const {
    Row shown{row.prefix.value_or(""), {}};
    for (const KeptSecret& each : row.items) {
      shown.items.push_back({each.name(), each.name().substr(shown.start.size()),
                             subtitle(each.item, view_.state.language), symbolOf(each.item.kind)});
    }
    return shown;
  }

  void addOffers(List& list) const {
    const auto suggestion = PlimFill::ShelfSuggestion::of(view_.kept(), PublicSuffixes::standard());
    if (!suggestion.groups.empty()) list.offer = view_.text("정리 제안");
    for (const auto& group : suggestion.groups) {
      auto take = [actions = view_.actions, group](const Reply& reply) {
        actions->shelve(group.items, group.name, reply);
      };
      list.offers.push_back(
          {group.name, Base::joined(group.items, ", "), {view_.text(phrase("%@개 넣기", group.items.size())), take}});
    }
  }

  List keys() const {
    List list;
    if (view_.state.keys.empty()) {
      list.notice = {view_.text("열쇠가 없어요"), "key-round",
                     view_.text("에이전트가 값을 쓰려고 열쇠를 청해 폰에서 허용하면 여기에 생겨요")};
      return list;
    }
    Section section;
    for (const auto& key : view_.state.keys) {
      section.rows.push_back({"", {{key.id, key.agent, reachText(key.reach, view_.state.language), ""}}});
    }
    list.sections = {std::move(section)};
    return list;
  }

  Many many(const Names& names, std::string said) const {
    return {view_.text(phrase("%@개 고름", names.size())),
            std::move(said),
            {view_.text("모음으로 옮기기"), view_.moves(names)}};
  }

  const VaultView view_;
  const PlimCore::Policy& policy_;
};

}  // namespace

const char* localAgents(bool isShared) { return isShared ? "컴퓨터마다 제 것만" : "이 Mac만"; }

std::shared_ptr<const VaultBrowser> VaultBrowser::of(VaultDeskState state, VaultDeskActions actions,
                                                     const PlimCore::Policy& policy) {
  return std::make_shared<ShownVault>(
      VaultView{std::move(state), std::make_shared<const VaultDeskActions>(std::move(actions))}, policy);
}

std::string kindWord(const VaultKind& kind, Lang lang) {
  if (kind.login()) return sayText("로그인", lang);
  if (kind.passkey()) return sayText("패스키", lang);
  if (kind.isNote()) return sayText("메모", lang);
  return kind.isValue() ? sayText("값", lang) : kind.word();
}

std::string subtitle(const VaultItem& item, Lang lang) {
  Names parts = {item.kind.login() ? item.kind.login()->account : kindWord(item.kind, lang)};
  std::ranges::copy(VaultShelf::places(item), std::back_inserter(parts));
  if (item.hasOneTime) parts.emplace_back("2FA");
  if (!item.passkeys.empty()) parts.push_back(sayText("패스키", lang));
  return Base::joined(parts, " · ");
}

const std::vector<KeptSecret>& VaultView::kept() const {
  static const std::vector<KeptSecret> none;
  const auto* read = state.vault.read();
  return read ? *read : none;
}

VaultMenu VaultView::moves(const Names& names) const {
  VaultMenu menu;
  auto add = [&](std::string title, const std::optional<std::string>& to) {
    menu.push_back(
        {std::move(title), [actions = actions, names, to](const Reply& reply) { actions->shelve(names, to, reply); }});
  };
  for (const std::string& each : collections()) add(each, each);
  if (!menu.empty()) menu.push_back({});
  menu.push_back(toNewGroup("새 모음…", names));
  add(text("모음에서 빼기"), {});
  return menu;
}

VaultCommand VaultView::toNewGroup(const char* title, const Names& names) const {
  return {.title = text(title), .named = [actions = actions, names](const std::string& typed, const Reply& reply) {
            if (const auto name = VaultItem::collectionName(typed)) actions->shelve(names, name, reply);
          }};
}

VaultCommand VaultView::removal(const std::string& name) const {
  return {.title = text("지우기…"),
          .run = changing("vault", name, "remove"),
          .question = {{text(phrase("'%@'을(를) 금고에서 지울까요? 되돌릴 수 없어요", name)), text("지우기")}}};
}

std::optional<VaultCommand> VaultView::showing(const VaultItem& item) const {
  using PlimProtocol::HostOption;
  if (item.kind.isNote()) return {{.title = text("열기"), .run = changing("vault", item.name, HostOption::opens)}};
  if (!item.reveals()) return std::nullopt;
  return {{.title = text("보기"), .run = changing("vault", item.name, HostOption::shows)}};
}

}  // namespace plim_host
