#pragma once

#include <cstdint>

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

constexpr MessageKind messageKind(uint8_t byte) {
  bool named =
      byte >= static_cast<uint8_t>(MessageKind::hello) && byte <= static_cast<uint8_t>(MessageKind::browserPointer);
  return named ? static_cast<MessageKind>(byte) : MessageKind::unknown;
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
