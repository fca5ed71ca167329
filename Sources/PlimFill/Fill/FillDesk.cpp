#include "PlimFill/Fill/FillDesk.h"

#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimFill/Fill/AutoFillList.h"
#include "PlimFill/Passkeys/PasskeyHome.h"
#include "PlimFill/SignIn/LoginMerge.h"

namespace PlimFill {
namespace {

using PlimCore::SecretRef;

FillReply refused(const std::string& why) { return {FillReply::Refused{why}}; }

FillReply entryOf(const PlimCore::KeptSecret* kept) {
  return {FillReply::Entry{kept ? std::optional(FillEntry::of(kept->item)) : std::nullopt}};
}

}  // namespace

FillReply FillDesk::answer(const FillAsk& ask) const {
  try {
    return std::visit([&](const auto& its) { return reply(its); }, ask.value);
  } catch (const std::exception& error) {
    return refused(say(PlimWords::whyOf(error), language_));
  }
}

FillReply FillDesk::reply(const FillAsk::List& ask) const {
  const PlimCore::PublicSuffixes& suffixes = PlimCore::PublicSuffixes::standard();
  const std::vector<PlimCore::KeptSecret> items = store_.items();
  return {FillReply::List{FillList::of(items, ask.asked, LoginMerge::twins(store_, items, suffixes), suffixes)}};
}

FillReply FillDesk::reply(const FillAsk::Texts&) const { return {FillReply::List{FillList::texts(store_.items())}}; }

FillReply FillDesk::reply(const FillAsk::Entry& ask) const {
  const std::vector<PlimCore::KeptSecret> items = store_.items();
  return entryOf(PlimCore::named(items, ask.name));
}

FillReply FillDesk::reply(const FillAsk::Text& ask) const {
  return {FillReply::Text{AutoFillList::personPart(filter_, {SecretRef::Kind::named, ask.name})}};
}

FillReply FillDesk::reply(const FillAsk::Password& ask) const {
  const std::vector<PlimCore::KeptSecret> items = store_.items();
  const PlimCore::KeptSecret* kept = PlimCore::named(items, ask.name);
  const PlimCore::VaultKind::Login* login = kept ? kept->item.kind.login() : nullptr;
  const bool isNameless = kept && (login ? login->account.empty() : kept->item.kind.isValue());
  std::string account = isNameless ? "" : AutoFillList::personPart(filter_, {SecretRef::Kind::account, ask.name});
  return {
      FillReply::Password{std::move(account), AutoFillList::personPart(filter_, {SecretRef::Kind::named, ask.name})}};
}

FillReply FillDesk::reply(const FillAsk::Code& ask) const {
  return {FillReply::Code{AutoFillList::personPart(filter_, {SecretRef::Kind::oneTime, ask.name})}};
}

FillReply FillDesk::reply(const FillAsk::Assert& ask) const {
  const PlimCore::PasskeyKey key = passkeys_.passkey(ask.name, ask.credential.bytes, PlimCore::SecretUse::person());
  return {FillReply::Assertion{signed_(key, ask.clientDataHash.bytes)}};
}

FillReply FillDesk::reply(const FillAsk::Web& ask) const {
  const WebPasskeySign& sign = ask.sign;
  const std::optional<PlimCore::WebOrigin> page = sign.webOrigin();
  if (!page) return refused("not a page a passkey signs for: " + sign.origin);
  const PlimCore::PasskeyKey key = passkeys_.passkey(sign.name, sign.credential.bytes, PlimCore::SecretUse::person());
  const PlimCore::Passkey& passkey = key.passkey;
  if (!passkey.fits(*page)) return refused(sign.name + "'s passkey is for " + passkey.site + ", not " + page->host);
  if (sign.user && *sign.user != passkey.user) {
    return refused(sign.name + "'s passkey is " + passkey.user + "'s, not " + *sign.user + "'s");
  }
  const std::string clientData = sign.clientData().value();
  FillAssertion assertion = signed_(key, authenticator_.hash(clientData));
  assertion.clientData = {clientData};
  return {FillReply::Assertion{std::move(assertion)}};
}

FillReply FillDesk::reply(const FillAsk::Home& ask) const {
  const std::optional<std::string> home = PasskeyHome::home(store_, ask.passkey.site, ask.passkey.user);
  const std::vector<PlimCore::KeptSecret> items = store_.items();
  return entryOf(home ? PlimCore::named(items, *home) : nullptr);
}

FillReply FillDesk::reply(const FillAsk::Register& ask) const {
  const auto made = authenticator_.make(ask.passkey.site, ask.passkey.user, ask.passkey.userHandle.bytes);
  const std::string name = PasskeyHome::keep(store_, made.passkey, made.key);
  return {FillReply::Registration{{name, made.passkey.site, made.passkey.credential, {made.attestationObject}}}};
}

FillReply FillDesk::reply(const FillAsk::AddSite& ask) const {
  const std::optional<PlimCore::WebOrigin> origin = PlimCore::WebOrigin::of(ask.site);
  if (!origin) return refused("not a site: " + ask.site);
  LoginMerge::add(store_, PlimCore::VaultPlace::site(*origin, PlimCore::VaultSite::Match::site), ask.name);
  return {FillReply::Added{}};
}

FillAssertion FillDesk::signed_(const PlimCore::PasskeyKey& key, const std::string& clientDataHash) const {
  const PasskeyAuthenticator::Assertion signature = authenticator_.sign(key, clientDataHash);
  const PlimCore::Passkey& passkey = key.passkey;
  return {
      passkey.site, passkey.credential, passkey.userHandle, {signature.authenticatorData}, {signature.signature}, {}};
}

}  // namespace PlimFill
