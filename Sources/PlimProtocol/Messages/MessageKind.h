#pragma once

#include <cstdint>

#include "Base/JSON/Record.h"

namespace PlimProtocol {

/// What a message between the host and a device is about: the first byte of its frame. The numbers are those of the
/// wire, so a kind keeps its place.
enum class MessageKind : uint8_t {
  hello = 1,
  action,
  pointer,
  keyframeRequest,
  ping,
  pong,
  viewport,
  cursorShape,
  confirmRequest,
  confirmReply,
  videoFrame,
  tick,
  clientStats,
  goodbye,
  scroll,
  key,
  macPointer,
  windowList,
  selectSource,
  thumbnail,
  appIcon,
  appList,
  launchApp,
  clipboard,
  promptShown,
  promptChoice,
  promptGone,
  pairingWanted,
  pairRequest,
  pairResult,
  hostAddresses,
  agentActed,
  agentsStopped,
  stopAgents,
  fetchMenu,
  macMenu,
  hostSettings,
  changeSettings,
  pushToken,
  fetchOptions,
  hostOptions,
  changeOption,
  watchBrowser,
  browserView,
  remoteDoor,
  keepValue,
  askFill,
  fillTarget,
  fillValue,
  openNote,
  noteText,
  joinVault,
  browserTurn,
  browserHand,
  watchHistory,
  history,
  browserPointer,
  unknown = 255,  ///< any byte that names no other
};

/// Their names, for logs and whoever tries the host by hand.
constexpr auto textsOf(MessageKind) {
  using enum MessageKind;
  return Base::texts<MessageKind>({{hello, "hello"},
                                   {action, "action"},
                                   {pointer, "pointer"},
                                   {keyframeRequest, "keyframeRequest"},
                                   {ping, "ping"},
                                   {pong, "pong"},
                                   {viewport, "viewport"},
                                   {cursorShape, "cursorShape"},
                                   {confirmRequest, "confirmRequest"},
                                   {confirmReply, "confirmReply"},
                                   {videoFrame, "videoFrame"},
                                   {tick, "tick"},
                                   {clientStats, "clientStats"},
                                   {goodbye, "goodbye"},
                                   {scroll, "scroll"},
                                   {key, "key"},
                                   {macPointer, "macPointer"},
                                   {windowList, "windowList"},
                                   {selectSource, "selectSource"},
                                   {thumbnail, "thumbnail"},
                                   {appIcon, "appIcon"},
                                   {appList, "appList"},
                                   {launchApp, "launchApp"},
                                   {clipboard, "clipboard"},
                                   {promptShown, "promptShown"},
                                   {promptChoice, "promptChoice"},
                                   {promptGone, "promptGone"},
                                   {pairingWanted, "pairingWanted"},
                                   {pairRequest, "pairRequest"},
                                   {pairResult, "pairResult"},
                                   {hostAddresses, "hostAddresses"},
                                   {agentActed, "agentActed"},
                                   {agentsStopped, "agentsStopped"},
                                   {stopAgents, "stopAgents"},
                                   {fetchMenu, "fetchMenu"},
                                   {macMenu, "macMenu"},
                                   {hostSettings, "hostSettings"},
                                   {changeSettings, "changeSettings"},
                                   {pushToken, "pushToken"},
                                   {fetchOptions, "fetchOptions"},
                                   {hostOptions, "hostOptions"},
                                   {changeOption, "changeOption"},
                                   {watchBrowser, "watchBrowser"},
                                   {browserView, "browserView"},
                                   {remoteDoor, "remoteDoor"},
                                   {keepValue, "keepValue"},
                                   {askFill, "askFill"},
                                   {fillTarget, "fillTarget"},
                                   {fillValue, "fillValue"},
                                   {openNote, "openNote"},
                                   {noteText, "noteText"},
                                   {joinVault, "joinVault"},
                                   {browserTurn, "browserTurn"},
                                   {browserHand, "browserHand"},
                                   {watchHistory, "watchHistory"},
                                   {history, "history"},
                                   {browserPointer, "browserPointer"},
                                   {unknown, "unknown"}});
}

constexpr MessageKind messageKind(uint8_t byte) {
  for (const auto& [kind, name] : textsOf(MessageKind())) {
    if (static_cast<uint8_t>(kind) == byte) return kind;
  }
  return MessageKind::unknown;
}

/// The person's input or a command from a device: taken only from a device that is connected, and not while the host
/// stops.
constexpr bool isInput(MessageKind kind) {
  switch (kind) {
    case MessageKind::action:
    case MessageKind::pointer:
    case MessageKind::scroll:
    case MessageKind::key:
    case MessageKind::selectSource:
    case MessageKind::launchApp:
    case MessageKind::promptChoice:
    case MessageKind::stopAgents:
    case MessageKind::changeSettings:
    case MessageKind::changeOption:
    case MessageKind::keepValue:
    case MessageKind::fillValue:
      return true;
    default:
      return false;
  }
}

/// Its sender becomes the device that holds the input.
constexpr bool holdsInput(MessageKind kind) {
  return kind == MessageKind::pointer || kind == MessageKind::scroll || kind == MessageKind::key;
}

}  // namespace PlimProtocol
