#include "Fakes/RemoteAgent.h"

#include "PlimCore/Files/PlimFolder.h"
#include "System/HTTPS/Client.h"

RemoteAgent::RemoteAgent(const PlimMCP::AgentKeys::Reach& reach) {
  plim_host::AgentKeyFile file(PlimCore::PlimFolder::path(), [](const auto&) {});
  made = PlimMCP::KeyBook(Base::systemWallClock(), file).issue("Ann", reach).value();
}

Base::JSON RemoteAgent::send(const std::string& method, const Base::JSON& params) const {
  const Base::JSON request = {{"jsonrpc", "2.0"}, {"id", 1}, {"method", method}, {"params", params}};
  return Base::JSON::parse(System::HTTPS::Client()
                               .send({.method = "POST",
                                      .url = "http://127.0.0.1:" + port + "/mcp",
                                      .headers = {{"Authorization", "Bearer " + made.value}},
                                      .body = request.encoded()})
                               .body);
}

Base::JSON RemoteAgent::call(const std::string& tool, const Base::JSON& arguments) const {
  const Base::JSON answer = send("tools/call", {{"name", tool}, {"arguments", arguments}});
  const Base::JSON* result = answer["result"];
  return result ? *(*result)["structuredContent"] : answer;
}
