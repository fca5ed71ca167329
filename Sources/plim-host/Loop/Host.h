#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Timer.h"
#include "PlimCore/Remote/FramePacing.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Event.h"
#include "plim-host/Loop/OwnScreen.h"
#include "plim-host/Loop/Subjects.h"

namespace PlimCore {
class CardAnswers;
template <class ID>
class ClientRoster;
class DeviceRoster;
class InputSink;
struct PromptDesk;
class SecretFilter;
class SessionCore;
}  // namespace PlimCore

namespace PlimMCP {
class PairWindow;
class PhoneConfirmer;
class SignIn;
}  // namespace PlimMCP

namespace PlimProtocol {
struct HostOptions;
enum class MessageKind : uint8_t;
}  // namespace PlimProtocol

namespace plim_host {

struct AgentLine;
class AXReader;
struct BrowserShown;
struct Client;
class ConnectedReads;
struct DesktopShown;
class DeviceScreen;
class FieldFill;
struct HostDesktop;
struct HostHistory;
struct HostOptionEntry;
struct HostVault;
struct KeptRows;
struct LastAgent;
struct Launch;
struct PlimCard;
struct Pushes;
struct Reach;
struct RemoteDoorState;
class StopPresses;
struct UnlockState;
struct UpdateWatch;
struct VaultCheck;
struct VaultShown;

std::shared_ptr<StopPresses> stopPresses(PlimCore::SessionCore& core);

/// The host's live state. Only its loop reads or changes it, one event at a time, so it needs no lock. What a subject
/// does with it are functions in that subject's folder.
///
/// A subject of more than a few words has a header of its own, and is here by reference: include the header of what you
/// use.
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
  PlimWords::Lang language = {};  ///< of texts on this desktop
  Subjects subjects{policy};

  std::map<uint64_t, Client>& clients = subjects;       ///< by the numbers of their links
  PlimCore::ClientRoster<uint64_t>& roster = subjects;  ///< of the clients; stopped, no new devices are taken
  PlimCore::DeviceRoster& devices = subjects;           ///< that are paired
  /// Tells whoever stands before the loop which devices may come to it.
  std::function<void(const PlimCore::DeviceRoster&)> pairedChanged = [](const auto&) {};
  DeviceScreen* screen = nullptr;  ///< missing where devices see and work nothing
  PlimCore::KeyframeScheduler keyframes{policy};
  std::shared_ptr<ConnectedReads> reads = {};  ///< while devices are connected
  DesktopShown& desktopShown = subjects;
  std::optional<LastAgent>& lastAgent = subjects;
  std::vector<AgentLine>& agentLines = subjects;  ///< the newest acts, newest first
  bool agentsStopped = false;
  std::shared_ptr<StopPresses> stops = stopPresses(core);  ///< that this loop may hear of late
  Base::Timer::Alarm goodbye = {};                         ///< the end, once devices had time to hear of it
  Base::Task restart = {};                                 ///< the same for a new start
  PlimProtocol::HostOptions& shownOptions = subjects;      ///< as this desktop shows them
  KeptRows& keptRows = subjects;
  /// Gives everybody what has changed of what they are shown. Called a moment after each event that is not quiet.
  std::function<void(Host&)> look = [](Host&) {};
  std::optional<Base::Timer::Alarm> lookDue = {};
  double lookTook = 0;  ///< seconds; dear looks come more seldom

  Reach& reach = subjects;  ///< where devices find this machine

  PlimCore::PromptDesk& desk = subjects;
  std::vector<PlimCard>& cards = subjects;    ///< the host's own, oldest first
  PlimCore::CardAnswers* answered = nullptr;  ///< the history of cards
  std::atomic<bool>* seen = nullptr;          ///< whether somebody has the cards that are shown
  PlimMCP::SignIn* signIn = nullptr;          ///< asks who may come in
  PlimMCP::PairWindow* pairWindow = nullptr;  ///< lets other machines of the person ask for keys
  Base::Timer::Alarm pairCloses = {};         ///< when it does so by itself
  UnlockState& unlock = subjects;
  PlimCore::SecretFilter* filter = nullptr;  ///< it and the input put in the password that unlocks the screen
  PlimCore::InputSink* input = nullptr;
  std::shared_ptr<Pushes> pushes = {};  ///< missing when no phone can be woken
  /// Shows a title and a text on phones that are away; gives their number.
  std::function<int64_t(Host&, const PlimWords::Phrase&, const PlimWords::Phrase&)> notify =
      [](Host&, const PlimWords::Phrase&, const PlimWords::Phrase&) { return 0; };

  RemoteDoorState& remoteDoor = subjects;
  std::map<uint16_t, PlimWords::Phrase> closedDoors = {};  ///< the ports of agents' doors that could not open, and why

  std::optional<OwnScreen> ownScreen = {};  ///< missing where the host has no windows
  /// Told after each event: what this desktop's own windows show is compared there, and drawn anew where it differs.
  std::vector<std::function<void(const Host&)>> faces = {};
  int64_t menuAnswered = 0;  ///< picks in those windows that wait for an answer, and have it
  VaultShown& vaultShown = subjects;
  VaultCheck& vaultCheck = subjects;
  bool fills = false;         ///< the programs that fill forms are answered
  bool fillsBrowser = false;  ///< the extension in the person's browser has asked for something
  HostHistory& history = subjects;
  BrowserShown& browser = subjects;
  UpdateWatch& update = subjects;

  Base::Tasks work{"plim.work"};  ///< what takes time and posts what came of it; ends first

  /// Null when it has left, and for the number 0, which no link has.
  Client* client(uint64_t link) const;
  /// The same bytes to every device.
  void broadcast(PlimProtocol::MessageKind kind, const std::string& payload) const;
  /// To every device in its own language; `say` is asked once for each.
  void broadcast(PlimProtocol::MessageKind kind, const std::function<std::string(PlimWords::Lang)>& say) const;
};

}  // namespace plim_host
