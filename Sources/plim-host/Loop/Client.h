#pragma once

#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>

#include "PlimCore/Remote/FramePacing.h"
#include "PlimCore/Remote/Watches.h"
#include "PlimProtocol/History/HistoryEntry.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimProtocol/Messages/SessionMessages.h"
#include "PlimWords/Phrase.h"

namespace PlimLink {
class VideoTransport;
}
namespace PlimProtocol {
struct HostOptions;
}

namespace plim_host {

/// A connected device that may work with the host.
struct Client {
  enum class Wants { picture, cards };
  struct Note {
    std::string text;
    double at = 0;  ///< on the monotonic clock
  };
  /// Since when it can know of what changed without it, on that clock. What comes until a moment later was meant for
  /// what was there before.
  struct News {
    double picture = -std::numeric_limits<double>::infinity();  ///< that it did not choose
    double turn = -std::numeric_limits<double>::infinity();     ///< that the person has again in the same tab
  };

  std::string name;
  PlimWords::Lang language;
  std::function<void(PlimProtocol::MessageKind, const std::string& payload)> send;  ///< returns at once
  PlimCore::FrameGate gate;                                                         ///< for its pictures
  PlimCore::PointerWatch pointer;
  std::shared_ptr<PlimLink::VideoTransport> link = {};
  std::optional<std::string> key = {};  ///< who it is
  std::optional<Wants> wants = {};      ///< missing until its hello
  uint32_t inputs = 0;                  ///< actions, pointers, scrolls and keys that came from it, round and round
  std::optional<PlimProtocol::ClientStats> stats = {};
  std::optional<PlimProtocol::HistoryAsk> history = {};  ///< that it looks at
  News news = {};
  bool watchesBrowser = false;
  std::shared_ptr<const PlimProtocol::HostOptions> options = {};  ///< as it last got them, without a note
  std::optional<Note> note = {};                                  ///< the last that went along with them
  std::optional<double> optionsAsked = {};  ///< when it last asked for them, in seconds on the monotonic clock
  double optionsRest = 0;                   ///< until then it gets none that it did not ask for, on that clock
  bool hasIcons = false;                    ///< of all applications known so far
  std::stop_source turnedOut = {};          ///< what it sent and is not done by then is left
};

/// By the numbers of their links.
using Clients = std::map<uint64_t, Client>;

}  // namespace plim_host
