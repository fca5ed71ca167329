#include "PlimHost/Approval/QueueSeat.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <limits>

#include "Base/JSON/JSON.h"
#include "Base/Text/URL.h"
#include "PlimMCP/Approval/ApprovalWire.h"
#include "System/Net/SocketOwner.h"
#include "System/Processes/Age.h"

namespace plim_host::QueueSeat {
namespace {

/// The file or folder belongs to the user and nobody else can change it.
bool isOurs(const Base::Path& path) {
  struct stat about;
  return lstat(path.c_str(), &about) == 0 && !S_ISLNK(about.st_mode) && about.st_uid == geteuid() &&
         (about.st_mode & (S_IWGRP | S_IWOTH)) == 0;
}

std::optional<pid_t> pidIn(const std::string& bytes) {
  try {
    Base::JSON json = Base::JSON::parse(bytes);
    const Base::JSON* pid = json["pid"];
    const Base::JSON::Number* number = pid ? pid->exactNumber() : nullptr;
    const int64_t* whole = number ? std::get_if<int64_t>(&number->whole) : nullptr;
    if (whole && *whole >= 1 && *whole <= std::numeric_limits<pid_t>::max()) return static_cast<pid_t>(*whole);
  } catch (const Base::JSONError&) {
  }
  return std::nullopt;
}

Door look(const Base::Path& file) {
  std::optional<std::string> bytes;
  try {
    bytes = Base::readFile(file);
  } catch (const Base::FileError&) {
    return {Door::State::unreadable};
  }
  if (!bytes) return {Door::State::missing};
  if (!isOurs(file) || !isOurs(file.parent_path())) return {Door::State::unreadable};
  std::optional<std::string> url = PlimMCP::ApprovalWire::seatURL(*bytes);
  if (!url) return {Door::State::unusable, {}, pidIn(*bytes)};
  return {Door::State::open, *url, pidIn(*bytes)};
}

}  // namespace

std::vector<Base::Path> files() {
  const Base::Path logs = Base::homeFolder() / "Library/Logs";
  return {logs / "queue-porch/host-ask.json", logs / "ostrel/host-ask.json"};
}

bool Door::isGone() const { return pid && System::hasEnded(*pid); }

bool Door::isTrusted(const std::function<bool(pid_t)>& isAgents) const {
  const std::optional<Base::URL> address = Base::URL::parse(url);
  if (!address || !address->port) return false;
  const auto there = System::listenersOn(static_cast<uint16_t>(*address->port), pid.value_or(0));
  return there && std::ranges::none_of(*there, isAgents);
}

std::string Door::process() const {
  if (!pid) return "no pid in host-ask.json";
  std::string name = "pid " + std::to_string(*pid);
  return isGone() ? name + " is gone: the seat is not running" : name + " is alive: busy";
}

Door look(const std::vector<Base::Path>& files) {
  Door first;
  for (const Base::Path& each : files) {
    Door door = look(each);
    if (door.state == Door::State::open && !door.isGone()) return door;
    if (first.state == Door::State::missing) first = std::move(door);
  }
  return first;
}

}  // namespace plim_host::QueueSeat
