#include "Fakes/JoinServer.h"

WebServer::Answer JoinServer::answer(const WebServer::Request& request) {
  constexpr std::string_view place = "/v1/joins/";
  if (!request.path.starts_with(place)) return {404};
  const std::string id = request.path.substr(place.size());
  std::lock_guard hold(lock_);
  if (request.method == "POST") {
    boxes_[id] = Base::fromJSON<PlimVault::JoinBox>(Base::JSON::parse(request.body));
    return {taken};
  }
  const auto box = boxes_.find(id);
  if (box == boxes_.end()) return {404};
  if (std::optional<std::string> given = device_(id, box->second.ask.bytes)) box->second.answer = Base::Data{*given};
  return {200, Base::toJSON(box->second).encoded()};
}
