#include "PlimHost/Reports/HostPulseSender.h"

#include "Base/Text/URL.h"
#include "Base/Threads/Monitor.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/HostRunFile.h"

namespace plim_host {
namespace {

namespace Pulse = PlimCore::HostPulse;

bool isGood(int status) { return status >= 200 && status <= 299; }

}  // namespace

HostPulseSender::HostPulseSender(Services services, std::optional<Pulse::Beat> first)
    : services_(std::move(services)), news_(std::move(first)), task_("pulse", [this] { run(); }) {}

void HostPulseSender::run() {
  do {
    if (news_) {
      if (send(*news_)) news_.reset();
    } else {
      send({});
    }
    sendRunning();
    HostRunFile::alive(services_.wall.since1970());
  } while (Base::pause(services_.clock, services_.policy.pulseSeconds));
}

bool HostPulseSender::send(const Pulse::Beat& beat) {
  const PlimCore::Policy& policy = services_.policy;
  const ReportLine& line = services_.line;
  if (!Base::isSetUp(policy.pulseURL)) return false;  // nobody asked to hear it
  try {
    const std::optional<std::string> url =
        Pulse::url(policy.pulseURL, policy.pulseEndpoint, beat, policy.pulseErrorChars);
    ReportLine::check(url.value_or(policy.pulseURL));
    if (!key_) {
      try {
        key_ = line.key(policy.pulseKeyItem);
      } catch (const std::exception& error) {
        beats_.is("key \"" + policy.pulseKeyItem + "\" not read (" + error.what() + ")", line);
        return false;
      }
    }
    const int status = line.post({.url = *url, .seconds = policy.pulseTimeoutSeconds}, *key_).status;
    if (!isGood(status)) {
      beats_.is("monitor answered " + std::to_string(status), line);
      return false;
    }
  } catch (const std::exception& error) {
    beats_.is(error.what(), line);
    return false;
  }
  beats_.solved(line);
  if (!beat.success) line.log("pulse: told monitor — " + beat.error.value_or("failing"));
  return true;
}

void HostPulseSender::sendRunning() {
  const PlimCore::Policy& policy = services_.policy;
  const std::optional<std::string> url = Pulse::runningURL(policy.pulseURL);
  if (!key_ || !url) return;
  try {
    const int status = services_.line
                           .post({.url = *url,
                                  .body = Pulse::runningBody(policy.pulseRunningName, services_.commit),
                                  .seconds = policy.pulseTimeoutSeconds},
                                 *key_)
                           .status;
    if (isGood(status)) return running_.solved(services_.line);
    running_.is("monitor answered " + std::to_string(status) + " to /running", services_.line);
  } catch (const std::exception& error) {
    running_.is(std::string("/running: ") + error.what(), services_.line);
  }
}

void HostPulseSender::Problem::is(const std::string& text, const ReportLine& line) {
  if (text == last) return;
  last = text;
  line.log(sentence + text);
}

void HostPulseSender::Problem::solved(const ReportLine& line) {
  if (!last.empty()) line.log(back);
  last.clear();
}

}  // namespace plim_host
