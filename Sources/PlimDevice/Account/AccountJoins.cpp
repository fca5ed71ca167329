#include "PlimDevice/Account/AccountJoins.h"

#include "Base/Text/Coding.h"

namespace PlimVault {
namespace {

struct Asked {
  std::string id;
};
BASE_JSON(Asked);
BASE_FIELDS(Asked) { field("id", it.id); }

struct Open {
  std::vector<AccountJoinOpen> joins;
};
BASE_JSON(Open);
BASE_FIELDS(Open) { field("joins", it.joins); }

}  // namespace

using System::HTTPS::Response;

std::string AccountJoins::ask(const JoinAsk& ask, const std::string& commit) {
  const std::string body =
      post("ask", {{"name", ask.name}, {"key", Base::toJSON(ask.key)}, {"commit", Base::base64(commit)}}, 200);
  return Base::fromJSON<Asked>(Base::JSON::parse(body)).id;
}

std::vector<AccountJoinOpen> AccountJoins::joins() {
  return Base::fromJSON<Open>(Base::JSON::parse(post("joins", {}, 200))).joins;
}

bool AccountJoins::approve(const std::string& id, const DeviceKey& key, const std::string& nonce) {
  const Response answer = send("approve", {{"id", id}, {"key", Base::toJSON(key)}, {"nonce", Base::base64(nonce)}});
  if (answer.status != 204 && answer.status != 409) throw accounts_.refused(answer);
  return answer.status == 204;
}

void AccountJoins::reveal(const std::string& id, const std::string& nonce) {
  post("reveal", {{"id", id}, {"nonce", Base::base64(nonce)}}, 204);
}

void AccountJoins::answer(const std::string& id, const JoinAnswer& answer) {
  post("answer", {{"id", id}, {"answer", Base::toJSON(answer)}}, 204);
}

void AccountJoins::done(const std::string& id) { post("done", {{"id", id}}, 204); }

Response AccountJoins::send(const std::string& op, Base::JSON::Object record) const {
  Response answer = accounts_.send(op, account_, std::move(record), by_);
  if (answer.status == 404) throw AccountJoinError(AccountJoinError::gone);
  return answer;
}

std::string AccountJoins::post(const std::string& op, Base::JSON::Object record, int expected) const {
  Response answer = send(op, std::move(record));
  if (answer.status != expected) throw accounts_.refused(answer);
  return std::move(answer.body);
}

}  // namespace PlimVault
