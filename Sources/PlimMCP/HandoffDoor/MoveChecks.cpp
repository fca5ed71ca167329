#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "Base/Text/Text.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/HandoffDoor/HandoffSteps.h"
#include "PlimMCP/SignIn/SignIn.h"

namespace PlimMCP::Handoff {
namespace {

using Refusal = std::optional<HTTPResponse>;

/// The one end of a move that lies in the keychain.
const Address& keychainSide(const Request& request) {
  const Address* to = std::get_if<Address>(&request.to.value);
  return to ? *to : std::get<Address>(request.source.value);
}

/// One move, check by check, in the order in which callers hear of them.
class Checks {
 public:
  Checks(const Request& request, const HandoffKey& by, Handoffs& handoffs)
      : request_(request), by_(by), handoffs_(handoffs), services_(handoffs.services) {}

  Refusal refusal() try {
    const Address& address = keychainSide(request_);
    if (std::ranges::find(by_.groups, address.group) == by_.groups.end()) return notForGroup(by_, address.group);
    if (auto why = services_.shelf.forbids(address.service, address.group)) return doorFailure(403, "forbidden", *why);
    // What it asks for may have been done just now; then its source is gone and its destination there because of that.
    if (handoffs_.asks->carries(by_.id, request_)) return std::nullopt;
    vault_ = services_.names();
    if (!vault_) {
      return doorFailure(503, "vault_unreadable", "the vault could not be read now (is it locked?); nothing was asked");
    }
    if (Refusal refusal = std::visit([&](const auto& source) { return check(source); }, request_.source.value)) {
      return refusal;
    }
    return std::visit([&](const auto& place) { return checkPlace(place); }, request_.to.value);
  } catch (const std::exception& error) {
    return doorFailure(502, "write_failed", error.what());
  }

 private:
  Refusal check(const Source::Vault& source) const {
    if (!vault_->items.contains(source.name)) {
      return doorFailure(400, "unknown_item", "the vault keeps no item called " + source.name + "; nothing was asked");
    }
    if (auto why = services_.shelf.refusesToGive(source.name)) return doorFailure(403, "forbidden", *why);
    return std::nullopt;
  }
  Refusal check(const Address& source) const {
    if (services_.shelf.has(source)) return std::nullopt;
    return doorFailure(404, "unknown_item", source.text() + " keeps nothing; nothing was asked");
  }
  Refusal check(const Source::AgentKey& source) const {
    const bool elsewhere = request_.mac && request_.mac != services_.selfName;
    if (elsewhere && !(services_.peers && services_.peers->book.named(*request_.mac))) {
      return doorFailure(404, "unknown_mac",
                         "this computer has no pair called " + *request_.mac + "; nothing was asked");
    }
    if (const double rest = elsewhere ? handoffs_.rests->left(*request_.mac) : 0; rest > 0) {
      return doorFailure(429, "cooling",
                         fmt::format("{} asks its person nothing for {:.0f} s more; nothing was asked here",
                                     *request_.mac, std::ceil(rest)));
    }
    // The names are of the vault that the key is for; another machine checks its own.
    if (Refusal unknown = elsewhere ? std::nullopt : unknownNames(source.reach, [&] { return vault_; })) return unknown;
    if (!services_.signIn.agentKeys()) return doorFailure(503, "off", "this door keeps no agent keys");
    return std::nullopt;
  }

  Refusal checkPlace(const Address& to) const {
    return services_.shelf.has(to) && !request_.replace ? Refusal(isKept(to)) : std::nullopt;
  }
  Refusal checkPlace(const Place::Vault& to) const {
    auto why = services_.shelf.refusesToKeep(to.item, request_.replace);
    return why ? Refusal(doorFailure(409, "exists", *why)) : std::nullopt;
  }

  const Request& request_;
  const HandoffKey& by_;
  Handoffs& handoffs_;
  const Handoffs::Services& services_;
  std::optional<VaultNames> vault_;
};

HTTPResponse tried(const Place& to) {
  JSON::Object body;
  if (auto* vault = std::get_if<Place::Vault>(&to.value)) {
    body = moved(*vault);
  } else {
    body = moved(std::get<Address>(to.value));
  }
  body["dry_run"] = true;
  return doorAnswer(200, std::move(body));
}

}  // namespace

JSON::Object moved(const Address& address) {
  return {{"ok", true},
          {"moved",
           {{"keychain", JSON{{"service", address.service}, {"account", address.account}, {"group", address.group}}}}}};
}

JSON::Object moved(const Place::Vault& place) {
  return {{"ok", true},
          {"moved", JSON{{"vault", place.item}, {"collection", place.collection ? JSON(*place.collection) : JSON()}}}};
}

HTTPResponse notForGroup(const HandoffKey& key, const std::string& group) {
  return doorFailure(403, "group_not_allowed",
                     "this handoff key was given for " + Base::joined(key.groups, ", ") + ", not " + group);
}

HTTPResponse isKept(const Address& address) {
  return doorFailure(409, "exists", address.text() + " is kept already; send replace: true to write over it");
}

HTTPResponse wasCut() {
  return doorFailure(403, "key_cut", "this handoff key was cut off while the person was asked; nothing was moved");
}

HTTPResponse move(const JSON::Object& body, const HandoffKey& by, Handoffs& handoffs, const Session& session) {
  std::variant<Request, HTTPResponse> read = Request::read(body);
  if (auto* refusal = std::get_if<HTTPResponse>(&read)) return std::move(*refusal);
  Request& request = std::get<Request>(read);
  if (Refusal refusal = Checks(request, by, handoffs).refusal()) return *refusal;
  if (body.isTrue("dry_run")) return tried(request.to);
  std::string from = request.source.text();
  std::vector<std::string> keptFor;
  if (const auto* vault = std::get_if<Source::Vault>(&request.source.value)) {
    try {
      keptFor = handoffs.services.shelf.placesOf(vault->name);
    } catch (const std::exception& error) {
      return doorFailure(502, "write_failed", error.what());
    }
  }
  return askMove({std::move(request), by, session, std::move(from), body.isTrue("hold"), std::move(keptFor)}, handoffs);
}

}  // namespace PlimMCP::Handoff
