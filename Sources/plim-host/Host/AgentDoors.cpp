#include "plim-host/Host/AgentDoors.h"

#include <algorithm>

#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Log/StandingTrouble.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "System/Net/SocketOwner.h"
#include "plim-host/Host/AgentServices.h"
#include "plim-host/Host/Ground.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {
namespace {

using PlimWords::phrase;

constexpr const char* tokenFile = "mcp-token";

std::string addressOf(uint16_t port) { return "http://127.0.0.1:" + std::to_string(port) + "/mcp"; }

}  // namespace

AgentDoors::AgentDoors(AgentServices& agents) : agents_(agents) {
  const Launch& launch = agents.ground().launch;
  if (launch.mcpPort != 0) {
    const std::string address = addressOf(launch.mcpPort);
    const std::string file = (PlimCore::PlimFolder::path() / tokenFile).string();
    const std::shared_ptr<PlimMCP::ToolDoor> door = agents.localDoor(address);
    door->onStranger([said = "mcp: an agent was turned away, as nobody here knows its key. The token of this "
                             "computer's agents is in " +
                             file] { logStanding(said); });
    add({.port = launch.mcpPort,
         .door = door,
         .callers = MCPListener::Callers::own,
         .said = "mcp on " + address + ", bearer token in " + file});
  }
  if (launch.mcpRemotePort != 0) {
    const std::string address = addressOf(launch.mcpRemotePort);
    remote_ = agents.remoteDoor(address);
    add({.port = launch.mcpRemotePort,
         .door = remote_,
         .callers = MCPListener::Callers::any,
         .said = "mcp on " + address +
                 ", REMOTE door: sign in from a connector (Claude, ChatGPT) and approve on a device; reachable from "
                 "outside only through a tunnel you open (docs/mcp.md, Remote); plim-host tokens lists sign-ins"});
  }
}

void AgentDoors::add(Door door) {
  open(door);
  if (!door.server) logLine("mcp: " + say(door.problem, PlimWords::Lang::en) + ". Tried again until it opens");
  doors_.push_back(std::move(door));
}

void AgentDoors::open(Door& door) {
  try {
    if (door.door != remote_ && token_.token.empty()) takeToken(*door.door);
    serve(door);
  } catch (const std::exception& error) {
    door.problem = phrase("에이전트가 들어오지 못해요: %@", PlimWords::whyOf(error));
  }
}

void AgentDoors::serve(Door& door) {
  try {
    door.server = MCPListener::serve(door.port, door.door, logLine, door.callers);
    logLine(door.said);
  } catch (const System::NetError& error) {
    const bool isTaken = System::ownerOfSocket("127.0.0.1", door.port, 0).has_value();
    door.problem = isTaken
                       ? phrase("다른 프로그램이 %@번 포트를 쓰고 있어서 에이전트가 들어오지 못해요. 비면 바로 열어요",
                                std::to_string(door.port))
                       : phrase("에이전트가 들어오지 못해요: %@", PlimWords::whyOf(error));
    if (door.door != remote_) renewToken(door);
  }
}

void AgentDoors::takeToken(PlimMCP::ToolDoor& door) {
  token_ = MCPListener::token(tokenFile);
  agents_.letIn(door, token_.token);
}

void AgentDoors::renewToken(Door& door) {
  if (isRenewed_) return;
  const std::optional<std::string> why = MCPListener::renewIfOthersListen(door.port, token_);
  if (!why) return;
  isRenewed_ = true;
  logLine("mcp: " + *why);
  takeToken(*door.door);
}

bool AgentDoors::anyOpen() const {
  return std::ranges::any_of(doors_, [](const Door& each) { return each.server != nullptr; });
}

void AgentDoors::joins(Host& host) {
  constexpr double pause = 5;
  host.closedDoors.clear();
  for (const Door& each : doors_) {
    if (!each.server) host.closedDoors[each.port] = each.problem;
  }
  if (host.closedDoors.empty()) return;
  again_ = host.timer.after(pause, [this, post = host.post] {
    post({"agentsPort", [this](Host& host) {
            for (Door& each : doors_) {
              if (!each.server) open(each);
            }
            joins(host);
          }});
  });
}

}  // namespace plim_host
