#include "PlimMCP/Door/AgentDoor.h"

namespace PlimMCP {

HTTPResponse doorFailure(int status, std::string_view error, std::string_view note) {
  return {status, JSON{{"error", error}, {"note", note}}.encoded(), "application/json"};
}

AgentDoor::Recognise tokenFileCaller(std::string token) {
  return [token = std::move(token)](const std::string& given) {
    return HTTPDoor::same(given, token) ? std::optional(Caller::tokenFile()) : std::nullopt;
  };
}

AgentDoor::AgentDoor(const MCPServer& server) : server_(server) {
  add({std::string(path()), "POST", [this](const HTTPRequest& request) { return callTools(request); }});
  add({"/healthz", "GET", [](const HTTPRequest&) { return HTTPResponse::text(200, "ok"); }});
}

HTTPResponse AgentDoor::respond(const HTTPRequest& request) const {
  std::string_view target = std::string_view(request.path).substr(0, request.path.find('?'));
  const Route* found = nullptr;
  for (const Route& route : routes_) {
    bool fits = route.path.ends_with('/') ? target.starts_with(route.path) : target == route.path;
    if (!fits) continue;
    found = &route;
    if (route.method.empty() || route.method == request.method) break;
  }
  if (!found) return HTTPResponse::text(404, "not found");
  // A page of the web that runs in the person's browser must not reach the tools.
  std::string_view origin = request.header("origin");
  if (target == path() && !origin.empty() && !isLocal(origin))
    return HTTPResponse::text(403, "this Origin may not call");
  if (found->method.empty() || found->method == request.method) return found->answer(request);
  HTTPResponse refusal = HTTPResponse::text(
      405, found->otherMethod.empty() ? found->method + " " + std::string(target) : found->otherMethod);
  refusal.headers["Allow"] = found->method;
  return refusal;
}

std::variant<Caller, HTTPResponse> AgentDoor::callerOf(const HTTPRequest& request) const {
  std::optional<std::string> token = bearer(request.header("authorization"));
  if (!token) {
    HTTPResponse refusal = doorFailure(401, "no_key", "Send the key as \"Authorization: Bearer KEY\".");
    std::optional<std::string> challenge = challenge_ ? challenge_(request) : std::nullopt;
    refusal.headers["WWW-Authenticate"] = challenge.value_or("Bearer");
    return refusal;
  }
  for (const Recognise& way : ways_) {
    std::optional<Caller> caller = way(*token);
    if (!caller) continue;
    auto text = [&](std::string_view name) {
      std::string_view value = request.header(name);
      return value.empty() ? std::nullopt : std::optional(std::string(value));
    };
    caller->session = PlimCore::AgentSession::of(text("x-conv"), text("x-phone"));
    return *caller;
  }
  return doorFailure(401, "unknown_key",
                     "No agent has this key here; it may have been cut off. Ask the person for a new one.");
}

HTTPResponse AgentDoor::callTools(const HTTPRequest& request) const {
  std::variant<Caller, HTTPResponse> caller = callerOf(request);
  if (auto* refusal = std::get_if<HTTPResponse>(&caller)) return *refusal;
  std::optional<std::string> answer = server_.handle(request.body, std::get<Caller>(caller));
  if (!answer) return {202};
  return {200, std::move(*answer), "application/json"};
}

}  // namespace PlimMCP
