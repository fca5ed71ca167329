#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/JSON.h"
#include "PlimFill/Fill/FillLine.h"

/// What describes the host as a program that runs from login on. Nothing here touches a file.
namespace plim_host::HostService {

inline constexpr std::string_view label = "app.plim.mac";
/// The service by which the smaller programs reach the host.
inline constexpr std::string_view fillLine = PlimFill::FillLine::service;

/// The path is that of a program in an application's folder.
bool isInApp(std::string_view path);
/// The application lies where it may soon be gone: where it was downloaded to, or on a disk that is taken out.
bool isMovedAside(std::string_view path);
/// The person opened the application itself, so that the host only shows its set-up window.
bool opensSetup(const std::vector<std::string>& arguments, const std::optional<std::string>& executable,
                const std::optional<std::string>& serviceName);

/// The host's arguments as they are kept: with an identity, whose path does not depend on the folder.
std::vector<std::string> arguments(std::vector<std::string> arguments, const std::string& folder);

struct Agent {
  std::string executable;
  std::vector<std::string> arguments;
  std::string log;
  std::string folder;
};
/// The property list of the login agent.
Base::JSON propertyList(const Agent& agent);
/// It lacks the fill line, and has to be written anew.
bool isStale(const Base::JSON& propertyList);

// From what "launchctl print" tells of the agent.

bool holdsFillLine(std::string_view print);
struct Status {
  std::optional<std::string> state;
  std::optional<int64_t> pid;
  bool operator==(const Status&) const = default;
};
Status status(std::string_view print);

}  // namespace plim_host::HostService
