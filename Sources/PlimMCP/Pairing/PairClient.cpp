#include "PlimMCP/Pairing/PairClient.h"

#include "Base/Text/Coding.h"
#include "PlimCore/Settings/ToolPolicy.h"

namespace PlimMCP {
namespace {

using Base::JSON;

constexpr std::string_view askPath = "/pairs/challenge";
constexpr std::string_view keysPath = "/pair-agent-keys";

/// What is no object counts as an empty one.
JSON bodyOf(const HTTPResponse& response) {
  try {
    return JSON::parse(response.body);
  } catch (const Base::JSONError&) {
    return {};
  }
}

PairClient::Failure failure(const JSON& body) {
  return {body.textAt("error").value_or("bad_reply"), body.wholeAt("retry_after"), body.textAt("note").value_or("")};
}

JSON::Array list(const std::vector<std::string>& names) { return {names.begin(), names.end()}; }

std::string bodyOf(const PairRequest& request, const std::string& signature) {
  JSON reach{{"collections", list(request.reach.collections)},
             {"items", list(request.reach.items)},
             {"names", request.reach.names}};
  return JSON{{"host_key", Base::base64(request.hostKey)},
              {"signature", Base::base64(signature)},
              {"challenge", request.challenge},
              {"name", request.name},
              {"agent", request.agent},
              {"key_sha256", request.keySHA256},
              {"reach", std::move(reach)}}
      .encoded();
}

std::variant<PairClient::Done, PairClient::Failure> read(const HTTPResponse& response) {
  JSON body = bodyOf(response);
  std::optional<std::string> key = body.textAt("key_id");
  std::optional<std::string> pair = body.textAt("pair");
  if (response.status != 200 || !body.isTrue("ok") || !key || !pair) return failure(body);
  return PairClient::Done{*key, *pair, body.textAt("mcp_url"), body.isTrue("already")};
}

/// One exchange, with a challenge of its own.
std::variant<PairClient::Done, PairClient::Failure> exchange(const PairClient& client, const PairClient::Ask& ask,
                                                             const std::function<void(const std::string&)>& shown) {
  using Failure = PairClient::Failure;
  std::optional<HTTPResponse> given = client.send({.method = "GET", .path = std::string(askPath)});
  if (!given) return Failure{"unreachable"};
  JSON body = bodyOf(*given);
  std::optional<std::string> challenge = body.textAt("challenge");
  if (given->status != 200 || !challenge) return failure(body);

  // Whoever passes a question on cannot get a key of another machine for it.
  const std::optional<std::string> from = PairRequest::doorIn(*challenge);
  if (from && *from != client.door) return Failure{"other_door"};

  PairRequest request{client.hostKey, *challenge, ask.name, ask.agent, ask.reach, ask.keySHA256};
  std::optional<std::string> signature = client.sign(request.message());
  if (!signature) return Failure{"unsigned"};
  shown(PairNumber::make(client.hostKey, *challenge, client.sha256));

  std::optional<HTTPResponse> answer = client.send({.method = "POST",
                                                    .path = std::string(keysPath),
                                                    .headers = {{"content-type", "application/json"}},
                                                    .body = bodyOf(request, *signature)});
  return answer ? read(*answer) : Failure{"unreachable"};
}

}  // namespace

std::variant<PairClient::Done, PairClient::Failure> PairClient::ask(
    const Ask& ask, const std::function<void(const std::string&)>& shown) const {
  auto outcome = exchange(*this, ask, shown);
  auto* failure = std::get_if<Failure>(&outcome);
  bool late = failure && failure->code == "bad_challenge";  // it was good for too short a time
  return late ? exchange(*this, ask, shown) : outcome;
}

double PairClient::wait(const HTTPRequest& request, const PlimCore::ToolPolicy& policy) {
  return policy.pairAnswerMargin + (request.path == keysPath ? policy.pairCardLife : 0);
}

int PeerLink::status(std::string_view code) {
  static const std::map<std::string_view, int> statuses{
      {"not_open", 403},    {"refused", 403},   {"wrong_number", 403}, {"bad_signature", 403}, {"busy", 429},
      {"cooling", 429},     {"timed_out", 408}, {"name_taken", 409},   {"paired", 409},        {"key_conflict", 409},
      {"unreachable", 502}, {"bad_reply", 502}, {"other_door", 502}};
  auto found = statuses.find(code);
  return found == statuses.end() ? 400 : found->second;
}

}  // namespace PlimMCP
