#include "PlimHost/Approval/QueueLine.h"

#include <fmt/format.h>
#include <sys/stat.h>

#include <algorithm>

#include "Base/Files/JSONFile.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "Base/Threads/Monitor.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host {

std::optional<ApprovalQueueSettings> QueueLine::settings() const {
  Base::JSONFile<ApprovalQueueSettings> file(services_.settingsFile);
  struct stat about;
  if (stat(file.path().c_str(), &about) == 0 && (about.st_mode & 077) != 0) {
    services_.log(fmt::format("{} can be read by others (mode {:o}); chmod 600 it. No card is asked in the queue",
                              file.name(), about.st_mode & 07777));
    return std::nullopt;
  }
  try {
    std::optional<ApprovalQueueSettings> settings = file.read();
    if (!settings) return std::nullopt;
    std::optional<std::string> wrong = PlimMCP::ApprovalWire::unusable(settings->url, settings->number);
    if (wrong) throw Base::JSONError(*wrong);
    return settings;
  } catch (const std::exception& error) {
    services_.log(file.name() + ": " + error.what() + "; no card is asked in the queue");
    return std::nullopt;
  }
}

std::optional<ApprovalQueueSettings> QueueLine::active(bool toPerson) const {
  std::optional<ApprovalQueueSettings> now = settings();
  return now && !isHalted(*now, toPerson ? now->human : "") ? now : std::nullopt;
}

bool QueueLine::isHalted(const ApprovalQueueSettings& settings, const std::string& person) const {
  Base::Monitor::Hold hold(monitor_);
  return std::any_of(halted_.begin(), halted_.end(), [&](const Halt& halt) {
    return halt.settings == settings && (!halt.person || halt.person == person);
  });
}

void QueueLine::halt(const ApprovalQueueSettings& settings, const std::optional<std::string>& person,
                     const std::string& why) {
  {
    Base::Monitor::Hold hold(monitor_);
    Halt halt{settings, person};
    if (std::find(halted_.begin(), halted_.end(), halt) != halted_.end()) return;
    halted_.push_back(std::move(halt));
  }
  log(why + "; no more asks until approval-queue.json changes");
}

bool QueueLine::refusesAll(const ApprovalQueueSettings& settings, const Reply& reply, bool asks) {
  if (reply.status == 401) {
    halt(settings, std::nullopt, "the network does not take plim's key (401)");
    return true;
  }
  if (reply.status != 410) return false;
  std::optional<std::string> closed = PlimMCP::ApprovalWire::closedNumber(reply);
  if (closed == settings.number) {
    halt(settings, std::nullopt, "plim's number " + *closed + " is closed");
  } else if (asks && closed == settings.human) {
    halt(settings, settings.human, "the person's number " + *closed + " is closed");
  }
  return true;
}

std::optional<QueueLine::Reply> QueueLine::send(const ApprovalQueueSettings& settings, const Request& request) const {
  std::vector<std::string_view> segments = Base::split(request.name, '/');
  if (!Base::URL::parse(request.url)) {
    log(std::string(segments.front()) + " has no address (approval-queue.json url " + settings.url + ")");
    return std::nullopt;
  }
  System::HTTPS::Request call{.method = request.method,
                              .url = request.url,
                              .headers = {{"Authorization", settings.key.header()}},
                              .body = request.body.value_or(""),
                              .seconds = services_.policy.agentQueueCallTimeout};
  if (request.body) call.headers.emplace_back("content-type", "application/json");
  try {
    System::HTTPS::Response response = services_.web.send(call);
    Base::Monitor::Hold hold(monitor_);
    unanswered_.erase(request.name);
    return Reply{response.status, std::move(response.body)};
  } catch (const System::HTTPS::Error& error) {
    unanswered(request.name, std::string(segments.back()) + " got no reply: " + error.what());
    return std::nullopt;
  }
}

void QueueLine::unanswered(const std::string& name, const std::string& line) const {
  {
    Base::Monitor::Hold hold(monitor_);
    if (!unanswered_.insert(name).second) return;
  }
  log(line);
}

void QueueLine::logNotWithdrawn(const std::string& ask, const Reply& reply) const {
  log("ask " + ask + " not withdrawn: " + std::to_string(reply.status) + " " +
      PlimMCP::ApprovalWire::errorName(reply.body).value_or(""));
}

void QueueLine::observeEnd(const std::optional<std::string>& requestID, PlimMCP::ApprovalObservation::Route route,
                           const Reply& reply) const {
  const auto end = PlimMCP::ApprovalObservation::terminal(route, reply);
  if (requestID && end) services_.observe(*requestID, route, *end);
}

void QueueLine::pause() const { Base::pause(services_.clock, services_.policy.agentQueueSendWait); }

}  // namespace plim_host
