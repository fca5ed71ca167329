#include <algorithm>
#include <cmath>

#include "Base/Text/Text.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/HandoffDoor/HandoffSteps.h"
#include "PlimMCP/SignIn/SignIn.h"

namespace PlimMCP::Handoff {
namespace {

using Ask = HandoffAsks::Ask;
using State = HandoffAsks::State;
using Outcome = HandoffDone::Outcome;

constexpr std::string_view prefix = "/handoff/";

std::optional<JSON> resultOf(const Ask& ask) {
  try {
    return JSON::parse(ask.result);
  } catch (const Base::JSONError&) {
    return std::nullopt;
  }
}

/// Until when it can be answered: where the approval queue does not have it, devices drop it long before its life ends.
double expiryOf(const Ask& ask, const Handoffs& handoffs) {
  if (ask.state == State::timedOut) return ask.endedAt.value_or(ask.expiresAt);
  SignIn& signIn = handoffs.services.signIn;
  const std::optional<double> last = ask.card ? signIn.lastMoment(*ask.card) : std::nullopt;
  return last ? *last - signIn.now() + handoffs.services.wall.since1970() : ask.expiresAt;
}

/// What every answer about an ask tells.
JSON::Object about(const Ask& ask, const Handoffs& handoffs) {
  const double expiresAt = expiryOf(ask, handoffs);
  JSON::Object body = {{"ask", ask.id}, {"state", Base::textOf(ask.state)}, {"expires_at", expiresAt}};
  if (ask.endedAt) {
    body["ended_at"] = *ask.endedAt;
  } else {
    const double left = expiresAt - handoffs.services.wall.since1970();
    body["expires_in"] = static_cast<int64_t>(std::ceil(std::max(left, 0.0)));
    if (ask.wakes) body["for"] = JSON{{"conv", ask.wakes->conv}, {"phone", ask.wakes->phone}};
  }
  return body;
}

void addCard(JSON::Object& body, const Ask& ask, const Handoffs& handoffs) {
  const auto reach = ask.card ? handoffs.services.signIn.reaches().reach(*ask.card) : std::nullopt;
  if (reach) body["card"] = reachOf(*reach);
}

/// The ask as it stands.
HTTPResponse shown(const Ask& ask, const Handoffs& handoffs) {
  JSON::Object body = about(ask, handoffs);
  addCard(body, ask, handoffs);
  if (const std::optional<JSON> result = resultOf(ask)) body["result"] = *result;
  return doorAnswer(200, std::move(body));
}

/// The ask's answer, for who waited for it.
HTTPResponse answered(const Ask& ask, const Handoffs& handoffs) {
  switch (ask.state) {
    case State::moved:
    case State::failed:
      return doorAnswer(ask.status, resultOf(ask).value_or(JSON(JSON::Object())));
    case State::refused:
      return doorAnswer(403, {{"error", "refused"}});
    case State::timedOut:
      return cardTimedOut(ask.card, handoffs.services.signIn.reaches());
    case State::withdrawn:
      return doorFailure(409, "withdrawn", "the ask was taken back");
    case State::asked:
      break;
  }
  JSON::Object body = about(ask, handoffs);
  addCard(body, ask, handoffs);
  body["error"] = "timed_out";
  body["note"] =
      "no answer yet, and the ask stays until expires_at: ask again with the same request, or GET /handoff/" + ask.id;
  return doorAnswer(408, std::move(body));
}

HTTPResponse unknownAsk() { return doorAnswer(404, {{"error", "unknown_ask"}}); }

/// Does what the person said about an ask; without a value nobody answered, or the asker took it back.
void settle(const std::string& id, const Asked& asked, std::optional<bool> approved, Handoffs& handoffs) {
  Outcome outcome = Outcome::timedOut;
  HandoffAsks::Outcome end{State::timedOut};
  if (approved == false) {
    outcome = Outcome::declined;
    end = {State::refused};
  } else if (approved && handoffs.asks->begin(id)) {
    HTTPResponse response = carryOut(asked, handoffs);
    const bool moved = response.status == 200;
    outcome = moved ? Outcome::moved : Outcome::failed;
    end = {moved ? State::moved : State::failed, std::move(response.body), response.status};
  }
  handoffs.services.shelf.record({asked.by.who(), asked.request.source, asked.request.to, outcome});
  handoffs.asks->end(id, std::move(end));
}

void raise(const std::string& id, const Asked& asked, Handoffs& handoffs) try {
  SignIn& signIn = handoffs.services.signIn;
  const Request& request = asked.request;
  const SignIn::Held held = signIn.hold(
      {.asker = asked.by.who(),
       .handoff = Handoff::Card{Card::Move{request.source, request.to, request.replace, request.note, asked.keptFor}},
       .session = asked.session},
      {PlimCore::CardAsk::Handoff{asked.by.who(), asked.from, request.to.text()}},
      {.by = asked.by.id,
       .life = signIn.policy().handoffHoldLife,
       .deviceLife = signIn.policy().handoffCardLife,
       .inRequest = [asks = handoffs.asks, id] { return asks->isAttended(id); },
       .ended =
           [moving = handoffs.moving, &handoffs, id, asked = Asked(asked)](std::optional<bool> approved,
                                                                           const auto& by) mutable {
             asked.approvedBy = by;
             moving->start([&handoffs, id, asked, approved] { settle(id, asked, approved, handoffs); });
           }});
  const double expiresAt = held.until - signIn.now() + handoffs.services.wall.since1970();
  const bool open = handoffs.asks->raised(id, held.id, expiresAt, held.queued ? asked.session : std::nullopt);
  if (!open) signIn.withdraw(held.id);  // taken back before the card had its number
} catch (...) {
  handoffs.asks->withdraw(id);  // nobody was asked
  throw;
}

/// Takes an ask back; false when the secret is on its way.
bool withdraw(const Ask& ask, Handoffs& handoffs) {
  if (!handoffs.asks->withdraw(ask.id)) return false;
  const std::optional<Ask> now = handoffs.asks->ask(ask.id, ask.owner);  // the card may have come up just before
  if (now && now->card) handoffs.services.signIn.withdraw(*now->card);
  return true;
}

/// The same, and waits for the end of one that is on its way.
void takeBack(const Ask& ask, Handoffs& handoffs) {
  if (withdraw(ask, handoffs)) return;
  HandoffAsks::Attending(*handoffs.asks, ask.id).wait(handoffs.services.signIn.policy().handoffWaitMax);
}

void waitFor(const Ask& ask, const HTTPRequest& request, Handoffs& handoffs) {
  const size_t query = request.path.find('?');
  const SignIn::Fields fields = SignIn::fields(query == std::string::npos ? "" : request.path.substr(query + 1));
  const auto wanted = fields.find("wait");
  const double seconds = wanted == fields.end() ? 0 : Base::decimalNumber(wanted->second).value_or(0);
  HandoffAsks::Attending(*handoffs.asks, ask.id)
      .wait(std::clamp(seconds, 0.0, handoffs.services.signIn.policy().handoffWaitMax));
}

/// The asker gets this, unless they left before.
void took(const Ask& ask, Handoffs& handoffs) {
  if (ask.state != State::asked && !Base::currentStop().stop_requested()) handoffs.asks->took(ask.id);
}

}  // namespace

void endLapsed(Handoffs& handoffs) {
  const std::vector<Ask> open = handoffs.asks->open();
  if (open.empty()) return;
  const std::vector<HandoffKey> keys = handoffs.services.keys.all();
  for (const Ask& each : open) {
    if (std::ranges::find(keys, each.owner, &HandoffKey::id) == keys.end()) withdraw(each, handoffs);
  }
}

HTTPResponse askMove(const Asked& asked, Handoffs& handoffs) {
  const PlimCore::ToolPolicy& policy = handoffs.services.signIn.policy();
  const auto [found, id] = handoffs.asks->open(asked.by.id, asked.request, policy.handoffHoldLife);
  std::optional<HandoffAsks::Attending> attending;
  if (!asked.hold) attending.emplace(*handoffs.asks, id);
  if (found == HandoffAsks::Found::opened) {
    try {
      raise(id, asked, handoffs);
    } catch (const PlimCore::CannotAsk& error) {
      return doorFailure(429, "too_many", error.what());
    }
  }
  if (attending) attending->wait(policy.mcpSignInAskLife);
  const std::optional<Ask> ask = handoffs.asks->ask(id, asked.by.id);
  if (!ask) return unknownAsk();
  took(*ask, handoffs);
  if (!asked.hold) return answered(*ask, handoffs);
  if (ask->state != State::asked) return shown(*ask, handoffs);
  JSON::Object body = about(*ask, handoffs);
  body["ok"] = true;
  return doorAnswer(202, std::move(body));
}

HTTPResponse heldAsk(const HTTPRequest& request, const HandoffKey& by, Handoffs& handoffs) {
  const std::string route = request.path.substr(0, request.path.find('?'));
  const std::string id = route.substr(prefix.size());
  const bool takesBack = request.method == "DELETE";
  if (!takesBack && request.method != "GET") return HTTPResponse::text(405, "GET or DELETE " + route);
  if (id == "features") {
    if (takesBack) return HTTPResponse::text(405, "GET " + route);
    return doorAnswer(200, {{"features", JSON::Array{"mac"}}});
  }
  const std::optional<Ask> before = handoffs.asks->ask(id, by.id);
  if (!before) {
    return doorFailure(404, "unknown_ask", "no such ask for this key, or it ended more than a day ago");
  }
  if (takesBack) {
    takeBack(*before, handoffs);
  } else {
    waitFor(*before, request, handoffs);
  }
  const Ask now = handoffs.asks->ask(id, by.id).value_or(*before);
  took(now, handoffs);
  return shown(now, handoffs);
}

}  // namespace PlimMCP::Handoff
