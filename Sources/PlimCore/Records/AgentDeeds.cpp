#include "PlimCore/Records/AgentDeeds.h"

#include <algorithm>
#include <set>

#include "Base/ByKind.h"
#include "Base/Text/Text.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Records/AgentWords.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

BASE_FIELDS(AgentAsk) {
  field("name", it.name);
  field("subject", it.subject);
  field("door", it.door);
  field("client", it.client);
}

BASE_FIELDS(AgentDeed) {
  field("at", it.at);
  field("ask", it.ask);
  field("summary", it.summary);
  field("outcome", it.outcome);
}

namespace {

using Subject = std::optional<std::string>;

/// The vault item that the reference names; none for a value that only has an id.
Subject vaultName(const SecretRef& ref) {
  bool byID = ref.kind == SecretRef::Kind::seen || ref.kind == SecretRef::Kind::given;
  return byID ? std::nullopt : Subject(ref.text);
}

/// The vault items that the action's texts name, each once.
Subject vaultNames(const Action& action) {
  Action::Names names;
  for (const SecretRef& ref : secretRefs(action)) {
    Subject name = vaultName(ref);
    if (name && std::ranges::find(names, *name) == names.end()) names.push_back(*name);
  }
  return names.empty() ? std::nullopt : Subject(Base::joined(names, ", "));
}

std::string keys(const std::initializer_list<const Action::Groups*>& maps) {
  std::set<std::string> names;
  for (const Action::Groups* map : maps) {
    for (const auto& [name, items] : *map) names.insert(name);
  }
  return Base::joined(Action::Names(names.begin(), names.end()), ", ");
}

struct SubjectOf {
  const Action& action;

  Subject operator()(const Action::OpenApp& it) const { return it.bundleID; }
  Subject operator()(const Action::FocusApp& it) const { return it.bundleID; }
  Subject operator()(const Action::QuitApp& it) const { return it.bundleID; }
  Subject operator()(const Action::OpenURL& it) const { return it.url; }
  Subject operator()(const Action::Menu& it) const { return Base::joined(it.path, " > "); }
  Subject operator()(const Action::Shell& it) const { return it.command; }
  Subject operator()(const Action::PullFile& it) const { return it.path; }
  Subject operator()(const Action::PushFile& it) const { return it.path; }
  Subject operator()(const Action::AttachFile& it) const { return Base::joined(it.paths, ", "); }
  Subject operator()(const Action::KeepSecret& it) const { return it.name; }
  Subject operator()(const Action::KeepFile& it) const { return it.name; }
  Subject operator()(const Action::MakePassword& it) const { return it.name + (it.previous ? " previous" : ""); }
  Subject operator()(const Action::ForgetSecret& it) const { return it.name; }
  Subject operator()(const Action::GiveBackSecrets& it) const { return Base::joined(it.names, ", "); }
  Subject operator()(const Action::TakeSecrets& it) const { return keys({&it.items}); }
  Subject operator()(const Action::GroupSecrets& it) const { return keys({&it.groups, &it.leaving}); }
  Subject operator()(const Action::SetKeyNames& it) const { return it.agent + (it.on ? " on" : " off"); }
  Subject operator()(const Action::SetPlain& it) const {
    return Base::joined(it.names, ", ") + (it.on ? " plain" : " secret");
  }
  Subject operator()(const Action::AnswerPrompt& it) const {
    std::vector<SecretRef> refs = secretRefs(action);
    Subject name = refs.empty() ? std::nullopt : vaultName(refs.front());
    return name ? it.button + ", " + *name : it.button;
  }
  Subject operator()(const Action::Type&) const { return vaultNames(action); }
  Subject operator()(const Action::SetClipboard&) const { return vaultNames(action); }
  Subject operator()(const Action::SetValue&) const { return vaultNames(action); }
  /// Letters that are typed are never told.
  Subject operator()(const Action::Key& it) const {
    const std::set<std::string>& held = it.combo.modifiers;
    const bool isTyped =
        Base::characters(it.combo.key) == 1 && (held.empty() || held == std::set<std::string>{"shift"});
    if (isTyped) return std::nullopt;
    Action::Names keys(held.begin(), held.end());
    keys.push_back(it.combo.key);
    return Base::joined(keys, "+");
  }
  Subject operator()(const Base::OneOf<Action::Click, Action::Scroll, Action::Drag, Action::Hover, Action::Desktop,
                                       Action::Window> auto&) const {
    return std::nullopt;
  }
};

std::vector<AgentDeed> sorted(std::vector<AgentDeed> deeds) {
  std::ranges::stable_sort(deeds, std::greater(), &AgentDeed::at);
  return deeds;
}

}  // namespace

std::optional<AgentAsk> AgentAsk::of(const Action& action, const Actor& by, const SecretFilter& filter) {
  if (!by.isAgent()) return std::nullopt;
  std::optional<std::string> subject = subjectOf(action);
  const AgentAsk::Pressed* pressed = AgentAsk::pressed.get();
  const bool isClick = action.as<Action::Click>();
  if (pressed && isClick && !pressed->element.empty()) subject = pressed->element;
  if (pressed && subject && !pressed->app.empty() && (isClick || action.as<Action::Key>())) {
    *subject += " (" + pressed->app + ")";
  }
  if (subject) {
    const size_t most = static_cast<size_t>(CorePolicy::standard().callAboutChars);
    subject = AgentCall::shortText(filter.hide(*subject, TextSource::summary), most);
  }
  return AgentAsk{std::string(Base::textOf(action.name())), std::move(subject), *by.door(), by.client()};
}

std::optional<std::string> AgentAsk::subjectOf(const Action& action) {
  return std::visit(SubjectOf{action}, action.value);
}

std::string AgentAsk::said(PlimWords::Lang lang) const {
  std::optional<std::string> look = AgentWords::read(name, lang);
  return look ? *look : AgentWords::action(name, lang);
}

AgentDeed::Outcome AgentDeed::outcomeOf(const Admission& admission, bool failed) {
  using Base::OneOf;
  return std::visit(
      Base::ByKind{
          [&](const Admission::Allow&) { return failed ? Outcome::failed : Outcome::done; },
          [](const Admission::NotApproved&) { return Outcome::declined; },
          [](const OneOf<Admission::Denied, Admission::BrowserRefused> auto&) { return Outcome::refused; },
          [](const OneOf<Admission::PausedForHuman, Admission::ScreenBusy> auto&) { return Outcome::waited; },
          [](const OneOf<Admission::NeedsConfirmation, Admission::StillAsking> auto&) { return Outcome::asking; }},
      admission.value);
}

bool AgentDeed::blocked() const {
  return outcome == Outcome::failed || outcome == Outcome::declined || outcome == Outcome::refused;
}

AgentDeeds::AgentDeeds(size_t kept, const Base::WallClock& clock, const SecretFilter& filter,
                       std::vector<AgentDeed> saved, Save save)
    : clock_(clock), filter_(filter), kept_(kept), log_(kept, sorted(std::move(saved)), std::move(save)) {}

bool AgentDeeds::mayHaveWorked(double at) const {
  constexpr double moment = 60;  // a program may save later, and a deed is noted once it is done
  const std::vector<AgentDeed> all = log_.all();
  if (all.size() >= kept_ && at < all.back().at) return true;
  return std::ranges::any_of(all, [&](const AgentDeed& each) {
    return each.outcome == AgentDeed::Outcome::done && std::abs(each.at - at) < moment;
  });
}

void AgentDeeds::record(const Action& action, const Actor& by, std::optional<std::string> summary,
                        const Admission& admission, bool failed) {
  std::optional<AgentAsk> ask = AgentAsk::of(action, by, filter_);
  if (!ask) return;
  log_.add({clock_.since1970(), std::move(*ask), std::move(summary), AgentDeed::outcomeOf(admission, failed)});
}

void AgentDeeds::read(std::string tool, AgentDoor door, std::optional<std::string> client) {
  log_.add({clock_.since1970(),
            {std::move(tool), std::nullopt, door, std::move(client)},
            std::nullopt,
            AgentDeed::Outcome::read});
}

}  // namespace PlimCore
