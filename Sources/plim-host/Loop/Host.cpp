#include "plim-host/Loop/Host.h"

#include <tuple>

#include "PlimCore/Devices/DeviceRoster.h"
#include "PlimCore/Person/PromptDesk.h"
#include "PlimCore/Remote/Following.h"
#include "PlimHost/Reach/Reach.h"
#include "PlimProtocol/Messages/Options.h"
#include "plim-host/Loop/AgentSeen.h"
#include "plim-host/Loop/BrowserShown.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DesktopShown.h"
#include "plim-host/Loop/HostHistory.h"
#include "plim-host/Loop/KeptRows.h"
#include "plim-host/Loop/PlimCard.h"
#include "plim-host/Loop/RemoteDoorState.h"
#include "plim-host/Loop/UnlockState.h"
#include "plim-host/Loop/UpdateWatch.h"
#include "plim-host/Loop/VaultCheck.h"

namespace plim_host {

using PlimProtocol::MessageKind;

struct Subjects::All {
  PlimCore::DeviceRoster devices;
  std::tuple<Clients, PlimCore::ClientRoster<uint64_t>, std::optional<LastAgent>, std::vector<AgentLine>,
             PlimProtocol::HostOptions, KeptRows, Reach, DesktopShown, PlimCore::PromptDesk, std::vector<PlimCard>,
             UnlockState, RemoteDoorState, VaultShown, VaultCheck, HostHistory, BrowserShown, UpdateWatch>
      others = {};
};

Subjects::Subjects(const PlimCore::Policy& policy) : all_(new All{.devices = {{}, policy}}) {}

template <class Subject>
Subjects::operator Subject&() const {
  if constexpr (std::is_same_v<Subject, PlimCore::DeviceRoster>) {
    return all_->devices;
  } else {
    return std::get<Subject>(all_->others);
  }
}
template Subjects::operator PlimCore::DeviceRoster&() const;
template Subjects::operator Clients&() const;
template Subjects::operator PlimCore::ClientRoster<uint64_t>&() const;
template Subjects::operator std::optional<LastAgent>&() const;
template Subjects::operator std::vector<AgentLine>&() const;
template Subjects::operator PlimProtocol::HostOptions&() const;
template Subjects::operator KeptRows&() const;
template Subjects::operator Reach&() const;
template Subjects::operator DesktopShown&() const;
template Subjects::operator PlimCore::PromptDesk&() const;
template Subjects::operator std::vector<PlimCard>&() const;
template Subjects::operator UnlockState&() const;
template Subjects::operator RemoteDoorState&() const;
template Subjects::operator VaultShown&() const;
template Subjects::operator VaultCheck&() const;
template Subjects::operator HostHistory&() const;
template Subjects::operator BrowserShown&() const;
template Subjects::operator UpdateWatch&() const;

Client* Host::client(uint64_t link) const {
  const auto found = clients.find(link);
  return found == clients.end() ? nullptr : &found->second;
}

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
