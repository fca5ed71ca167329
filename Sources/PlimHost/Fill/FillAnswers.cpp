#include "PlimHost/Fill/FillAnswers.h"

#include "PlimCore/Vault/VaultGate.h"
#include "PlimHost/Fill/FillWords.h"

namespace plim_host {

using PlimFill::FillReply;

FillReply FillAnswers::answer(const PlimFill::FillAsk& ask) const {
  const std::string what = "autofill: " + FillWords::logged(ask);
  services_.log(what + " asked");
  if (ask.needsOwner()) {
    if (std::optional<std::string> why = services_.refusal(ask)) {
      services_.log(what + " not answered: the owner did not confirm");
      return {FillReply::Refused{std::move(*why)}};
    }
    if (!services_.gate.isOpen()) services_.gate.open();
  }
  FillReply reply = services_.desk.answer(ask);
  services_.log(what + (std::holds_alternative<FillReply::Refused>(reply.value) ? " refused" : " answered"));
  if (std::holds_alternative<FillReply::Registration>(reply.value)) services_.kept();
  return reply;
}

}  // namespace plim_host
