#include "PlimHost/VaultDesk/KeepForm.h"

#include <algorithm>
#include <map>

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Shared/WebOrigin.h"
#include "PlimCore/Vault/OneTimeSecret.h"

namespace plim_host {

using PlimCore::SecretRef;
using PlimProtocol::KeepLogin;
using PlimProtocol::KeepPlace;
using PlimProtocol::KeepValue;
using PlimWords::Lang;
using PlimWords::phrase;
using Kind = KeepTyped::Kind;

namespace {

std::string nameOf(const KeepTyped& typed) { return Base::lower(Base::trimmedBlanks(typed.name)); }

/// Commas and blanks part them.
std::vector<std::string> sitesOf(const KeepTyped& typed) {
  std::vector<std::string> sites;
  const std::string blanks = Base::replaced(typed.sites, ",", " ");
  for (const std::string_view each : Base::words(blanks)) sites.emplace_back(each);
  return sites;
}

class Form : public KeepForm {
 public:
  Form(Lang lang, Keep keep) : lang_(lang), keep_(std::move(keep)) {}

  std::string text(const char* korean) const override { return say(PlimWords::phraseOf(korean), lang_); }

  Hints hints(const KeepTyped& typed) const override {
    const std::string name = nameOf(typed);
    const bool isLogin = typed.kind == Kind::login, isNamed = SecretRef::isName(name);
    Hints hints{.name = {nameHint(name, isNamed), !name.empty() && !isNamed}};
    if (typed.kind == Kind::note) {
      if (isNamed && !kept.contains(name)) hints.name = {};  // agents do not use it
      hints.isReady = isNamed && !typed.note.empty();
      return hints;
    }
    const size_t length = Base::characters(typed.value);
    hints.value.text = length > 0 ? said(phrase("%@자", length))
                                  : text(isNew ? "화면에는 점으로만 보여요" : "비워 두면 지금 암호를 그대로 둬요");
    hints.isReady = isNamed && (length > 0 || !isNew);
    if (isLogin) addLogin(hints, typed);
    return hints;
  }

  VaultCommand keeping(const KeepTyped& typed) const override {
    KeepValue value = valueOf(typed);
    VaultCommand command{.title = button};
    value.replace = !isNew || kept.contains(value.name);
    if (!isNew) value.edit = true;
    if (isNew && value.replace) {
      command.question = {
          {said(phrase("'%@'은 이미 있어요. 새 값으로 덮어쓸까요? 이전 값은 되돌릴 수 없어요", value.name)),
           text("덮어쓰기")}};
    }
    if (!isNew && value.note && value.value == first.note) {
      command.run = [](const Reply& reply) { reply({}); };  // nothing changed
    } else {
      command.run = [keep = keep_, value = std::move(value)](const Reply& reply) { keep(value, reply); };
    }
    return command;
  }

  /// Takes over what a login is until it is changed.
  void fill(const std::string& name, const KeepLogin& login) {
    first = {.kind = Kind::login, .name = name, .account = login.account};
    std::vector<std::string> sites;
    for (const KeepPlace& place : login.places) {
      if (const auto* app = std::get_if<KeepPlace::App>(&place.value)) {
        apps_.push_back(*app);
      } else {
        const auto& site = std::get<KeepPlace::Site>(place.value);
        sites.push_back(site.address);
        hostOnly_[site.address] = site.thisHostOnly;
      }
    }
    first.sites = Base::joined(sites, ", ");
    const auto isOnly = [](const auto& each) { return each.second; };
    if (std::ranges::any_of(hostOnly_, isOnly)) {
      first.thisHostOnly = std::ranges::all_of(hostOnly_, isOnly) ? std::optional(true) : std::nullopt;
    }
    mayDropOneTime = login.hasOneTime.value_or(false);
  }

  std::set<std::string> kept;

 private:
  std::string said(const PlimWords::Phrase& phrase) const { return say(phrase, lang_); }

  std::string nameHint(const std::string& name, bool isNamed) const {
    if (name.empty()) return said(phrase("영문 소문자·숫자·- _ . 로 %@자까지", SecretRef::maxName));
    if (!isNamed) return text("영문 소문자·숫자·- _ . 만, 소문자나 숫자로 시작해요");
    if (kept.contains(name)) return text("이미 있는 이름이에요. 넣으면 덮어써요");
    return said(phrase("에이전트가 쓰는 이름 %@", SecretRef{SecretRef::Kind::named, name}.description()));
  }

  void addLogin(Hints& hints, const KeepTyped& typed) const {
    std::vector<std::string> unreadable = sitesOf(typed);
    std::erase_if(unreadable, [](const std::string& each) { return PlimCore::WebOrigin::of(each).has_value(); });
    hints.sites = {unreadable.empty()
                       ? text("example.com이면 login.example.com에서도 써요")
                       : said(phrase("사이트 주소로 읽을 수 없어요: %@", Base::joined(unreadable, ", "))),
                   !unreadable.empty()};

    const std::string_view oneTime = Base::trimmed(typed.oneTime);
    const bool isReadable = typed.dropsOneTime || oneTime.empty() || PlimCore::OneTimeSecret::of(oneTime);
    if (!isReadable) {
      hints.oneTime = {text("2FA 비밀로 읽을 수 없어요"), true};
    } else if (typed.dropsOneTime) {
      hints.oneTime.text = text("바꾸면 2FA 코드를 더 만들지 않아요");
    } else {
      const bool stays = !isNew && oneTime.empty() && mayDropOneTime;
      hints.oneTime.text =
          text(stays ? "비워 두면 지금 2FA 비밀을 그대로 둬요" : "2FA를 켤 때 QR 코드 아래 보이는 비밀이에요");
    }
    hints.isReady = hints.isReady && !Base::trimmed(typed.account).empty() && isReadable && unreadable.empty();
  }

  KeepValue valueOf(const KeepTyped& typed) const {
    KeepValue value{.name = nameOf(typed), .value = typed.value};
    if (typed.kind == Kind::note) {
      value.value = typed.note;
      value.note = true;
    }
    if (typed.kind != Kind::login) return value;
    KeepLogin login{std::string(Base::trimmed(typed.account)), {}, {}};
    for (const std::string& site : sitesOf(typed)) {
      const auto before = hostOnly_.find(site);
      const bool asBefore = before != hostOnly_.end() && before->second;
      login.places.push_back({KeepPlace::Site{site, typed.thisHostOnly.value_or(asBefore)}});
    }
    for (const KeepPlace::App& app : apps_) login.places.push_back({app});
    value.login = std::move(login);
    const std::string_view oneTime = Base::trimmed(typed.oneTime);
    if (typed.dropsOneTime) {
      value.oneTime = "";
    } else if (!oneTime.empty()) {
      value.oneTime = oneTime;
    }
    return value;
  }

  const Lang lang_;
  const Keep keep_;
  std::map<std::string, bool> hostOnly_;  // of a login's sites as they are
  std::vector<KeepPlace::App> apps_;      // which the form does not show
};

}  // namespace

std::shared_ptr<const KeepForm> KeepForm::ofNew(const PlimProtocol::HostOption::Choice& button,
                                                std::set<std::string> kept, Lang lang, Keep keep) {
  auto form = std::make_shared<Form>(lang, std::move(keep));
  form->title = button.title;
  form->details = button.detail.value_or("");
  form->button = form->text("금고에 넣기");
  form->kept = std::move(kept);
  return form;
}

std::shared_ptr<const KeepForm> KeepForm::ofLogin(const std::string& name, const KeepLogin& login, Lang lang,
                                                  Keep keep) {
  auto form = std::make_shared<Form>(lang, std::move(keep));
  const bool fromValue = login.account.empty();
  form->title = say(fromValue ? phrase("%@ 로그인으로 바꾸기", name) : phrase("%@ 고치기", name), lang);
  if (fromValue) form->details = form->text("아이디와 쓰는 사이트를 넣어요. 암호를 비워 두면 지금 값을 암호로 써요");
  form->button = form->text("바꾸기");
  form->isNew = false;
  form->fill(name, login);
  return form;
}

std::shared_ptr<const KeepForm> KeepForm::ofNote(const std::string& name, const std::string& text, Lang lang,
                                                 Keep keep) {
  auto form = std::make_shared<Form>(lang, std::move(keep));
  form->title = name;
  form->details = form->text("메모는 사람만 봐요. 에이전트에게는 이름도 보이지 않아요");
  form->button = form->text("바꾸기");
  form->isNew = false;
  form->first = {.kind = Kind::note, .name = name, .note = text};
  return form;
}

}  // namespace plim_host
