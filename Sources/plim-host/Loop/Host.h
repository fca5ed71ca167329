#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Timer.h"
#include "Base/Time/Date.h"
#include "PlimCore/Person/PromptDesk.h"
#include "PlimHost/Log/HostLog.h"
#include "PlimHost/Reach/Reach.h"
#include "PlimHost/Windows/WindowCatalog.h"
#include "PlimProtocol/Messages/Input.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimProtocol/Messages/Windows.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Event.h"
#include "plim-host/Loop/HostHistory.h"
#include "plim-host/Loop/VaultCheck.h"

namespace PlimCore {
class SessionCore;
struct Policy;
}  // namespace PlimCore

namespace PlimMCP {
class PhoneConfirmer;
}

namespace plim_host {

class AXReader;
class ConnectedReads;
struct HostDesktop;
struct HostOptionEntry;
struct Launch;
struct HostVault;
class VaultWindows;

/// A connected device that may work with the host.
struct Client {
  std::string name;
  PlimWords::Lang language;
  std::function<void(PlimProtocol::MessageKind, const std::string& payload)> send;  ///< returns at once
  std::optional<PlimProtocol::HistoryAsk> history = {};                             ///< that it looks at
};

/// What an agent did last, as the loop saw it.
struct LastAgent {
  AgentSight sight;
  double at = 0;  ///< seconds on the monotonic clock
};

/// This machine's own screen, where only its owner is asked and the words of the shared vault are shown. Both may wait
/// and are not called on the loop; they throw where there is no window after all.
struct OwnScreen {
  std::function<VaultWindows&()> words;
  std::function<std::optional<std::string>(const std::string& reason)> confirm;  ///< gives why not
};

struct AgentLine {
  Base::Date at;
  PlimProtocol::AgentActed acted;
};

/// The host's live state. Only its loop reads or changes it, one event at a time, so it needs no lock. What a subject
/// does with it are functions in that subject's folder.
struct Host {
  // For as long as the host lives.
  const PlimCore::Policy& policy;
  PlimCore::SessionCore& core;
  PlimMCP::PhoneConfirmer& confirmer;
  HostDesktop& desktop;
  AXReader& reader;
  HostVault& vault;
  Base::Timer& timer;
  Post post;
  const Launch& launch;
  const std::vector<HostOptionEntry>& optionBook;
  PlimWords::Lang language = PlimWords::Lang::ko;  ///< of texts on this desktop

  std::map<uint64_t, Client> clients = {};  ///< by their links
  std::optional<LastAgent> lastAgent = {};
  std::vector<AgentLine> agentLines = {};  ///< the newest acts, newest first
  bool agentsStopped = false;
  bool stopping = false;                        ///< no new devices are taken
  Base::Timer::Alarm goodbye = {};              ///< the end, once devices had time to hear of it
  Base::Task restart = {};                      ///< the same for a new start
  PlimProtocol::HostOptions shownOptions = {};  ///< as this desktop shows them

  Reach reach = {};  ///< where devices find this machine

  // The desktop as devices know it.
  std::shared_ptr<ConnectedReads> reads = {};
  std::vector<CatalogWindow> windows = {};  ///< in the order in which devices show them
  PlimProtocol::WindowList windowList = {};
  std::optional<PlimProtocol::CursorShape> cursorShape = {};
  PlimCore::PromptDesk desk = {};

  std::optional<OwnScreen> screen = {};  ///< missing where the host has no windows
  VaultShown vaultShown = {};
  VaultCheck vaultCheck = {};
  HostHistory history = {};

  Base::Tasks work{"plim.work"};  ///< what takes time and posts what came of it; ends first

  /// The same bytes to every device.
  void broadcast(PlimProtocol::MessageKind kind, const std::string& payload) const;
  /// To every device in its own language; `say` is asked once for each.
  void broadcast(PlimProtocol::MessageKind kind, const std::function<std::string(PlimWords::Lang)>& say) const;
};

}  // namespace plim_host
