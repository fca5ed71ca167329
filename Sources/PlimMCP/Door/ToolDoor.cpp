#include "PlimMCP/Door/ToolDoor.h"

#include <cmath>

#include "PlimMCP/Door/TokenGuard.h"

namespace PlimMCP {

HTTPResponse doorAnswer(int status, const JSON& body) {
  return {.status = status,
          .body = body.encoded({.escapeSlash = true}),
          .contentType = "application/json",
          .headers = {{"Cache-Control", "no-store"}}};
}

std::string_view formOf(const HTTPRequest& request) {
  return request.body.size() <= HTTPLimits::form ? std::string_view(request.body) : std::string_view();
}

JSON::Object bodyOf(const HTTPRequest& request) {
  try {
    JSON body = JSON::parse(formOf(request));
    return body.object() ? *body.object() : JSON::Object();
  } catch (const Base::JSONError&) {
    return {};
  }
}

HTTPResponse doorFailure(int status, std::string_view error, std::string_view note) {
  // People read it in a terminal, paths and all.
  return {status, JSON{{"error", error}, {"note", note}}.encoded(), "application/json"};
}

std::optional<HTTPResponse> foreignOrigin(const HTTPRequest& request) {
  const std::string_view origin = request.header("origin");
  if (origin.empty() || HTTPDoor::isLocal(origin)) return std::nullopt;
  return HTTPResponse::text(403, "origin " + std::string(origin) + " is not allowed");
}

ToolDoor::ToolDoor(const MCPServer& server) : server_(server) {
  add({std::string(path()), "POST", [this](const HTTPRequest& request) { return callTools(request); }});
  add({std::string(path()), "DELETE", [this](const HTTPRequest& request) { return endSession(request); }});
  add({"/healthz", "GET", [](const HTTPRequest&) { return HTTPResponse::text(200, "ok"); }});
}

void ToolDoor::openTo(std::string token) {
  token_ = std::move(token);
  recognise(
      [this](const std::string& given) { return opensTo(given) ? std::optional(Caller::tokenFile()) : std::nullopt; });
}

HTTPResponse ToolDoor::respond(const HTTPRequest& request) const {
  std::string_view target = std::string_view(request.path).substr(0, request.path.find('?'));
  const Route* found = nullptr;
  std::string allowed;
  for (const Route& route : routes_) {
    bool fits = route.path.ends_with('/') ? target.starts_with(route.path) : target == route.path;
    if (!fits) continue;
    found = &route;
    if (route.method.empty() || route.method == request.method) break;
    allowed += (allowed.empty() ? "" : ", ") + route.method;
  }
  if (!found) return otherwise_ ? otherwise_(request) : HTTPResponse::text(404, "not found");
  // A page of the web that runs in the person's browser must not reach the tools.
  std::string_view origin = request.header("origin");
  if (target == path() && !origin.empty() && !isLocal(origin))
    return HTTPResponse::text(403, "this Origin may not call");
  if (found->method.empty() || found->method == request.method) return found->answer(request);
  HTTPResponse refusal =
      HTTPResponse::text(405, found->otherMethod.empty() ? allowed + " " + std::string(target) : found->otherMethod);
  refusal.headers["Allow"] = allowed;
  return refusal;
}

std::optional<Caller> ToolDoor::holder(const std::string& token) const {
  for (const Recognise& way : ways_) {
    if (std::optional<Caller> caller = way(token)) return caller;
  }
  return std::nullopt;
}

bool ToolDoor::knows(const HTTPRequest& request) const {
  std::optional<std::string> token = bearer(request.header("authorization"));
  return token && holder(*token);
}

std::variant<Caller, HTTPResponse> ToolDoor::callerOf(const HTTPRequest& request) const {
  std::optional<std::string> token = bearer(request.header("authorization"));
  if (!token) {
    return challenged(request, doorFailure(401, "no_key", "Send the key as \"Authorization: Bearer KEY\"."));
  }
  std::optional<Caller> caller = holder(*token);
  if (!caller) return stranger(request, *token);
  if (guard_) guard_->fitted(*token);
  // A shell command's pass stands for its agent whole.
  auto fill = [&](std::optional<std::string>& known, std::string_view name) {
    std::string_view value = request.header(name);
    if (caller->identity.empty() && !known && !value.empty()) known = value;
  };
  fill(caller->session, "mcp-session-id");
  const bool introducesItself = caller->session || !request.header("mcp-method").empty();  // newer versions send that
  if (introducesItself && caller->identity.empty() && request.sender) caller->process = request.sender();
  fill(caller->conversation, "x-conv");
  fill(caller->phone, "x-phone");
  if (hasSignIn() && !caller->base) caller->base = request.base();
  return std::move(*caller);
}

/// Tells the caller where to sign in.
HTTPResponse ToolDoor::challenged(const HTTPRequest& request, HTTPResponse refusal) const {
  std::optional<std::string> challenge = challenge_ ? challenge_(request) : std::nullopt;
  refusal.headers["WWW-Authenticate"] = challenge.value_or("Bearer");
  return refusal;
}

/// The answer to a token that lets nobody in.
HTTPResponse ToolDoor::stranger(const HTTPRequest& request, const std::string& token) const {
  if (strangerCame_) strangerCame_();
  if (guard_ && !guard_->everFitted(token) && !(wasGood_ && wasGood_(token))) {
    const auto seconds = static_cast<int64_t>(std::ceil(guard_->locked()));
    if (seconds > 0) {
      HTTPResponse refusal =
          doorFailure(429, "locked", "Too many wrong keys came. Try again in " + std::to_string(seconds) + " seconds.");
      refusal.headers["Retry-After"] = std::to_string(seconds);
      return refusal;
    }
    guard_->missed();
  }
  return challenged(request, doorFailure(401, "unknown_key",
                                         "No agent has this key here; it may have been cut off. Ask the person for a "
                                         "new one."));
}

HTTPResponse ToolDoor::endSession(const HTTPRequest& request) const {
  std::variant<Caller, HTTPResponse> caller = callerOf(request);
  if (auto* refusal = std::get_if<HTTPResponse>(&caller)) return *refusal;
  server_.endSession(std::get<Caller>(caller));
  return {200};
}

HTTPResponse ToolDoor::callTools(const HTTPRequest& request) const {
  std::variant<Caller, HTTPResponse> caller = callerOf(request);
  if (auto* refusal = std::get_if<HTTPResponse>(&caller)) return *refusal;
  const Caller& known = std::get<Caller>(caller);
  if (called_) called_(known);
  ToolAnswer answer = server_.handle({.body = request.body,
                                      .version = request.header("mcp-protocol-version"),
                                      .method = request.header("mcp-method"),
                                      .name = request.header("mcp-name")},
                                     known);
  if (!answer.body) return {202};
  HTTPResponse response{answer.status, std::move(*answer.body), "application/json"};
  // Several clients may share a token. Each gets a session when it introduces itself, and names it from then on. One
  // that nobody knows any more is as good: clients that are told so do not introduce themselves again.
  if (answer.session) response.headers["Mcp-Session-Id"] = *answer.session;
  return response;
}

}  // namespace PlimMCP
