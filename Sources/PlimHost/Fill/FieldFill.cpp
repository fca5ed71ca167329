#include "PlimHost/Fill/FieldFill.h"

#include <algorithm>

#include "Base/Text/Coding.h"
#include "Base/Threads/Within.h"
#include "PlimCore/Actions/KeyCombo.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/SignIn/FocusedInput.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultGate.h"
#include "PlimFill/Fill/AutoFillList.h"
#include "PlimHost/Input/InputPoster.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/ElementActs.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/Typing.h"

namespace plim_host {
namespace {

using PlimCore::KeptSecret;
using PlimCore::SecretRef;
using PlimProtocol::FillTarget;
using PlimWords::Lang;
using PlimWords::phrase;
using PlimWords::Phrase;
using PlimWords::whyOf;

constexpr double longestMove = 1, nextLook = 0.02;  // of the keyboard to the next field, in seconds

bool isSecure(const FocusedField& field) {
  return PlimCore::fieldFocusOf(field.role, field.subrole) == PlimCore::FieldFocus::password;
}

/// As the person reads it.
Phrase nameOf(const FocusedField& field) {
  return field.label ? phrase("%@의 '%@' 칸", field.app, *field.label) : phrase("%@의 칸", field.app);
}

Phrase locked() { return phrase("금고가 잠겨 있어요. Face ID로 연 다음 다시 골라 주세요"); }

Phrase moved() { return phrase("그사이 포커스가 바뀌었어요. 넣을 칸을 다시 확인해 주세요"); }

std::optional<Phrase> refusalOf(const FocusedField& field) {
  if (field.isAgents)
    return phrase("에이전트가 실행했을 수 있는 프로그램이라 넣지 않아요. 그 프로그램이 값을 읽을 수 있어요");
  return PlimCore::fillRefusal(field.role, field.subrole);
}

}  // namespace

Phrase FieldFill::unread(const std::exception& error) const {
  return phrase("금고를 읽지 못했어요 (%@): %@", services_.vault.place(), whyOf(error));
}

FillTarget FieldFill::target(Lang lang) const {
  const std::optional<FocusedField> field = focusedField(services_.reader, std::nullopt);
  FillTarget target;
  if (field) target.app = field->app;
  std::vector<KeptSecret> items;
  try {
    items = services_.vault.items();
  } catch (const std::exception& error) {
    target.refusal = say(unread(error), lang);
    target.logins.emplace();
    return target;
  }
  for (const KeptSecret& each : items) {
    if (!each.item.kind.passkey()) target.names.push_back(each.name());
  }
  const std::optional<Phrase> refusal = field ? refusalOf(*field) : PlimCore::fillRefusal(std::nullopt, std::nullopt);
  if (refusal) target.refusal = say(*refusal, lang);
  target.logins.emplace();
  if (!services_.gate.isOpen()) target.locked = true;
  if (!field) return target;
  target.field = field->label;
  target.secure = isSecure(*field);
  target.mark = field->mark;
  if (const std::optional<PlimCore::SignInPlace> place = field->place()) {
    target.place = place->text();
    for (const auto& each : PlimFill::logins(*place, items, PlimCore::PublicSuffixes::standard())) {
      if (const auto* login = each.kept.item.kind.login()) {
        target.logins->push_back({each.kept.name(), login->account, each.fit.downgraded});
      }
    }
  }
  return target;
}

FillTarget FieldFill::fill(const PlimProtocol::FillValue& pick, const std::string& device, Lang lang) {
  Done done{locked()};
  if (services_.gate.isOpen()) {
    Base::Monitor::Hold hold(filling_);
    done = put(pick, device);
  }
  FillTarget after = target(lang);
  after.said = say(done.said, lang);
  after.filled = done.filled;
  return after;
}

FieldFill::Done FieldFill::put(const PlimProtocol::FillValue& pick, const std::string& device) {
  if (!SecretRef::isName(pick.name)) return {phrase("금고에 없는 이름이에요")};
  std::optional<FocusedField> field = focusedField(services_.reader, std::nullopt);
  if (!field || field->mark != pick.mark) return {moved()};
  if (const auto refusal = refusalOf(*field)) return {*refusal};
  if (!isSecure(*field)) field = triedField();
  if (!field || !field->mark.starts_with(pick.mark)) return {moved()};
  if (pick.signIn.value_or(false) && !isSecure(*field)) return signIn(pick, *field, device);
  if (const auto failure = putValue(pick.name, *field)) {
    services_.log("fill: " + pick.name + " not put into " + field->app + " by " + device);
    return {*failure};
  }
  services_.log("fill: " + pick.name + " into " + field->app + " by " + device);
  return {phrase("'%@'을 %@에 넣었어요", pick.name, nameOf(*field)), true};
}

FieldFill::Done FieldFill::signIn(const PlimProtocol::FillValue& pick, const FocusedField& from,
                                  const std::string& device) {
  std::vector<KeptSecret> items;
  try {
    items = services_.vault.items();
  } catch (const std::exception& error) {
    return {unread(error)};
  }
  const KeptSecret* kept = PlimCore::current(items, pick.name);
  const auto* login = kept ? kept->item.kind.login() : nullptr;
  if (!login) return {phrase("'%@'은 로그인이 아니에요", pick.name)};
  if (const auto failure = enter(login->account, from, true)) return {phrase("아이디를 넣지 못했어요: %@", *failure)};
  try {
    services_.input.press({"tab"});
  } catch (const std::exception& error) {
    return {phrase("아이디를 넣었어요. 암호 칸으로 옮기지 못했어요: %@", whyOf(error)), true};
  }
  std::optional<FocusedField> next;
  Base::within(longestMove, nextLook, [&] {
    next = focusedField(services_.reader, std::nullopt);
    return next && next->mark != from.mark;
  });
  if (next && !isSecure(*next)) next = triedField();
  // The page or the person may have gone elsewhere meanwhile.
  if (!next || !isSecure(*next) || next->bundle != from.bundle || next->app != from.app ||
      next->place() != from.place()) {
    services_.log("fill: " + pick.name + " account into " + from.app + " by " + device +
                  ", no password field after it");
    return {phrase("아이디를 넣었어요. 다음 칸이 암호 칸이 아니라 암호는 넣지 않았어요"), true};
  }
  if (const auto failure = putValue(pick.name, *next)) return {phrase("아이디를 넣었어요. %@", *failure), true};
  services_.log("fill: " + pick.name + " signed in on " + from.app + " by " + device);
  return {phrase("'%@'의 아이디와 암호를 %@에 넣었어요. 보내기는 직접 눌러 주세요", pick.name, from.app), true};
}

std::optional<FocusedField> FieldFill::triedField() {
  if (const auto element = focusedElement(services_.reader, std::nullopt))
    services_.reader.accessibility().tryLetter(*element);
  return focusedField(services_.reader, std::nullopt);
}

std::optional<Phrase> FieldFill::putValue(const std::string& name, const FocusedField& into) {
  std::string value;
  try {
    value = PlimFill::AutoFillList::personPart(services_.filter, {SecretRef::Kind::named, name});
  } catch (const PlimCore::SecretUnknown&) {
    return phrase("'%@'은 금고에 없어요", name);
  } catch (const PlimCore::VaultLocked&) {  // since the person picked it
    return locked();
  } catch (const std::exception& error) {
    return unread(error);
  }
  const std::optional<Phrase> failure = enter(value, into, isSecure(into));
  Base::wipe(value);
  return failure ? std::optional(phrase("'%@'을 넣지 못했어요: %@", name, *failure)) : std::nullopt;
}

std::optional<Phrase> FieldFill::enter(const std::string& text, const FocusedField& into, bool isAll) {
  const std::optional<FocusedField> now = focusedField(services_.reader, std::nullopt);
  if (!now || now->mark != into.mark) return moved();
  try {
    // What a document holds is no earlier value.
    const bool replaces = isAll && now->role != "AXTextArea" && now->held.value_or(0) != 0;
    if (replaces) {
      const auto field = focusedElement(services_.reader, std::nullopt);
      if (!field || !selectAll(services_.reader, *field)) services_.input.press({"a", {"cmd"}});
    }
    // Some fields fill themselves again when they are empty for a moment, as they are between two texts without keys.
    if (replaces || !insert(services_.reader, text, 0)) services_.input.type(text);
    return std::nullopt;
  } catch (const std::exception& error) {
    return whyOf(error);
  }
}

PlimProtocol::NoteText FieldFill::note(const std::string& name, const std::string& device, Lang lang) const {
  PlimProtocol::NoteText answer{.name = name};
  try {
    const std::vector<KeptSecret> items = services_.vault.items();
    const KeptSecret* kept = PlimCore::current(items, name);
    if (SecretRef::isName(name) && kept && kept->item.kind.isNote()) {
      answer.text = PlimFill::AutoFillList::personPart(services_.filter, {SecretRef::Kind::named, name});
    } else {
      answer.refusal = say(phrase("'%@' 메모가 금고에 없어요", name), lang);
    }
  } catch (const std::exception& error) {
    answer.refusal = say(unread(error), lang);
  }
  services_.log("vault: note " + (SecretRef::isName(name) ? name : "?") + (answer.text ? " " : " not ") + "sent to " +
                device);
  return answer;
}

}  // namespace plim_host
