#include "PlimProtocol/Messages/SessionMessages.h"

namespace PlimProtocol {

BASE_FIELDS(Hello) {
  field("app", it.app);
  field("build", it.build);
  field("protocol", it.protocol);
  field("device", it.device);
  field("language", it.language);
  field("cardsOnly", it.cardsOnly);
}

BASE_FIELDS(Goodbye) {
  field("reason", it.reason);
  field("message", it.message);
  field("reconnect", it.reconnect);
}

BASE_FIELDS(ClientStats) {
  field("fps", it.fps);
  field("latencyMs", it.latencyMs);
  field("rttMs", it.rttMs);
  field("lost", it.lost);
  field("screen", it.screen);
  field("route", it.route);
}

BASE_FIELDS(HostSettings) {
  field("quality", it.quality);
  field("kbps", it.kbps);
  field("fps", it.fps);
}

}  // namespace PlimProtocol
