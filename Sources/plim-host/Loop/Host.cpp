#include "plim-host/Loop/Host.h"

namespace plim_host {

using PlimProtocol::MessageKind;

void Host::broadcast(MessageKind kind, const std::string& payload) const {
  for (const auto& [link, client] : clients) client.send(kind, payload);
}

void Host::broadcast(MessageKind kind, const std::function<std::string(PlimWords::Lang)>& say) const {
  std::map<PlimWords::Lang, std::string> said;
  for (const auto& [link, client] : clients) {
    auto [it, isNew] = said.try_emplace(client.language);
    if (isNew) it->second = say(client.language);
    client.send(kind, it->second);
  }
}

}  // namespace plim_host
