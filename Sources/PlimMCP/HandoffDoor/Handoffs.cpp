#include "PlimMCP/HandoffDoor/Handoffs.h"

#include <algorithm>

#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/HandoffDoor/HandoffSteps.h"
#include "PlimMCP/SignIn/SignIn.h"

namespace PlimMCP {
namespace {

Handoff::Session sessionOf(const HTTPRequest& request) {
  const std::string_view conversation = request.header("x-conv"), phone = request.header("x-phone");
  if (conversation.empty() || phone.empty()) return std::nullopt;
  return PlimCore::AgentSession{std::string(conversation), std::string(phone)};
}

std::string bearerOf(const HTTPRequest& request) {
  return HTTPDoor::bearer(request.header("authorization")).value_or("");
}

std::optional<HTTPResponse> tooLong(const HTTPRequest& request) {
  if (request.body.size() <= HTTPLimits::form) return std::nullopt;
  return doorFailure(413, "too_long",
                     "a request has at most " + std::to_string(HTTPLimits::form) + " bytes; nothing was asked");
}

HTTPResponse keyAnswer(const HTTPRequest& request, Handoffs& handoffs, const ToolDoor& door) {
  if (std::optional<HTTPResponse> refusal = foreignOrigin(request)) return *refusal;
  const std::string bearer = bearerOf(request);
  const std::optional<HandoffKey> holder = handoffs.services.keys.holder(bearer);
  if (!holder && !door.opensTo(bearer)) {
    return HTTPResponse::text(401, "the local door's bearer token, or a handoff key, is needed");
  }
  if (std::optional<HTTPResponse> refusal = tooLong(request)) return *refusal;
  return Handoff::giveKey(bodyOf(request), handoffs, holder, sessionOf(request));
}

HTTPResponse moveAnswer(const HTTPRequest& request, Handoffs& handoffs) {
  if (std::optional<HTTPResponse> refusal = foreignOrigin(request)) return *refusal;
  const std::optional<HandoffKey> holder = handoffs.services.keys.holder(bearerOf(request));
  if (!holder) {
    return HTTPResponse::text(401,
                              "a handoff key is needed as the bearer (POST /handoff-keys with the local door's token "
                              "gives the first)");
  }
  if (std::optional<HTTPResponse> refusal = tooLong(request)) return *refusal;
  return Handoff::move(bodyOf(request), *holder, handoffs, sessionOf(request));
}

HTTPResponse askAnswer(const HTTPRequest& request, Handoffs& handoffs) {
  if (std::optional<HTTPResponse> refusal = foreignOrigin(request)) return *refusal;
  const std::optional<HandoffKey> holder = handoffs.services.keys.holder(bearerOf(request));
  if (!holder) return HTTPResponse::text(401, "a handoff key is needed as the bearer");
  return Handoff::heldAsk(request, *holder, handoffs);
}

}  // namespace

BASE_FIELDS(HandoffKeyUnwritten) {
  field("id", it.id);
  field("to", it.to);
}

Handoffs::Handoffs(Services given)
    : services(std::move(given)),
      asks(std::make_shared<HandoffAsks>(services.clock, services.wall, services.signIn.policy().handoffAskKeep,
                                         services.openAsks)),
      rests(std::make_shared<PeerRests>(services.clock)) {}

void PeerRests::note(const std::string& peer, double seconds) {
  Base::Monitor::Hold hold(monitor_);
  until_[peer] = clock_.now() + seconds;
}

double PeerRests::left(const std::string& peer) const {
  Base::Monitor::Hold hold(monitor_);
  const auto found = until_.find(peer);
  return found == until_.end() ? 0 : std::max(0.0, found->second - clock_.now());
}

Handoffs::Writing::Writing(Handoffs& handoffs, Handoff::Address to) : handoffs_(handoffs), to_(std::move(to)) {
  Base::Monitor::Hold hold(handoffs_.monitor_);
  free_ = std::ranges::find(handoffs_.writing_, to_) == handoffs_.writing_.end();
  if (free_) handoffs_.writing_.push_back(to_);
}

Handoffs::Writing::~Writing() {
  Base::Monitor::Hold hold(handoffs_.monitor_);
  if (free_) std::erase(handoffs_.writing_, to_);
}

void addHandoffs(ToolDoor& door, Handoffs& handoffs) {
  door.add({.path = "/handoff-keys",
            .method = "POST",
            .answer = [&](const HTTPRequest& request) { return keyAnswer(request, handoffs, door); },
            .otherMethod = "POST JSON to /handoff-keys"});
  door.add({.path = "/handoff",
            .method = "POST",
            .answer = [&](const HTTPRequest& request) { return moveAnswer(request, handoffs); },
            .otherMethod = "POST JSON to /handoff"});
  door.add({.path = "/handoff/", .method = "", .answer = [&](const HTTPRequest& request) {
              return askAnswer(request, handoffs);
            }});
}

}  // namespace PlimMCP
