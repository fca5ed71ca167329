#include "PlimHost/Fill/FillWords.h"

#include "PlimCore/Secrets/SecretRef.h"

namespace plim_host::FillWords {
namespace {

using PlimFill::FillAsk;
using PlimWords::Phrase;
using PlimWords::phrase;

/// Missing when the page's address is none.
std::optional<std::string> hostOf(const PlimFill::WebPasskeySign& sign) {
  const auto origin = PlimCore::WebOrigin::of(sign.origin);
  return origin ? std::optional(origin->host) : std::nullopt;
}

/// Names that the vault cannot have may hold anything.
std::string nameOf(const std::string& name) { return PlimCore::SecretRef::isName(name) ? name : "?"; }

struct Logged {
  std::string operator()(const FillAsk::List&) const { return "list"; }
  std::string operator()(const FillAsk::Texts&) const { return "texts"; }
  std::string operator()(const FillAsk::Text& it) const { return "text " + nameOf(it.name); }
  std::string operator()(const FillAsk::Entry& it) const { return "entry " + nameOf(it.name); }
  std::string operator()(const FillAsk::Password& it) const { return "password " + nameOf(it.name); }
  std::string operator()(const FillAsk::Code& it) const { return "code " + nameOf(it.name); }
  std::string operator()(const FillAsk::Assert& it) const { return "passkey " + nameOf(it.name); }
  std::string operator()(const FillAsk::Web& it) const {
    return "Chrome passkey on " + hostOf(it.sign).value_or("?") + " with " + nameOf(it.sign.name);
  }
  std::string operator()(const FillAsk::Home& it) const { return "passkey home for " + it.passkey.site; }
  std::string operator()(const FillAsk::Register& it) const { return "new passkey for " + it.passkey.site; }
  std::string operator()(const FillAsk::AddSite& it) const { return "add site " + it.site + " to " + nameOf(it.name); }
};

/// A page that an agent opened or works can ask too.
Phrase withAsker(Phrase text, const FillAsk& ask, bool mayBeAgents) {
  const auto* web = std::get_if<FillAsk::Web>(&ask.value);
  if (web && web->opened) {
    return phrase("%@\n%@", text, phrase("이 브라우저는 plim이 열었어요. 에이전트가 시켰을 수 있어요."));
  }
  if (!mayBeAgents) return text;
  return phrase("%@\n%@", text, phrase("방금까지 에이전트가 화면을 조작했어요. 에이전트가 시켰을 수 있어요."));
}

struct Reason {
  Phrase operator()(const FillAsk::Text& it) const { return phrase("plim 금고의 %@을(를) 넣어요", it.name); }
  Phrase operator()(const FillAsk::Password& it) const { return phrase("plim 금고의 %@(으)로 채워요", it.name); }
  Phrase operator()(const FillAsk::Code& it) const { return phrase("plim 금고의 %@ 인증 코드로 채워요", it.name); }
  Phrase operator()(const FillAsk::Assert& it) const { return phrase("plim 금고의 %@(으)로 로그인해요", it.name); }
  Phrase operator()(const FillAsk::Web& it) const {
    return phrase("Chrome에서 plim 금고의 %@(으)로 %@에 로그인해요", it.sign.name,
                  hostOf(it.sign).value_or(it.sign.origin));
  }
  Phrase operator()(const FillAsk::Register& it) const {
    return phrase("%@의 패스키를 plim 금고에 저장해요", it.passkey.site);
  }
  Phrase operator()(const FillAsk::AddSite& it) const {
    return phrase("plim 금고의 %@에 %@을(를) 더해요", it.name, it.site);
  }
  Phrase operator()(const auto&) const { return phrase("plim 금고를 읽어요"); }
};

struct CardText {
  std::optional<Phrase> operator()(const FillAsk::Assert& it) const {
    return phrase("Mac에서 %@ 패스키로 로그인하려고 해요. Mac 앞에 계시지 않으면 여기서 승인해 주세요.", it.name);
  }
  std::optional<Phrase> operator()(const FillAsk::Web& it) const {
    const std::string host = hostOf(it.sign).value_or(it.sign.origin);
    if (!it.sign.user) {
      return phrase("Chrome에서 %@에 %@ 패스키로 로그인하려고 해요. Mac 앞에 계시지 않으면 여기서 승인해 주세요.", host,
                    it.sign.name);
    }
    return phrase(
        "Chrome에서 %@에 %@ 계정으로 로그인하려고 해요. plim 금고의 패스키로 서명해요. Mac 앞에 계시지 않으면 여기서 "
        "승인해 주세요.",
        host, *it.sign.user);
  }
  std::optional<Phrase> operator()(const FillAsk::Register& it) const {
    return phrase("Mac에서 %@의 새 패스키를 plim 금고에 저장하려고 해요. Mac 앞에 계시지 않으면 여기서 승인해 주세요.",
                  it.passkey.site);
  }
  std::optional<Phrase> operator()(const auto&) const { return std::nullopt; }
};

}  // namespace

std::string logged(const FillAsk& ask) { return std::visit(Logged(), ask.value); }
Phrase reason(const FillAsk& ask, bool mayBeAgents) {
  return withAsker(std::visit(Reason(), ask.value), ask, mayBeAgents);
}

std::optional<PlimMCP::PhoneCard> card(const FillAsk& ask, bool mayBeAgents) {
  std::optional<Phrase> text = std::visit(CardText(), ask.value);
  if (!text) return std::nullopt;
  return PlimMCP::PhoneCard{
      .text = withAsker(std::move(*text), ask, mayBeAgents),
      .buttons = {phrase("거절"), phrase("승인")},
      .note = phrase("승인하면 이 폰의 Face ID를 묻고, Mac의 Touch ID 창은 닫혀요. 하지 않은 일이면 거절해 주세요."),
      .owner = {yes}};
}

}  // namespace plim_host::FillWords
