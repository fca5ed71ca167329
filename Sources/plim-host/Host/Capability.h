#pragma once

#include "PlimCore/Actions/Actor.h"

namespace PlimMCP {
class ToolDoor;
struct RunnerServices;
}  // namespace PlimMCP

namespace plim_host {

/// Something of the host that agents reach. Its class builds and owns what it takes, and adds it to each of their doors
/// as the door is made; it outlives the doors. AgentServices.cpp lists them all.
class Capability {
 public:
  virtual ~Capability() = default;
  /// Gives the tools what they work with; `tools.door` says behind which door they are.
  virtual void equip(PlimMCP::RunnerServices&) {}
  /// Adds routes, and ways to recognise a caller.
  virtual void extend(PlimMCP::ToolDoor&, PlimCore::AgentDoor) {}
};

}  // namespace plim_host
