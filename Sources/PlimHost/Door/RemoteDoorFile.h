#pragma once

#include <optional>
#include <string>

#include "Base/JSON/Record.h"

/// Where agents of other machines reach this host: the file remote-door.json, which the relay's side writes and
/// everybody else only shows.
namespace plim_host::RemoteDoorFile {

struct State {
  std::optional<std::string> url;      ///< of the open door
  std::optional<std::string> problem;  ///< why it is not open
  bool operator==(const State&) const = default;
};
BASE_JSON(State);

/// Problems are logged.
void save(const State& state);
/// Missing when there is no file that can be read.
std::optional<State> load();
/// Of the open door; missing when nothing leads to it.
std::optional<std::string> address();
void clear();

}  // namespace plim_host::RemoteDoorFile
