#include "plim-host/Devices/Pushes.h"

#include <fmt/format.h>

#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Devices/DeviceRoster.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Person/PersonCardID.h"
#include "PlimHost/Log/Log.h"
#include "PlimMCP/Approval/PhoneCard.h"
#include "PlimMCP/Approval/SignInCard.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DeviceScreen.h"
#include "plim-host/Loop/Host.h"

namespace plim_host {
namespace {

using PlimCore::PersonCardID;
using PlimCore::PushBook;
using PlimProtocol::PushRequest;
using PlimWords::Lang;
using PlimWords::phrase;

constexpr size_t longestTitle = 100, longestBody = 200;  // characters

Base::JSONFile<PushBook> file() { return PlimCore::PlimFolder::file<PushBook>("pushes.json"); }

/// Adds what is kept to what was told since.
void read(Pushes& pushes) {
  if (pushes.isRead) return;
  try {
    PushBook all = file().read().value_or(PushBook());
    for (const auto& [device, its] : pushes.book.entries) {
      all.set(device, its.token, its.sandbox, its.lang.value_or(Lang::ko));
    }
    pushes.book = std::move(all);
  } catch (const Base::JSONError& error) {
    logLine(std::string("pushes.json: ") + error.what() + "; starting with none");
  }
  pushes.isRead = true;
}

void readIfPossible(Pushes& pushes) {
  try {
    read(pushes);
  } catch (const std::exception& error) {
    logLine(std::string("pushes.json: ") + error.what() + "; it is read again before a phone is woken");
  }
}

void save(Pushes& pushes) {
  try {
    read(pushes);
    try {
      file().read();
    } catch (const Base::JSONError&) {
      Base::setAside(file().path());
    }
    file().write(pushes.book);
  } catch (const std::exception& error) {
    logLine(std::string("pushes.json: ") + error.what());
  }
}

struct Words {
  std::string title;
  PlimWords::Phrase body;  ///< behind the machine's name
};

/// Those who are woken for a card: paired, and not connected, for then they see it. A notice goes to them all.
std::vector<PushBook::Entry> targets(const Host& host, bool isNotice = false,
                                     const std::optional<std::string>& only = {}) {
  readIfPossible(*host.pushes);
  std::set<std::string> paired;
  for (const auto& device : host.devices.devices()) {
    if (!only || device.key == *only) paired.insert(device.key);
  }
  return host.pushes->book.targets(paired, isNotice ? std::set<std::string>() : connectedKeys(host));
}

Event tokenGone(std::string token) {
  return {"pushDead", [token = std::move(token)](Host& host) {
            if (!host.pushes || !host.pushes->book.drop(token)) return;
            logLine("push: a token is gone; that phone is woken again once it connects");
            save(*host.pushes);
          }};
}

int64_t push(Host& host, PushRequest request, const std::function<Words(Lang)>& words,
             const std::optional<std::string>& only = {}) {
  if (!host.pushes) return 0;
  const std::vector<PushBook::Entry> phones = targets(host, request.kind == PushRequest::Kind::notice, only);
  if (phones.empty()) return 0;
  const std::string name =
      fmt::format("push {} {}: ", Base::textOf(request.kind), request.card ? std::to_string(*request.card) : "-");
  request.at = static_cast<int64_t>(Base::Date::now().since1970);
  for (const PushBook::Entry& phone : phones) {
    const Lang lang = phone.lang.value_or(Lang::ko);
    const Words said = words(lang);
    request.token = phone.token;
    request.sandbox = phone.sandbox;
    request.title = said.title;
    request.body = Base::first(host.pushes->machine + " · " + say(said.body, lang), longestBody);
    host.work.start([=, poster = host.pushes->poster, post = host.post] {
      try {
        poster.push(request);
      } catch (const std::exception& error) {
        const auto* refused = dynamic_cast<const PlimLink::RendezvousPoster::Refused*>(&error);
        if (refused && refused->status == 410) return post(tokenGone(request.token));
        logLine(name + error.what());
      }
    });
  }
  logLine(fmt::format("{}to {} phone(s)", name, phones.size()));
  return static_cast<int64_t>(phones.size());
}

std::string firstLine(const std::string& text) {
  for (std::string_view line : Base::lines(text)) {
    if (!Base::trimmed(line).empty()) return std::string(line);
  }
  return text;
}

}  // namespace

std::shared_ptr<Pushes> makePushes(const System::KeyAndCertificates& identity, const std::string& service,
                                   const std::string& machine, const System::HTTPS::Caller& web) {
  if (!Base::isSetUp(service)) return nullptr;
  std::optional<PlimLink::RendezvousPoster> poster = PlimLink::RendezvousPoster::make(identity, service, web);
  if (!poster) {
    logLine("push: the identity has no P-256 key to sign with; no pushes");
    return nullptr;
  }
  const auto pushes = std::make_shared<Pushes>(Pushes{std::move(*poster), machine});
  readIfPossible(*pushes);
  return pushes;
}

void tokenTold(const DeviceMessage& message) {
  auto& [host, link, client, kind, payload] = message;
  const auto told = PlimProtocol::JSONWire::decode<PlimProtocol::PushToken>(payload);
  if (!told || !host.pushes || !client.key || !host.devices.isPaired(*client.key) || !told->isWellFormed()) return;
  if (!host.pushes->book.set(*client.key, told->token, told->sandbox, client.language)) return;
  logLine(fmt::format("push: {} can be woken{}, in {}", client.name, told->sandbox ? " (sandbox)" : "",
                      Base::textOf(client.language)));
  save(*host.pushes);
}

void languageTold(Host& host, const std::string& device, Lang lang) {
  if (host.pushes && host.pushes->book.said(lang, device)) save(*host.pushes);
}

void pushConfirm(Host& host, const PlimMCP::PhoneCard& card, const std::optional<std::string>& only) {
  const auto words = [&](Lang lang) -> Words {
    return {std::string(Base::first(firstLine(say(card.text, lang)), longestTitle)),
            phrase("열어서 보고 답해 주세요. %@초 안에 답이 없으면 거절해요.", static_cast<int64_t>(card.life))};
  };
  push(host,
       {.kind = PushRequest::forCard(card.wireAnswers(), static_cast<int64_t>(card.buttons.size())),
        .card = PersonCardID::confirm(card.id).wire(),
        .life = static_cast<int64_t>(card.life)},
       words, only);
}

int64_t pushSignIn(Host& host, const PlimMCP::SignInCard& card, double life, const std::optional<std::string>& only) {
  const auto words = [&](Lang lang) -> Words {
    if (card.handoff) {
      return {say(phrase("금고 값을 키체인으로 옮기려는 요청이 있어요"), lang), phrase("열어서 보고 답해 주세요.")};
    }
    const bool isTold =
        !card.number.empty() && !card.takesNumber;  // else the person has it from elsewhere, or there is none
    return {say(card.reach ? phrase("에이전트 %@이(가) plim 열쇠를 받으려고 해요", card.asker)
                           : phrase("%@에서 이 Mac에 연결하려고 해요", card.asker),
                lang),
            isTold ? phrase("브라우저의 번호가 %@일 때만 승인해 주세요.", card.number)
                   : phrase("열어서 보고 답해 주세요.")};
  };
  return push(host,
              {.kind = PushRequest::Kind::signIn,
               .card = PersonCardID::signIn(card.id).wire(),
               .life = static_cast<int64_t>(life)},
              words, only);
}

int64_t pushNotice(Host& host, const PlimWords::Phrase& title, const PlimWords::Phrase& body) {
  return push(host, {.kind = PushRequest::Kind::notice, .life = static_cast<int64_t>(host.policy.mcpRelayNoticeLife)},
              [&](Lang lang) {
                return Words{say(title, lang), body};
              });
}

std::set<std::string> connectedKeys(const Host& host) {
  std::set<std::string> keys;
  for (const auto& [link, client] : host.clients) {
    if (client.key) keys.insert(*client.key);
  }
  return keys;
}

bool canWakePhones(const Host& host) { return host.pushes && !targets(host).empty(); }

}  // namespace plim_host
