#include "PlimProtocol/Messages/Options.h"

#include <algorithm>

#include "PlimProtocol/Messages/OptionPages.h"

namespace PlimProtocol {

using PlimWords::Lang;
using PlimWords::phrase;

namespace {

/// The groups in the order in which they appear.
std::vector<std::string> groupsOf(const auto& rows) {
  std::vector<std::string> groups;
  for (const HostOption& row : rows) {
    if (std::ranges::find(groups, row.group) == groups.end()) groups.push_back(row.group);
  }
  return groups;
}

}  // namespace

const HostOption::Choice* HostOption::choice(std::string_view id) const {
  auto found = std::ranges::find(choices, id, &Choice::id);
  return found == choices.end() ? nullptr : &*found;
}

std::string HostOption::titleOf(std::string_view id) const {
  const Choice* its = choice(id);
  return its ? its->title : std::string(id);
}

std::optional<std::string> HostOption::pickedDetail() const {
  const Choice* its = choice(picked());
  return its ? its->detail : std::nullopt;
}

bool HostOption::isSwitch() const { return choices.size() == 2 && choices[0].id == "on" && choices[1].id == "off"; }

bool HostOption::explained() const {
  return !isSwitch() && !choices.empty() &&
         std::ranges::all_of(choices, [](const Choice& each) { return each.detail.has_value(); });
}

HostOption::Control HostOption::control() const {
  constexpr size_t forMenu = 4;
  using Kind = Control::Kind;
  if (keeps) return {Kind::keep, keeps, false, {}};
  if (action) return {Kind::button, action, false, {}};
  if (!pickable()) return {Kind::shown, {}, false, {}};
  if (isSwitch()) return {Kind::toggle, {}, false, {}};
  if (explained()) return {Kind::cards, {}, false, {}};
  if (!choices.empty()) return {Kind::pick, {}, choices.size() >= forMenu, {}};
  return {Kind::field, {}, false, input};
}

bool HostOption::presses(std::string_view pressed) const {
  return (action && pressed == action->id) || (opensNote.value_or(false) && pressed == opens) ||
         (reveals.value_or(false) && pressed == shows);
}

bool HostOption::offers(std::string_view picked) const { return input || picked == this->picked() || choice(picked); }

HostOptionRows::Part::Part(std::vector<HostOption> built)
    : rows(std::move(built)),
      pages(groupsOf(rows)),
      waits(std::ranges::any_of(rows, [](const HostOption& row) { return row.waits.value_or(false); })) {}

HostOptionRows::Part::Part(std::vector<HostOption> built, Lang lang) : Part(std::move(built)) {
  for (const std::string& title : pages) {
    const OptionPages::Page* page = OptionPages::ofTitle(title);
    if (!page) continue;
    const std::string said = page->titleIn(lang);
    for (HostOption& row : rows) {
      if (row.group == title) row.group = said;
    }
  }
}

bool HostOptionRows::operator==(const HostOptionRows& other) const {
  return parts_ == other.parts_ || std::ranges::equal(*this, other);
}

HostOptions HostOptions::of(std::vector<HostOption> rows, Lang lang) {
  return of({std::make_shared<const HostOptionRows::Part>(std::move(rows), lang)}, lang);
}

HostOptions HostOptions::of(HostOptionRows::Parts parts, Lang lang) {
  HostOptions book{.options = HostOptionRows(std::move(parts))};
  book.pages = OptionPages::pages(book.options, lang);
  return book;
}

const HostOption* HostOptions::row(std::string_view id) const {
  auto found = std::ranges::find(options, id, &HostOption::id);
  return found == options.end() ? nullptr : &*found;
}

std::vector<std::string> HostOptions::groups() const { return groupsOf(options); }

HostOptions HostOptions::noting(std::optional<std::string> note) const {
  HostOptions book = *this;
  book.note = std::move(note);
  return book;
}

std::optional<std::string> HostOptions::refusal(const ChangeOption& change, Lang lang) const {
  const HostOption* its = row(change.id);
  if (!its) {
    return say(phrase("이 Mac의 plim는 그 옵션을 몰라요. Mac의 plim-host를 새 버전으로 다시 켜 주세요."), lang);
  }
  if (its->presses(change.value)) return std::nullopt;
  if (its->pickable()) {
    if (its->offers(change.value)) return std::nullopt;
    return say(
        phrase("'%@' 옵션에 이 Mac이 모르는 값이에요. 폰 앱과 plim-host를 같은 버전으로 맞춰 주세요.", its->title),
        lang);
  }
  if (its->change == HostOption::Change::live) return std::nullopt;  // its button is gone: what it did is done
  const std::string how = its->how.value_or("");
  if (how.empty()) {
    return say(its->change == HostOption::Change::elsewhere
                   ? phrase("'%@' 옵션은 컴퓨터에서 바꿔요", its->title)
                   : phrase("'%@' 옵션은 plim-host를 다시 켤 때 바뀌어요", its->title),
               lang);
  }
  if (its->change == HostOption::Change::elsewhere) {
    return say(phrase("'%@' 옵션은 Mac에서 바꿔요: %@", its->title, how), lang);
  }
  return say(phrase("'%@' 옵션은 plim-host를 다시 켤 때 바뀌어요: %@", its->title, how), lang);
}

bool HostOptions::accepts(const ChangeOption& change) const {
  const HostOption* its = row(change.id);
  if (!its) return false;
  return its->presses(change.value) || (its->pickable() && its->offers(change.value) && change.value != its->picked());
}

std::vector<HostOption> HostOptions::waiting() const {
  std::vector<HostOption> rows;
  for (const auto& part : options.parts()) {
    if (!part->waits) continue;
    std::ranges::copy_if(part->rows, std::back_inserter(rows), [](auto& row) { return row.waits.value_or(false); });
  }
  return rows;
}

std::vector<HostOption> HostOptions::pending() const {
  std::vector<HostOption> rows;
  std::ranges::copy_if(options, std::back_inserter(rows), [](auto& row) { return row.next.has_value(); });
  return rows;
}

const HostOption* HostOptions::restart() const {
  auto found = std::ranges::find_if(options, [](auto& row) { return row.id == HostOption::restartID && row.action; });
  return found == options.end() ? nullptr : &*found;
}

std::set<std::string> HostOptions::kept(const HostOption& by) const {
  std::set<std::string> titles;
  for (const HostOption& row : options) {
    if (row.group == by.group && row.id != by.id) titles.insert(row.title);
  }
  return titles;
}

std::vector<OptionPage> HostOptions::shownPages() const {
  if (pages) return *pages;
  std::vector<OptionPage> shown;
  for (const std::string& group : groups()) shown.push_back({group, OptionPages::symbol(group), "", {}});
  return shown;
}

std::vector<OptionSection> HostOptions::sections(std::string_view page) const {
  std::vector<OptionSection> sections;
  for (const HostOption& row : options) {
    if (row.group != page) continue;
    auto its = std::ranges::find(sections, row.section, &OptionSection::title);
    if (its == sections.end()) its = sections.insert(its, {row.section, {}});
    its->rows.push_back(row);
  }
  return sections;
}

BASE_FIELDS(HostOption::Choice) {
  field("id", it.id);
  field("title", it.title);
  field("detail", it.detail);
  field("confirm", it.confirm);
  field("owner", it.owner);
}

BASE_FIELDS(HostOption) {
  field("id", it.id);
  field("group", it.group);
  field("title", it.title);
  field("value", it.value);
  field("choices", it.choices);
  field("change", it.change);
  field("how", it.how);
  field("next", it.next);
  field("input", it.input);
  field("action", it.action);
  field("waits", it.waits);
  field("keeps", it.keeps);
  field("section", it.section);
  field("login", it.login);
  field("takesOneTime", it.takesOneTime);
  field("note", it.note);
  field("opensNote", it.opensNote);
  field("reveals", it.reveals);
}

Base::JSON recordToJSON(const HostOptionRows& it, const Base::JSONForm& form) {
  Base::JSON::Array rows;
  for (const HostOption& row : it) rows.push_back(recordToJSON(row, form));
  return rows;
}

void recordFromJSON(HostOptionRows& it, const Base::JSON& json, const Base::JSONForm& form) {
  it = Base::fromJSON<std::vector<HostOption>>(json, form);
}

BASE_FIELDS(ChangeOption) {
  field("id", it.id);
  field("value", it.value);
}

BASE_FIELDS(OptionPage) {
  field("title", it.title);
  field("symbol", it.symbol);
  field("summary", it.summary);
  field("key", it.key);
}

BASE_FIELDS(HostOptions) {
  field("options", it.options);
  field("note", it.note);
  field("pages", it.pages);
  field("historyPage", it.historyPage);
}

}  // namespace PlimProtocol
