#include "PlimMCP/VaultInput/VaultInputRequest.h"

#include "Base/Random.h"
#include "Base/Text/ASCII.h"
#include "PlimCore/Secrets/SecretRef.h"

namespace PlimMCP {
namespace {

using PlimCore::SecretRef;
using Request = VaultInputRequest;

/// In bytes. The journal keeps it for good, and the card shows much less.
constexpr size_t longestWhy = 10'000;

const std::string& whyOf(const ClosedObject& object) {
  const std::string& why = object.text("why");
  if (why.size() > longestWhy) ClosedObject::refuse();
  return why;
}

Request::Context contextOf(const ClosedObject& object) {
  const ClosedObject expected = object.object("expected");
  expected.fields({"store_id", "journal_id"});
  return {expected.text("store_id"), expected.text("journal_id")};
}

std::string idOf(const ClosedObject& object) {
  const std::string& id = object.text("request_id");
  if (!Base::isUUID(id)) ClosedObject::refuse();
  return Base::ASCII::lower(id);
}

/// A text that is a reference to one kept item and nothing else.
std::string accountOf(const ClosedObject& item) {
  const std::string& text = item.text("account_ref");
  const auto found = SecretRef::all(text);
  const bool isReference = found.size() == 1 && found.front().second.description() == text;
  if (!isReference || found.front().second.kind != SecretRef::Kind::named) ClosedObject::refuse();
  return text;
}

Request::Create creationOf(const ClosedObject& item) {
  Request::Create create{VaultInputScope::parse(item, true), std::nullopt};
  const bool isLogin = create.scope.kind == VaultInputScope::Kind::login;
  if (isLogin ? create.scope.places.empty() : item.has("account_ref")) ClosedObject::refuse();
  if (isLogin) create.accountRef = accountOf(item);
  return create;
}

Request::Change changeOf(const ClosedObject& change, const ClosedObject& item) {
  if (change.text("mode") == "create") {
    change.fields({"mode"});
    return {creationOf(item)};
  }
  if (change.text("mode") != "replace") ClosedObject::refuse();
  change.fields({"mode", "revision"});
  item.fields({"name"});
  return {Request::Replace{item.name("name"), change.text("revision")}};
}

}  // namespace

const VaultInputScope* VaultInputRequest::Change::newValue() const {
  const Create* made = create();
  return made && made->scope.kind == VaultInputScope::Kind::value && !made->accountRef ? &made->scope : nullptr;
}

VaultInputRequest VaultInputRequest::parse(const Base::JSON& value) {
  const ClosedObject object(value);
  object.version();
  const std::string& op = object.text("op");
  if (op == "context") {
    object.fields({"v", "op"});
    return {{Describe()}};
  }
  Context context = contextOf(object);
  if (op == "inspect") {
    object.fields({"v", "op", "expected", "name"});
    return {{Inspect{std::move(context), object.name("name")}}};
  }
  std::string id = idOf(object);
  if (op == "request") {
    object.fields({"v", "op", "expected", "request_id", "change", "item", "why"});
    Change change = changeOf(object.object("change"), object.object("item"));
    return {{Ask{std::move(context), std::move(id), std::move(change), whyOf(object)}}};
  }
  object.fields({"v", "op", "expected", "request_id"});
  if (op == "status") return {{Status{std::move(context), std::move(id)}}};
  if (op == "cancel") return {{Cancel{std::move(context), std::move(id)}}};
  ClosedObject::refuse();
}

// As the journal keeps it.

BASE_FIELDS(VaultInputRequest::Context) {
  field("storeID", it.storeID);
  field("journalID", it.journalID);
}
BASE_FIELDS(VaultInputRequest::Create) {
  field("_0", it.scope);
  field("accountRef", it.accountRef);
}
BASE_FIELDS(VaultInputRequest::Replace) {
  field("name", it.name);
  field("revision", it.revision);
}
BASE_CASES(VaultInputRequest::Change, "create", "replace")
BASE_FIELDS(VaultInputRequest::Inspect) {
  field("_0", it.context);
  field("name", it.name);
}
BASE_FIELDS(VaultInputRequest::Ask) {
  field("_0", it.context);
  field("id", it.id);
  field("change", it.change);
  field("why", it.why);
}
BASE_FIELDS(VaultInputRequest::Status) {
  field("_0", it.context);
  field("id", it.id);
}
BASE_FIELDS(VaultInputRequest::Cancel) {
  field("_0", it.context);
  field("id", it.id);
}
BASE_CASES(VaultInputRequest::Operation, "context", "inspect", "request", "status", "cancel")
BASE_FIELDS(VaultInputRequest) { field("operation", it.operation); }

}  // namespace PlimMCP
