#include "PlimBrowserEngine/Passkeys/TabPasskeys.h"

#include <fmt/format.h>

#include "Base/Text/Coding.h"
#include "PlimBrowserEngine/Scripts/Scripts.h"
#include "PlimCore/Settings/BrowserPolicy.h"

namespace PlimBrowserEngine {

using Base::JSON;

std::string TabPasskeys::authenticator(const std::string& tab) {
  Base::Monitor::Hold hold(making_);
  const Tab it = tabs_.at(tab);
  if (it.authenticator) return *it.authenticator;
  tabs_.call(it.session, "WebAuthn.enable", {{"enableUI", false}});
  const JSON options = {{"protocol", "ctap2"},
                        {"transport", "internal"},
                        {"hasResidentKey", true},
                        {"hasUserVerification", true},
                        {"isUserVerified", true},
                        {"automaticPresenceSimulation", true},
                        {"defaultBackupEligibility", true},
                        {"defaultBackupState", true}};
  const JSON made = tabs_.call(it.session, "WebAuthn.addVirtualAuthenticator", {{"options", options}});
  const std::optional<std::string> id = made.textAt("authenticatorId");
  if (!id) throw PlimCore::BrowserUnavailable("Chrome made no passkey authenticator");
  tabs_.call(it.session, "Page.addScriptToEvaluateOnNewDocument",
             {{"source", called(Scripts::asTheVault)}, {"runImmediately", true}});
  tabs_.with(tab, [&](Tab& now) { now.authenticator = id; });
  return *id;
}

void TabPasskeys::lend(const PlimCore::Passkey& passkey, const std::string& pkcs8, const std::string& tab) {
  const std::string id = authenticator(tab), credential = Base::base64(passkey.credential.bytes);
  const double most = services_.policy.agentApprovalHold;
  const int64_t loan = ++loans_;
  bool again = false;
  tabs_.with(tab, [&](Tab& it) { again = std::exchange(it.lent[credential], loan) != 0; });
  if (again) return takeBackAfter(credential, tab, most, loan);  // it is there, and stays as long as this loan
  try {
    tabs_.call(tabs_.at(tab).session, "WebAuthn.addCredential",
               {{"authenticatorId", id},
                {"credential", JSON{{"credentialId", credential},
                                    {"isResidentCredential", true},
                                    {"rpId", passkey.site},
                                    {"privateKey", Base::base64(pkcs8)},
                                    {"userHandle", Base::base64(passkey.userHandle.bytes)},
                                    {"signCount", -1},  // each answer counts on from it, and is to say zero
                                    {"userName", passkey.user},
                                    {"backupEligibility", true},
                                    {"backupState", true}}}});
  } catch (...) {
    tabs_.with(tab, [&](Tab& it) { it.lent.erase(credential); });
    throw;
  }
  services_.log(fmt::format("passkey for {} lent to tab {} for {:.0f} s", passkey.site, tab, most));
  takeBackAfter(credential, tab, most, loan);
}

void TabPasskeys::takeBackAfter(const std::string& credential, const std::string& tab, double seconds, int64_t loan) {
  work_.start([this, credential, tab, seconds, loan] {
    Base::pause(Base::bootClock(), seconds);
    takeBack(credential, tab, fmt::format("its {:.0f} s passed", seconds), loan);
  });
}

void TabPasskeys::takeBack(const std::string& credential, const std::string& tab, const std::string& why,
                           std::optional<int64_t> loan) {
  std::optional<Tab> its;
  tabs_.with(tab, [&](Tab& it) {
    auto found = it.lent.find(credential);
    if (found == it.lent.end() || (loan && found->second != *loan)) return;
    it.lent.erase(found);
    its = it;
  });
  if (its) remove(credential, *its, why);
}

void TabPasskeys::remove(const std::string& credential, const Tab& tab, const std::string& why) {
  try {
    tabs_.call(tab.session, "WebAuthn.removeCredential",
               {{"authenticatorId", tab.authenticator.value_or("")}, {"credentialId", credential}});
    services_.log("passkey taken back from tab " + tab.id + ": " + why);
  } catch (const PlimCore::AgentError& error) {
    services_.log("passkey: could not take one back from tab " + tab.id + " (" + why + "): " + error.what() +
                  "; it goes when Chrome quits");
  }
}

void TabPasskeys::event(const Connection::Event& event) {
  const bool used = event.method == "WebAuthn.credentialAsserted", made = event.method == "WebAuthn.credentialAdded";
  const JSON* credential = used || made ? event.params["credential"] : nullptr;
  const std::optional<std::string> id = credential ? credential->textAt("credentialId") : std::nullopt;
  std::optional<Tab> tab;
  tabs_.find([&](const Tab& it) {
    if (it.session == event.session) tab = it;
    return tab.has_value();
  });
  if (!id || !tab || !tab->authenticator) return;
  if (used) {
    const std::string why = "it signed in on " + credential->textAt("rpId").value_or("the page");
    work_.start([this, id = *id, tab = tab->id, why] { takeBack(id, tab, why); });
  } else if (!tab->lent.contains(*id)) {
    work_.start([this, credential = *credential, tab = *tab] { this->made(credential, tab); });
  }
}

void TabPasskeys::made(const JSON& credential, const Tab& tab) {
  auto bytes = [&](std::string_view key) { return Base::fromBase64(credential.textAt(key).value_or("")); };
  const std::optional<std::string> site = credential.textAt("rpId"), id = bytes("credentialId"),
                                   key = bytes("privateKey");
  if (!site || !id || !key || key->empty()) {
    services_.log("passkey made in tab " + tab.id + " came without its site, id or key; not kept");
  } else {
    const bool kept = services_.keep(
        {*site, credential.textAt("userName").value_or(""), {*id}, {bytes("userHandle").value_or("")}}, *key);
    services_.log("passkey " + *site + " made in tab " + tab.id + ": " + (kept ? "kept in the vault" : "not kept"));
  }
  remove(credential.textAt("credentialId").value_or(""), tab, "made by the page; the vault lends it again on a card");
}

}  // namespace PlimBrowserEngine
