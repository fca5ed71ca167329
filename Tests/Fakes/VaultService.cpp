#include "Fakes/VaultService.h"

#include "System/Crypto/P256.h"

VaultService::Answer VaultService::answer(const WebServer::Request& request) {
  Answer given = honestAnswer(request);
  if (const auto change = meddling) change(request, given);
  return given;
}

System::HTTPS::Response VaultService::send(const System::HTTPS::Request& request) const {
  WebServer::Request asked{request.method, request.url.substr(request.url.find("/v1/")), {}, request.body};
  Answer given = const_cast<VaultService*>(this)->answer(asked);
  return {given.status, {}, std::move(given.body)};
}

std::vector<PlimVault::VaultState> VaultService::states(const std::string& vault) {
  std::lock_guard hold(lock_);
  return states_[vault];
}

void VaultService::restore(const PlimVault::VaultState& state) {
  std::lock_guard hold(lock_);
  States& states = states_[state.members.vault];
  std::erase_if(states, [&](const auto& each) { return each.version >= state.version; });
  states.push_back(state);
}

VaultService::Answer VaultService::honestAnswer(const WebServer::Request& request) {
  std::lock_guard hold(lock_);
  const std::vector<std::string_view> path = Base::split(request.path, '/');
  if (path.size() < 3 || path[0] != "v1") return {404};
  const std::string id(path[2]);
  if (path[1] == "joins") return joinAnswer(id, path.size() == 4, request);
  if (path[1] != "vaults" || path.size() != 4) return {404};
  return vaultAnswer(id, std::string(path[3]), request.body);
}

bool VaultService::isMember(const std::string& key, const PlimVault::VaultState& state) {
  return std::ranges::any_of(state.members.members, [&](auto& each) { return each.key.signing.bytes == key; });
}

VaultService::Answer VaultService::vaultAnswer(const std::string& vault, const std::string& op,
                                               const std::string& body) {
  const Base::JSON envelope = Base::JSON::parse(body);
  const auto part = [&](std::string_view name) { return Base::fromJSON<Base::Data>(*envelope[name]).bytes; };
  const std::string key = part("key"), bytes = part("record");
  if (!System::signedBy(key, part("signature"), bytes)) return {401};
  const Base::JSON record = Base::JSON::parse(bytes);
  if (*record["vault"]->string() != vault || *record["op"]->string() != op) return {400};

  States& states = states_[vault];
  if (op == "write") return write(states, key, record);
  if (states.empty()) return {404};
  // Former members may read on, and so learn that they are out.
  if (std::ranges::none_of(states, [&](auto& each) { return isMember(key, each); })) return {403};
  if (op == "read") return {200, Base::toJSON(states.back()).encoded()};
  if (op != "lists") return {404};
  Base::JSON::Array lists;
  for (const auto& each : states) {
    Base::JSON list = Base::toJSON(each.members);
    if (lists.empty() || lists.back() != list) lists.push_back(std::move(list));
  }
  return {200, Base::JSON{{"lists", lists}}.encoded()};
}

VaultService::Answer VaultService::write(States& states, const std::string& key, const Base::JSON& record) {
  auto next = Base::fromJSON<PlimVault::VaultState>(*record["state"]);
  if (!isMember(key, states.empty() ? next : states.back())) return {403};
  const int64_t version = states.empty() ? 0 : states.back().version;
  const bool isTaken = Base::fromJSON<int64_t>(*record["expect"]) == version;
  if (isTaken) {
    next.version = version + 1;
    states.push_back(std::move(next));
  }
  return {isTaken ? 200 : 409, Base::JSON{{"version", version + isTaken}}.encoded()};
}

VaultService::Answer VaultService::joinAnswer(const std::string& id, bool isAnswer, const WebServer::Request& request) {
  const auto box = boxes_.find(id);
  if (request.method == "GET") {
    return box == boxes_.end() ? Answer{404} : Answer{200, Base::toJSON(box->second).encoded()};
  }
  const Base::JSON body = Base::JSON::parse(request.body);
  if (isAnswer) {
    if (box == boxes_.end()) return {404};
    box->second.answer = Base::fromJSON<Base::Data>(*body["answer"]);
    return {204};
  }
  return {boxes_.emplace(id, Base::fromJSON<PlimVault::JoinBox>(body)).second ? 204 : 409};
}
