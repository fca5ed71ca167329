#include "plim-host/Start/Doorbell.h"

#include "Base/Text/Text.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"
#include "System/Local/LocalLine.h"
#include "System/Net/Stream.h"

namespace plim_host {
namespace {

/// Only windows come of it, so any program of the person may ring.
bool anybody(pid_t) { return true; }

/// Each of plim's folders has a host of its own.
std::string place() { return PlimCore::PlimFolder::path() / "doorbell"; }

std::string written(const std::vector<std::string>& arguments) {
  return Base::joined(arguments, std::string_view("\0", 1));
}

bool ring(const std::string& what, const std::string& with = "") {
  try {
    return System::LocalLine::call(place(), anybody, {what, with}) == "taken";
  } catch (const System::NetError&) {
    return false;
  }
}

}  // namespace

Doorbell::Doorbell(const std::vector<std::string>& arguments, Calls calls) {
  auto answer = [own = written(arguments), calls = std::move(calls)](const System::LocalLine::Call& call) {
    if (call.method == "panel" || (call.method == "again" && call.bytes == own)) {
      calls.again();
    } else if (call.method == "opened") {
      calls.opened();
    } else if (call.method == "address") {
      calls.address(call.bytes);
    } else {
      return "no";
    }
    return "taken";
  };
  try {
    line_ = std::make_unique<System::LocalLine>(place(), anybody, answer, logLine);
  } catch (const System::NetError& error) {
    logLine(std::string("later starts will not reach this one: ") + error.what());
  }
}

Doorbell::~Doorbell() = default;

bool Doorbell::again(const std::vector<std::string>& arguments) { return ring("again", written(arguments)); }
bool Doorbell::panel() { return ring("panel"); }
bool Doorbell::opened() { return ring("opened"); }
bool Doorbell::address(const std::string& address) { return ring("address", address); }

}  // namespace plim_host
