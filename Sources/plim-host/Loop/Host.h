#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Timer.h"
#include "Base/Time/Date.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Devices/DeviceRoster.h"
#include "PlimCore/Person/PromptDesk.h"
#include "PlimCore/Reach/RelayLineWatch.h"
#include "PlimCore/Remote/Following.h"
#include "PlimCore/Remote/FramePacing.h"
#include "PlimCore/Remote/PlimScreenRule.h"
#include "PlimCore/Remote/RemoteDoorWatch.h"
#include "PlimCore/Remote/Watches.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/HostLog.h"
#include "PlimHost/Reach/Reach.h"
#include "PlimHost/Windows/WindowCatalog.h"
#include "PlimProtocol/Messages/AgentNotices.h"
#include "PlimProtocol/Messages/Input.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimProtocol/Messages/PromptCards.h"
#include "PlimProtocol/Messages/SessionMessages.h"
#include "PlimProtocol/Messages/Windows.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/BrowserShown.h"
#include "plim-host/Loop/Event.h"
#include "plim-host/Loop/HostHistory.h"
#include "plim-host/Loop/KeptRows.h"
#include "plim-host/Loop/UnlockState.h"
#include "plim-host/Loop/UpdateWatch.h"
#include "plim-host/Loop/VaultCheck.h"

namespace PlimCore {
class CardAnswers;
class InputSink;
class SecretFilter;
class SessionCore;
struct Policy;
}  // namespace PlimCore

namespace PlimLink {
class VideoTransport;
}

namespace PlimMCP {
class PairWindow;
class PhoneConfirmer;
class SignIn;
}  // namespace PlimMCP

namespace plim_host {

class AXReader;
class ConnectedReads;
class DeviceScreen;
class FieldFill;
struct HostDesktop;
struct HostOptionEntry;
struct Launch;
struct HostVault;
struct Pushes;
class VaultWindows;
enum class MenuCommand;

/// A connected device that may work with the host.
struct Client {
  enum class Wants { picture, cards };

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
  bool watchesBrowser = false;
  std::shared_ptr<const PlimProtocol::HostOptions> options = {};  ///< as it last got them, without a note
  std::optional<double> optionsAsked = {};  ///< when it last asked for them, in seconds on the monotonic clock
  double optionsRest = 0;                   ///< until then it gets none that it did not ask for, on that clock
  bool hasIcons = false;                    ///< of all applications known so far
};

/// A card of the host itself, as devices show it.
struct PlimCard {
  /// What this desktop's panel says in place of what phones say.
  struct Here {
    PlimWords::Phrase text, note;
  };

  int64_t id = 0;  ///< on the wire
  std::function<PlimProtocol::PromptShown(PlimWords::Lang)> make;
  double at = 0;                    ///< when it was put up, in seconds on the monotonic clock
  std::vector<int64_t> vault = {};  ///< buttons that need the vault open
  bool locked = false;              ///< the vault, when the card was put up: those buttons open it
  std::optional<Here> here = {};

  std::vector<int64_t> opens() const { return locked ? vault : std::vector<int64_t>(); }
};

/// What an agent did last, as the loop saw it.
struct LastAgent {
  AgentSight sight;
  double at = 0;  ///< seconds on the monotonic clock
};

/// This machine's own screen, where only its owner is asked and the words of the shared vault are shown. Both may wait
/// and are not called on the loop; they throw where there is no window after all.
struct OwnScreen {
  /// Who picks something here, in the words of the log.
  static constexpr const char* who = "plim's panel";

  std::function<VaultWindows&()> words;
  std::function<std::optional<std::string>(const std::string& reason)> confirm;  ///< gives why not
  std::function<void()> welcome = {};  ///< has the person try their phone as a trackpad
  /// What the rows of the panel do, on the loop. A row without an entry is not shown.
  std::map<MenuCommand, std::function<void(Host&)>> commands = {};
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
  FieldFill& fieldFill;
  Base::Timer& timer;
  Post post;
  const Launch& launch;
  const std::vector<HostOptionEntry>& optionBook;
  PlimWords::Lang language = PlimWords::Lang::ko;  ///< of texts on this desktop

  std::map<uint64_t, Client> clients = {};       ///< by the numbers of their links
  PlimCore::ClientRoster<uint64_t> roster = {};  ///< of the clients; stopped, no new devices are taken
  PlimCore::DeviceRoster devices{{}, policy};    ///< that are paired
  /// Tells whoever stands before the loop which devices may come to it.
  std::function<void(const std::vector<PlimCore::DeviceRoster::Device>&)> pairedChanged = [](const auto&) {};
  DeviceScreen* screen = nullptr;  ///< missing where devices see and work nothing
  PlimCore::KeyframeScheduler keyframes{policy};
  std::optional<LastAgent> lastAgent = {};
  std::vector<AgentLine> agentLines = {};  ///< the newest acts, newest first
  bool agentsStopped = false;
  Base::Timer::Alarm goodbye = {};                            ///< the end, once devices had time to hear of it
  Base::Task restart = {};                                    ///< the same for a new start
  PlimProtocol::HostOptions shownOptions = {};                ///< as this desktop shows them
  mutable std::map<PlimWords::Lang, KeptRows> keptRows = {};  ///< so that only those are made that may differ
  /// Gives everybody what has changed of what they are shown. Called a moment after each event that is not quiet.
  std::function<void(Host&)> look = [](Host&) {};
  std::optional<Base::Timer::Alarm> lookDue = {};
  Base::Timer::Alarm optionsDue = {};  ///< for devices that got a long page a moment ago
  double lookTook = 0;                 ///< seconds; dear looks come more seldom

  Reach reach = {};  ///< where devices find this machine

  // The desktop as devices know it.
  std::shared_ptr<ConnectedReads> reads = {};
  std::vector<CatalogWindow> windows = {};  ///< in the order in which devices show them
  std::vector<Desktop::Display> displays = {};
  std::optional<PlimProtocol::StreamSource> source = {};  ///< what devices are shown
  Desktop::Rectangle area = {};                           ///< its place; empty until there is one
  PlimProtocol::StreamQuality quality = PlimProtocol::StreamQuality::balanced;
  std::optional<PlimCore::PlimScreenRule> agentScreen = {};  ///< missing where agents cannot have their own
  PlimWords::Phrase noAgentScreen = {};                      ///< why not
  PlimProtocol::WindowList windowList = {};
  std::map<uint32_t, std::string> thumbnails = {};  ///< as devices have them, by window
  std::optional<PlimProtocol::CursorShape> cursorShape = {};
  PlimCore::PromptDesk desk = {};
  std::vector<PlimCard> cards = {};           ///< the host's own, oldest first
  PlimCore::CardAnswers* answered = nullptr;  ///< the history of cards
  std::atomic<bool>* seen = nullptr;          ///< whether somebody has the cards that are shown
  PlimMCP::SignIn* signIn = nullptr;          ///< asks who may come in
  PlimMCP::PairWindow* pairWindow = nullptr;  ///< lets other machines of the person ask for keys
  Base::Timer::Alarm pairCloses = {};         ///< when it does so by itself
  UnlockState unlock = {};
  PlimCore::SecretFilter* filter = nullptr;  ///< it and the input put in the password that unlocks the screen
  PlimCore::InputSink* input = nullptr;
  std::shared_ptr<Pushes> pushes = {};  ///< missing when no phone can be woken
  /// Shows a title and a text on phones that are away; gives their number.
  std::function<int64_t(Host&, const PlimWords::Phrase&, const PlimWords::Phrase&)> notify =
      [](Host&, const PlimWords::Phrase&, const PlimWords::Phrase&) { return 0; };

  PlimCore::RemoteDoorWatch remoteDoor = {};
  std::optional<PlimProtocol::RemoteDoor> remoteDoorTold = {};
  std::function<int64_t()> countSignIns = [] { return 0; };  ///< those that stand
  PlimCore::RelayLineWatch relayLine = {};
  Base::Timer::Alarm relayLook = {};  ///< when an outage of that line has lasted long enough to be told

  std::optional<OwnScreen> ownScreen = {};  ///< missing where the host has no windows
  /// Told after each event: what this desktop's own windows show is compared there, and drawn anew where it differs.
  std::vector<std::function<void(const Host&)>> faces = {};
  int64_t menuAnswered = 0;  ///< picks in those windows that wait for an answer, and have it
  VaultShown vaultShown = {};
  VaultCheck vaultCheck = {};
  bool fills = false;         ///< the programs that fill forms are answered
  bool fillsBrowser = false;  ///< the extension in the person's browser has asked for something
  HostHistory history = {};
  BrowserShown browser = {};
  UpdateWatch update = {};

  Base::Tasks work{"plim.work"};  ///< what takes time and posts what came of it; ends first

  /// The same bytes to every device.
  void broadcast(PlimProtocol::MessageKind kind, const std::string& payload) const;
  /// To every device in its own language; `say` is asked once for each.
  void broadcast(PlimProtocol::MessageKind kind, const std::function<std::string(PlimWords::Lang)>& say) const;
};

}  // namespace plim_host
