#pragma once

#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimFill/Fill/FillMessages.h"
#include "PlimFill/Passkeys/PasskeyAuthenticator.h"

namespace PlimFill {

/// Answers the programs that fill forms, from the vault. Whoever lets an ask in has opened the vault and has had the
/// owner agree where it needs that. Any thread may call.
class FillDesk {
 public:
  /// References outlive the desk. The filter hands the values out, so that it can check and remember it.
  FillDesk(PlimCore::SecretStore& store, PlimCore::SecretFilter& filter, PlimCore::PasskeySource& passkeys,
           const PlimCore::PasskeyKeys& keys, PlimWords::Lang language = PlimWords::Lang::en)
      : store_(store), filter_(filter), passkeys_(passkeys), authenticator_(keys), language_(language) {}

  /// What goes wrong is said in the reply, in the language of the person.
  FillReply answer(const FillAsk& ask) const;

 private:
  FillReply reply(const FillAsk::List& ask) const;
  FillReply reply(const FillAsk::Texts& ask) const;
  FillReply reply(const FillAsk::Text& ask) const;
  FillReply reply(const FillAsk::Entry& ask) const;
  FillReply reply(const FillAsk::Password& ask) const;
  FillReply reply(const FillAsk::Code& ask) const;
  FillReply reply(const FillAsk::Assert& ask) const;
  FillReply reply(const FillAsk::Web& ask) const;
  FillReply reply(const FillAsk::Home& ask) const;
  FillReply reply(const FillAsk::Register& ask) const;
  FillReply reply(const FillAsk::AddSite& ask) const;

  FillAssertion signed_(const PlimCore::PasskeyKey& key, const std::string& clientDataHash) const;

  PlimCore::SecretStore& store_;
  PlimCore::SecretFilter& filter_;
  PlimCore::PasskeySource& passkeys_;
  const PasskeyAuthenticator authenticator_;
  const PlimWords::Lang language_;
};

}  // namespace PlimFill
