#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultMatch.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimMCP/Acting/PasswordCheck.h"
#include "PlimMCP/Approval/CardWords.h"
#include "PlimMCP/Approval/PersonDesk.h"
#include "PlimMCP/PersonSteps/Asking.h"
#include "PlimMCP/PersonSteps/GivenValue.h"
#include "PlimMCP/PersonSteps/PersonSteps.h"
#include "PlimMCP/Runner/Observer.h"
#include "PlimMCP/Tools/ToolArguments.h"
#include "PlimMCP/Vault/KeyReach.h"

namespace PlimMCP {

using PlimCore::Action;
using PlimCore::KeptSecret;
using PlimCore::PersonInput;
using PlimCore::SecretRef;
using PlimCore::SignInPlace;
using PlimWords::Phrase;
using PlimWords::phrase;

namespace {

/// What the agent asks for.
struct Wish {
  GivenField field;
  PersonInput what;
  std::optional<std::string> label;    ///< what the field asks
  std::optional<std::string> account;  ///< that the value belongs to
  std::optional<std::string> keepAs;
  std::optional<std::string> why;
};

PersonInput inputOf(const std::string& word) {
  if (std::optional<PersonInput> what = Base::fromText<PersonInput>(word)) return *what;
  std::vector<std::string_view> words;
  for (const auto& [each, text] : textsOf(PersonInput())) words.push_back(text);
  throw ArgumentError("what is one of " + Base::joined(words, ", "));
}

Wish read(const JSON::Object& arguments) {
  const std::string app = ToolArguments::string("app", arguments);
  const std::optional<std::string> element = ToolArguments::field(arguments);
  Wish wish{{app, element}, inputOf(ToolArguments::string("what", arguments)), {}, {}, {}, {}};
  wish.label = ToolArguments::optionalString("label", arguments);
  wish.account = ToolArguments::optionalString("account", arguments);
  wish.keepAs = ToolArguments::optionalString("keep_as", arguments);
  if (wish.keepAs && !SecretRef::isName(*wish.keepAs)) {
    throw ArgumentError("keep_as is a vault name: lower-case letters, digits, '.', '_' and '-'");
  }
  if (wish.what == PersonInput::text && !wish.label) {
    throw ArgumentError("what text needs label: what the field asks, for the person's card");
  }
  if (auto why = arguments.textAt("why")) wish.why = std::move(*why);
  return wish;
}

std::string reference(const std::string& name) { return SecretRef{SecretRef::Kind::named, name}.description(); }

/// The name for a value that the person lets the vault keep; missing for one that is never kept.
std::optional<std::string> nameFor(const Wish& wish, const SignInPlace& at) {
  if (wish.keepAs) return wish.keepAs;
  if (wish.what == PersonInput::password) return PlimCore::PersonInputs::name(at);
  if (wish.what == PersonInput::account) return PlimCore::PersonInputs::name(at) + "-account";
  return PlimCore::PersonInputs::keptName(wish.what);
}

/// The logins of the place that the agent may use.
std::vector<const PlimCore::VaultItem*> loginsAt(const SignInPlace& at, const std::vector<KeptSecret>& items,
                                                 const CoreRunner& runner, const Caller& caller) {
  const auto& suffixes = PlimCore::PublicSuffixes::standard();
  std::vector<const PlimCore::VaultItem*> logins;
  for (const KeptSecret& each : items) {
    if (each.item.kind.login() && PlimCore::VaultMatch::fits(each.item, at, suffixes) && mayUse(each, runner, caller)) {
      logins.push_back(&each.item);
    }
  }
  return logins;
}

/// The person is not asked for a password that is kept and was not refused, nor for one that would land elsewhere.
void checkPassword(const Wish& wish, const SignInPlace& at, const std::vector<KeptSecret>& items, CoreRunner& runner,
                   const Caller& caller) {
  std::vector<std::string> logins;
  for (const PlimCore::VaultItem* each : loginsAt(at, items, runner, caller)) {
    if (!each->refused) logins.push_back(each->name);
  }
  if (!logins.empty()) {
    throw ToolFailure("use_sign_in",
                      fmt::format("the vault keeps a login for {} ({}): call sign_in with the password field focused; "
                                  "the person picks it and only the password goes in",
                                  at.text(), Base::joined(logins, ", ")));
  }
  const bool isElsewhere = wish.field.element
                               ? showsItsText(runner, *wish.field.element, wish.field.app)
                               : runner.observer && runner.observer->passwordFocused(wish.field.app) == false;
  if (isElsewhere) {
    throw ToolFailure("no_password_field",
                      "that field is not a password field, so a password does not go there; click the password "
                      "field, or pass element from observe");
  }
}

/// The same for any other value.
void checkValue(const Wish& wish, const std::optional<std::string>& name, const std::vector<KeptSecret>& items,
                CoreRunner& runner, const Caller& caller) {
  const KeptSecret* kept = name ? PlimCore::current(items, *name) : nullptr;
  if (kept && mayUse(*kept, runner, caller)) {
    throw ToolFailure("use_vault",
                      fmt::format("the vault keeps {}: type {} into the field instead", *name, reference(*name)));
  }
  wish.field.check(runner, "the value");
}

// The card.

Phrase asking(PersonInput what, const std::string& place, const Phrase& who) {
  switch (what) {
    case PersonInput::account:
      return phrase("%@ %@에 넣을 아이디를 물어요.", who, place);
    case PersonInput::password:
      return phrase("%@ %@의 비밀번호를 물어요. 넣어 주시면 이 Mac이 칸에 넣어요.", who, place);
    case PersonInput::email:
      return phrase("%@ %@에 넣을 이메일을 물어요.", who, place);
    case PersonInput::phone:
      return phrase("%@ %@에 넣을 전화번호를 물어요.", who, place);
    case PersonInput::name:
      return phrase("%@ %@에 넣을 이름을 물어요.", who, place);
    case PersonInput::text:
      break;
  }
  return phrase("%@ %@에 넣을 값을 물어요. 무엇인지는 아래 에이전트의 말에 있어요.", who, place);
}

/// A question to the person with what its buttons stand for.
struct Card {
  PersonDesk::Question question;
  std::optional<int64_t> byHand = {};  ///< the button of a person who fills the field in themselves
  std::optional<int64_t> keeps = {};   ///< the one that also keeps the value
};

Card cardFor(const Wish& wish, const std::string& place, bool mayKeep, const CoreRunner& runner, const Caller& caller) {
  Card card;
  std::vector<Phrase>& buttons = card.question.buttons;
  buttons.push_back(phrase("거절"));
  if (!PlimCore::PlimBrowser::names(wish.field.app)) {
    card.byHand = buttons.size();
    buttons.push_back(phrase("직접 할게요"));
  }
  card.question.primary = buttons.size();
  buttons.push_back(phrase("넣기만"));
  if (mayKeep) {
    card.keeps = buttons.size();
    buttons.push_back(phrase("넣고 금고에 저장"));
  }

  std::vector<std::string> words;
  for (const auto& each : {wish.label, wish.why}) {
    if (each && !each->empty()) words.push_back(*each);
  }
  card.question.key = Asking::key(runner, caller, wish.field.app,
                                  fmt::format("input {} {} {} {}", Base::textOf(wish.what), place,
                                              wish.label.value_or(""), wish.account.value_or("")));
  card.question.text = asking(wish.what, place, Asking::who(runner));
  card.question.note = phrase("값은 이 Mac이 칸에 넣고, 에이전트에게는 보내지 않아요.");
  card.question.said = AgentCardText::said(Base::joined(words, " · "), runner.filter, runner.policy.agentWhyChars);
  card.question.field = PlimCore::CardField::input(wish.what);
  return card;
}

std::string freeName(const std::string& name, const std::vector<KeptSecret>& items) {
  std::set<std::string> taken;
  for (const KeptSecret& each : items) taken.insert(each.name());
  return PlimCore::PersonInputs::free(name, taken);
}

/// The login whose refused password a new one takes the place of: the last refused of that account, if it is known.
const PlimCore::VaultItem* refusedLogin(const std::vector<const PlimCore::VaultItem*>& logins,
                                        const std::optional<std::string>& account) {
  const PlimCore::VaultItem* last = nullptr;
  for (const PlimCore::VaultItem* each : logins) {
    const std::string& its = each->kind.login()->account;
    const bool isIts = !account || its.empty() || Base::sameIgnoringCase(Base::trimmed(its), Base::trimmed(*account));
    if (each->refused && isIts && (!last || last->refused->at < each->refused->at)) last = each;
  }
  return last;
}

/// Keeps the value in the vault, as the password of the login that was refused, or under a name that is free by now:
/// others kept theirs while the person typed. Whatever goes wrong is told; the value is in the field all the same.
void keep(JSON::Object& answer, const std::string& wanted, const std::string& value, const Wish& wish,
          const SignInPlace& at, CoreRunner& runner, const Caller& caller) {
  try {
    std::optional<std::string> account = wish.account;
    if (account) {
      account = holderOf(runner, "value")
                    .account(*account, PlimCore::SecretUse::agent(at, runner.door, caller.client, false));
    }
    const double now = runner.wall.since1970();
    const PlimCore::VaultValue stored{.main = value, .changed = now};
    answer["kept"] = reference(runner.vault->asOne([&](PlimCore::SecretStore& vault) {
      const std::vector<KeptSecret> items = vault.items();
      const bool isPassword = wish.what == PersonInput::password;
      if (const auto* login = isPassword ? refusedLogin(loginsAt(at, items, runner, caller), account) : nullptr) {
        change(vault, *login, value, {}, runner.policy, now);
        return login->name;
      }
      const std::string name = freeName(wanted, items);
      vault.keep(stored.stored(), PlimCore::PersonInputs::item(wish.what, name, at, account));
      return name;
    }));
  } catch (const std::exception& error) {
    answer["not_kept"] = std::string("the value went in, but the vault did not keep it: ") + error.what();
  }
}

SignInPlace placeOf(const Wish& wish, CoreRunner& runner, const Caller& caller) {
  return Asking::placeOf(runner, caller, wish.field.entering(""), wish.field.app,
                         "plim could not tell which site or app the field is on; focus it, or pass element from "
                         "observe");
}

std::string valueOf(const PersonDesk::Answer& said, const Wish& wish, const PlimCore::ToolPolicy& policy) {
  if (said.text) {
    if (auto value = PlimCore::PersonInputs::value(wish.what, *said.text, policy)) return *value;
  }
  throw ToolFailure("bad_value", fmt::format("what the person gave is empty, has a line break or is over {} "
                                             "characters, so nothing went in; hand_over with kind input again",
                                             policy.givenTextMaxChars));
}

}  // namespace

ToolResult handOverInput(CoreRunner& runner, const Call& call) {
  if (!runner.desk || !runner.vault) throw ToolFailure("failed", "this computer cannot ask the person");
  Wish wish = read(call.arguments);
  const SignInPlace at = placeOf(wish, runner, call.caller);
  const std::vector<KeptSecret> items = Asking::items(runner);
  const std::optional<std::string> name = nameFor(wish, at);
  const bool password = wish.what == PersonInput::password;
  if (password) {
    checkPassword(wish, at, items, runner, call.caller);
  } else {
    checkValue(wish, name, items, runner, call.caller);
  }

  wish.field.noteFocus(runner);
  const Card card = cardFor(wish, at.text(), name.has_value(), runner, call.caller);
  const PersonDesk::Answer said = runner.desk->ask(card.question);
  const Asking::Refusals refusals = Asking::Refusals::handOver(runner.policy);
  const int64_t button = Asking::pressed(said.picked, refusals);
  if (button == card.byHand) return enteredByHand(at.text());
  if (button != card.question.primary && button != card.keeps) Asking::declined(refusals);
  const std::string value = valueOf(said, wish, runner.policy);

  const ToolResult typed = enterGiven(runner, call.caller, "hand_over.input", wish.field, value, at);
  if (typed.isError) return typed;
  JSON::Object answer = typed.members();
  answer["entered"] = Base::textOf(wish.what);
  answer["at"] = at.text();
  if (button == card.keeps) keep(answer, *name, value, wish, at, runner, call.caller);
  answer["next"] = password ? "the person's password is in; press the page's button, then observe"
                            : "the value is in; go on with the form";
  return {.structured = std::move(answer)};
}

}  // namespace PlimMCP
