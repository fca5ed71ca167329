#include "PlimMCP/Approval/CardWords.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "Base/Text/Text.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Records/AgentDeeds.h"
#include "PlimCore/Records/AgentWords.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Shell/ShellSettings.h"

namespace PlimMCP {
namespace {

using PlimCore::Action;
using PlimCore::SecretRef;
using PlimWords::phrase;
using PlimWords::Phrase;

struct Words {
  Phrase text;
  std::optional<Phrase> note = {};
};

bool isRemote(const PlimCore::Actor& actor) { return actor.door() == PlimCore::AgentDoor::remote; }

/// Agents from elsewhere are told apart by their names, as in the history.
Phrase subjectOf(const PlimCore::Actor& actor) {
  if (!isRemote(actor)) return phrase("에이전트가");
  constexpr PlimWords::Lang any = PlimWords::Lang::en;  // names are the same in all
  const std::string name = PlimCore::AgentWords::name(actor.client().value_or(""), any);
  return name == PlimCore::AgentWords::name("", any) ? phrase("원격 에이전트가")
                                                     : phrase("원격 에이전트 %@이(가)", name);
}

/// The agent's own words on a line of their own, or nothing.
Phrase explained(const CardStep& step) {
  if (!step.summary) return {};
  return isRemote(step.actor) ? phrase("\n원격 에이전트 설명: %@", *step.summary)
                              : phrase("\n에이전트 설명: %@", *step.summary);
}

Phrase grouped(const std::optional<std::string>& collection) {
  return collection ? phrase(" 모음은 %@이에요.", *collection) : Phrase();
}

/// Of a page in the agents' browser without a site only the tab is known, which says nothing.
Phrase placeName(const std::optional<PlimCore::SignInPlace>& at) {
  const std::string* app = at ? at->bundleID() : nullptr;
  if (!at || (app && PlimCore::PlimBrowser::names(*app))) return phrase("사이트가 아닌 페이지");
  return phrase("%@", at->shown());
}

/// The vault item that the reference names; none for a value that only has an id.
std::optional<std::string> itemOf(const SecretRef& ref) {
  bool byID = ref.kind == SecretRef::Kind::seen || ref.kind == SecretRef::Kind::given;
  return byID ? std::nullopt : std::optional(ref.text);
}

/// "shared (2): a, b" for each group, with the mark in front.
void addGroupLines(std::vector<std::string>& lines, const Action::Groups& groups, const std::string& mark) {
  for (const auto& [group, items] : groups) {
    lines.push_back(mark + group + " (" + std::to_string(items.size()) + "): " + Base::joined(items, ", "));
  }
}

std::string groupLines(const Action::GroupSecrets& it) {
  std::vector<std::string> lines;
  addGroupLines(lines, it.groups, "");
  addGroupLines(lines, it.leaving, "\u2212");
  return Base::joined(lines, "\n");
}

size_t itemCount(const Action::GroupSecrets& it) {
  std::set<std::string> items;
  for (const Action::Groups* groups : {&it.groups, &it.leaving}) {
    for (const auto& [group, names] : *groups) items.insert(names.begin(), names.end());
  }
  return items.size();
}

std::string itemLines(const Action::Groups& items) {
  std::vector<std::string> lines;
  for (const auto& [item, groups] : items) {
    lines.push_back(item + (groups.empty() ? "" : " (" + Base::joined(groups, ", ") + ")"));
  }
  return Base::joined(lines, "\n");
}

/// The text and note for the steps that have their own.
struct WordsOf {
  const CardStep& step;
  const Phrase who = subjectOf(step.actor);
  const Phrase why = explained(step);

  Words operator()(const Action::Shell& it) const {
    Words words{phrase("%@ 이 명령을 실행하려고 해요.%@\n%@", who, why, it.command)};
    if (PlimCore::carriesSecret(step.action)) {
      const Phrase asked = phrase("%@ 가려진 값을 쓰는 명령은 매번 물어요.", CardWords::secretNote());
      words.note = phrase(
          "%@ 명령이 쓰는 글은 에이전트가 읽어요. 값을 다른 글자로 바꿔 쓸 수 있는 명령은 거절해 주세요.", asked);
    }
    return words;
  }
  Words operator()(const Action::KeepSecret& it) const {
    return {phrase("%@ 화면에서 가린 값을 비밀 금고에 %@(으)로 넣으려고 해요.%@%@", who, it.name,
                   grouped(it.collection), why),
            phrase("넣은 값은 이 Mac의 키체인에 남고, 에이전트는 이름으로만 써요. 쓸 때마다 다시 물어요.")};
  }
  Words operator()(const Action::KeepFile& it) const {
    return {phrase("%@ 이 Mac의 파일 내용을 비밀 금고에 %@(으)로 넣으려고 해요.%@%@\n%@", who, it.name,
                   grouped(it.collection), why, it.path),
            it.remove
                ? phrase("파일 내용은 이 Mac이 읽어 키체인에 넣고, 에이전트는 보지 못해요. 넣은 뒤 이 파일을 지워요.")
                : phrase("파일 내용은 이 Mac이 읽어 키체인에 넣고, 에이전트는 보지 못해요. 쓸 때마다 다시 물어요.")};
  }
  Words operator()(const Action::MakePassword& it) const {
    if (it.previous) {
      return {phrase("%@ 비밀 금고의 %@을(를) 바로 전 암호로 되돌리려고 해요.%@", who, it.name, why),
              phrase("사이트가 새 암호를 받지 않았을 때 필요해요. 지금 암호는 이전 암호로 남고, 에이전트는 둘 다 보지 "
                     "못해요.")};
    }
    Phrase note =
        phrase("암호는 이 Mac이 만들고, 에이전트는 보지 못해요. 이미 있는 이름이면 지금 암호는 이전 암호로 남아요.");
    if (!it.site) {
      return {phrase("%@ 새 암호를 만들어 비밀 금고에 %@(으)로 넣으려고 해요.%@%@", who, it.name,
                     grouped(it.collection), why),
              note};
    }
    std::optional<PlimCore::WebOrigin> site = PlimCore::WebOrigin::of(*it.site);
    return {phrase("%@ %@에 쓸 새 암호를 만들어 비밀 금고에 %@(으)로 넣으려고 해요.%@%@", who, site ? site->host : "",
                   it.name, grouped(it.collection), why),
            note};
  }
  Words operator()(const Action::GroupSecrets& it) const {
    return {phrase("%@ 비밀 금고 항목 %@개의 모음을 바꾸려고 해요.%@\n%@", who, itemCount(it), why, groupLines(it)),
            phrase("값은 그대로이고, 모음은 언제든 다시 옮길 수 있어요.")};
  }
  Words operator()(const Action::ForgetSecret& it) const {
    return {phrase("%@ 비밀 금고에서 %@을(를) 지우려고 해요.%@", who, it.name, why),
            phrase("값까지 지워지고 되돌릴 수 없어요. 에이전트 키가 직접 넣었거나 맡은 항목만 지울 수 있어요.")};
  }
  Words operator()(const Action::TakeSecrets& it) const {
    return {phrase("%@ 비밀 금고 항목 %@개를 이 에이전트 키의 것으로 맡으려고 해요.%@\n%@", who, it.items.size(), why,
                   itemLines(it.items)),
            phrase("이 이름들만 열려요(모음 전체가 아니에요). 열리면 이 키가 쓰고(쓸 때마다 다시 물어요), 바꿔 넣고, "
                   "지울 수 있어요. "
                   "값은 보지 못해요. 끊기에서 언제든 다시 닫아요.")};
  }
  Words operator()(const Action::SetKeyNames& it) const {
    std::string key = it.agent + " (" + it.key + ")";
    if (!it.on) {
      return {phrase("%@ 에이전트 키 %@의 ‘모든 이름 보기’를 끄려고 해요.%@", who, key, why),
              phrase("끄면 그 키는 자기가 쓸 수 있는 항목의 이름만 봐요.")};
    }
    return {phrase("%@ 에이전트 키 %@의 ‘모든 이름 보기’를 켜려고 해요.%@", who, key, why),
            phrase("켜면 그 키는 금고에서 에이전트가 쓸 수 있는 항목의 이름·종류·모음·넣은 때를 봐요. 값·계정·쓸 곳은 "
                   "못 보고, "
                   "쓸 수 있는 항목은 그대로예요. 키 목록에서 언제든 꺼요.")};
  }
  Words operator()(const Action::SetPlain& it) const {
    std::string names = Base::joined(it.names, ", ");
    if (!it.on) {
      return {phrase("%@ 비밀 금고의 %@개 값을 다시 가리려고 해요.%@\n%@", who, it.names.size(), why, names),
              phrase("값은 그대로이고, 금고가 다시 어디서든 가려요.")};
    }
    return {phrase("%@ 비밀 금고의 %@개 값이 비밀이 아니라고 하려고 해요.%@\n%@", who, it.names.size(), why, names),
            phrase("허락하면 금고가 이 값을 화면·명령 결과에서 가리지 않고, 에이전트가 글자 그대로 읽어요. 비밀이면 "
                   "거절해 주세요. "
                   "금고에서 언제든 다시 가려요.")};
  }
  Words operator()(const Action::AnswerPrompt& it) const {
    auto refs = SecretRef::all(it.password.value_or(""));
    std::optional<std::string> item = refs.empty() ? std::nullopt : itemOf(refs.front().second);
    if (!item) {
      return {phrase("%@ Mac 보안 창의 ‘%@’을(를) 누르려고 해요.%@", who, it.button, why),
              phrase("허용하면 plim가 지금 열린 그 창의 버튼을 눌러요. 무슨 창인지 모르면 거절해 주세요.")};
    }
    return {
        phrase("%@ Mac 보안 창에 비밀 금고의 %@을(를) 넣고 ‘%@’을(를) 누르려고 해요.%@", who, *item, it.button, why),
        phrase(
            "허용하면 plim가 지금 열린 그 창의 암호 칸에 값을 넣고 버튼을 눌러요. 에이전트와 이 폰은 값을 보지 못해요. "
            "무슨 창인지 모르면 거절해 주세요.")};
  }
  template <class Other>
  Words operator()(const Other& it) const {
    return PlimCore::carriesSecret(step.action) ? putsSecretIn() : plain(it);
  }

 private:
  Words putsSecretIn() const {
    std::vector<std::string> names;
    for (const SecretRef& ref : PlimCore::secretRefs(step.action)) {
      if (itemOf(ref)) names.push_back(ref.kind == SecretRef::Kind::named ? ref.text : ref.description());
    }
    Phrase into = CardWords::into(step.action, step.at);
    Phrase text = names.empty() ? phrase("%@ 가려진 값을 %@ 넣으려고 해요.%@", who, into, why)
                                : phrase("%@ 비밀 금고의 %@을(를) %@ 넣으려고 해요.%@", who, Base::joined(names, ", "),
                                         into, why);
    return {text, CardWords::secretNote()};
  }

  Words plain(const Action::QuitApp& it) const { return quits(it.bundleID); }
  /// Asked about only where it closes the last one of its application.
  Words plain(const Action::Window& it) const {
    const bool closes = std::holds_alternative<PlimCore::WindowCommand::Close>(it.command.value);
    return closes && step.at ? quits(step.at->text()) : Words{named()};
  }
  Words plain(const Action::Key& it) const {
    std::vector<std::string> keys(it.combo.modifiers.begin(), it.combo.modifiers.end());
    keys.push_back(it.combo.key);
    return input(Base::joined(keys, "+"));
  }
  Words plain(const Action::Menu& it) const { return input(Base::joined(it.path, " > ")); }
  Words plain(const Action::Click&) const {
    const PlimCore::AgentAsk::Pressed* pressed = PlimCore::AgentAsk::pressed.get();
    return input(pressed ? pressed->element : "");
  }
  Words plain(const Action::PullFile& it) const {
    return {phrase("%@ 이 Mac의 파일을 가져가려고 해요.%@\n%@", who, why, it.path)};
  }
  Words plain(const Action::PushFile& it) const {
    const Phrase text = phrase("%@ 이 Mac에 파일을 놓으려고 해요.%@\n%@", who, why, it.path);
    if (!PlimCore::FileShare::actsByItself(it.path)) return {text};
    return {
        phrase("%@\n%@", text,
               phrase("이런 자리의 파일은 이 Mac이 저절로 실행할 수 있어요. 그러면 에이전트가 묻지 않고 무엇이든 할 수 "
                      "있으니, 시킨 일이 아니면 거절해 주세요."))};
  }
  Words plain(const Action::AttachFile& it) const {
    return {phrase("%@ 이 Mac의 파일을 %@에 올리려고 해요.%@\n%@", who, placeName(step.at), why,
                   Base::joined(it.paths, "\n")),
            phrase("허용하면 plim가 이 파일을 그 페이지의 파일 칸에 직접 넣어요. 에이전트는 파일 내용을 읽지 않아요.")};
  }
  template <class Other>
  Words plain(const Other&) const {
    return {named()};
  }

  Words quits(const std::string& app) const { return {phrase("%@ %@ 앱을 종료하려고 해요.%@", who, app, why)}; }
  Phrase named() const { return phrase("%@ %@을(를) 하려고 해요.%@", who, Base::textOf(step.action.name()), why); }
  /// Keys, menu items and clicks are asked about where they end an application.
  Words input(const std::string& what) const {
    const Phrase text = step.at ? quits(step.at->text()).text : named();
    return {what.empty() ? text : phrase("%@\n%@", text, what)};
  }
};

/// The command may be allowed for good: it does one thing, the same each time.
bool canAlways(const Action& action) {
  const Action::Shell* shell = action.as<Action::Shell>();
  return shell && !PlimCore::carriesSecret(action) && CardWords::straight(shell->command) == shell->command &&
         shell->command.find_first_of(PlimCore::ShellAccess::joiners) == std::string::npos;
}

Phrase leavingLine(const PlimCore::VaultLeave& leave, const Action& action) {
  if (leave.hidden) {
    return phrase("%@은(는) 에이전트가 쓰지 못하게 둔 값인데, 쓰려고 해요. 허용하면 이번만 넣어요.", leave.name);
  }
  Phrase target = action.as<Action::SetClipboard>() ? phrase("클립보드에")
                  : action.as<Action::KeepSecret>() ? phrase("다른 비밀에")
                  : action.as<Action::Shell>()      ? phrase("셸 명령에")
                                                    : phrase("다른 곳의 칸에");
  return phrase("%@은(는) %@에 쓰려고 둔 값인데, %@ 쓰려고 해요. 허용하면 이번만 넣어요.", leave.name,
                Base::joined(leave.places, ", "), target);
}

/// A yes lets a hidden value out: to the agent, which reads what a command writes, to a site, or from its place.
bool letsValueOut(const CardStep& step) {
  const bool isOut = step.action.as<Action::Shell>() || (step.at && step.at->origin());
  return !step.leaving.empty() || step.fileHides || (isOut && PlimCore::carriesSecret(step.action));
}

bool turnsReading(char32_t point) {
  return (point >= 0x202A && point <= 0x202E) || (point >= 0x2066 && point <= 0x2069) || point == 0x200E ||
         point == 0x200F || point == 0x061C;
}

bool breaksLine(char32_t point) {
  return (point >= U'\n' && point <= U'\r') || point == 0x85 || point == 0x2028 || point == 0x2029;
}

/// What shows nothing.
bool isBlank(char32_t point) {
  constexpr char32_t others[] = {U' ',   U'\t',  0xA0,   0xAD,   0x115F, 0x1160, 0x1680, 0x202F,
                                 0x205F, 0x2060, 0x2800, 0x3000, 0x3164, 0xFEFF, 0xFFA0};
  return (point >= 0x2000 && point <= 0x200D) || std::ranges::find(others, point) != std::end(others);
}

/// The text without most of a long gap in it, below which what follows would be out of sight.
std::string withoutGaps(std::string_view text) {
  constexpr int mostBreaks = 2, mostBlanks = 64;
  std::string out;
  int breaks = 0, blanks = 0;
  for (size_t at = 0, from = 0; at < text.size(); from = at) {
    const char32_t point = Base::nextCodePoint(text, at);
    if (breaksLine(point)) {
      if (point == U'\r' && text.substr(at).starts_with('\n')) continue;
      if (++breaks > mostBreaks) continue;
      blanks = 0;
    } else if (isBlank(point)) {
      blanks += point == U'\t' ? 8 : 1;
      if (blanks > mostBlanks) continue;
    } else {
      breaks = blanks = 0;
    }
    out += text.substr(from, at - from);
  }
  return out;
}

void straightenValues(Phrase& phrase) {
  for (Phrase::Value& each : phrase.values) {
    if (auto* inner = std::get_if<Phrase>(&each.value)) {
      straightenValues(*inner);
    } else {
      auto& text = std::get<std::string>(each.value);
      text = CardWords::straight(std::move(text));
    }
  }
}

bool needsVault(const Action& action) {
  if (action.as<Action::MakePassword>()) return true;
  std::vector<SecretRef> refs = PlimCore::secretRefs(action);
  return std::any_of(refs.begin(), refs.end(), [](const SecretRef& ref) { return itemOf(ref).has_value(); });
}

}  // namespace

namespace CardWords {

const Phrase& secretNote() {
  static const Phrase note = phrase("가려진 값은 Mac에서 실행 직전에 넣어요. 에이전트와 이 폰은 값을 보지 못해요.");
  return note;
}

Phrase into(const Action& action, const std::optional<PlimCore::SignInPlace>& at) {
  if (action.as<Action::Type>()) return phrase("%@에서 지금 선택된 칸에", placeName(at));
  if (action.as<Action::SetClipboard>()) return phrase("다른 프로그램도 읽을 수 있는 클립보드에");
  if (action.as<Action::SetValue>()) return phrase("%@에서 에이전트가 고른 칸에", placeName(at));
  return phrase("%@(으)로", Base::textOf(action.name()));
}

void showSeen(PhoneCard& card, const Action& action, const PlimCore::SecretFilter& filter) {
  if (!action.as<Action::Shell>()) return;
  std::vector<std::string> lines;
  for (const SecretRef& ref : PlimCore::secretRefs(action)) {
    std::optional<std::string> value = filter.seenAs(ref);
    if (value) lines.push_back(ref.description() + " = " + straight(std::move(*value)));
  }
  if (lines.empty()) return;
  card.value = Base::joined(lines, "\n");
  card.note = phrase("에이전트가 보지 않고 쓰는 값이에요. 명령에 넣으면 무엇이 실행되는지 읽어 보세요.");
}

std::string straight(std::string text) {
  for (size_t at = 0, from = 0; at < text.size(); from = at) {
    const char32_t point = Base::nextCodePoint(text, at);
    if (!turnsReading(point)) continue;
    const std::string shown = fmt::format("\\u{{{:x}}}", static_cast<uint32_t>(point));
    text.replace(from, at - from, shown);
    at = from + shown.size();
  }
  return withoutGaps(text);
}

void straighten(PhoneCard& card) {
  straightenValues(card.text);
  for (Phrase& each : card.buttons) straightenValues(each);
  if (card.note) straightenValues(*card.note);
  for (auto* text : {&card.command, &card.said, &card.value, &card.shown, &card.who}) {
    if (*text) *text = straight(std::move(**text));
  }
}

PhoneCard card(int64_t id, const CardStep& step) {
  Words words = std::visit(WordsOf{step}, step.action.value);
  PhoneCard card{.id = id,
                 .text = std::move(words.text),
                 .buttons = {phrase("거절"), phrase("허용")},
                 .note = std::move(words.note),
                 .said = step.summary};
  if (auto* shell = step.action.as<Action::Shell>()) card.command = shell->command;
  card.answers = {{PlimCore::PromptAnswer::no, 0}, {PlimCore::PromptAnswer::yes, 1}};
  if (canAlways(step.action)) {
    card.buttons.push_back(phrase("항상 허용"));
    card.answers.emplace(PlimCore::PromptAnswer::always, 2);
  }
  // A value that the person keeps from agents is theirs to give, each time.
  const bool isPersons = std::ranges::any_of(step.leaving, &PlimCore::VaultLeave::hidden);
  if (!step.action.needsThePerson() && !isPersons) {
    card.auto_ = {letsValueOut(step) ? PlimCore::CardNeed::valueOut : PlimCore::CardNeed::yes, 1};
  }
  for (const PlimCore::VaultLeave& leave : step.leaving) {
    card.text = phrase("%@\n%@", card.text, leavingLine(leave, step.action));
  }
  if (step.fileHides) {
    card.text = phrase("%@\n%@", card.text, phrase("이 파일에는 에이전트에게 가려진 값이 들어 있어요."));
  }
  if (needsVault(step.action)) {
    for (size_t button = 1; button < card.buttons.size(); button++) card.vault.push_back(static_cast<int64_t>(button));
  }
  return card;
}

}  // namespace CardWords

std::optional<std::string> AgentCardText::said(std::string_view text, const PlimCore::SecretFilter& filter,
                                               int64_t limit) {
  std::string hidden = CardWords::straight(filter.hide(text, PlimCore::TextSource::summary));
  std::vector<std::string_view> lines = Base::lines(hidden);
  std::erase(lines, "");
  std::string joined = Base::joined(lines, " ");
  std::string_view line = Base::trimmedBlanks(joined);
  if (line.empty()) return std::nullopt;
  std::string_view start = Base::first(line, static_cast<size_t>(limit));
  return std::string(start) + (start.size() < line.size() ? "…" : "");
}

}  // namespace PlimMCP
