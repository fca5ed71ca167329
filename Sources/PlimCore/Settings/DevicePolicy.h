#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

/// What only a device's own program needs. Nothing here reads it.
struct DevicePolicy : virtual CorePolicy {
  // The picture for the phone.

  std::vector<int64_t> bitratePresetsKbps = {4000, 8000, 15000, 25000, 40000, 80000, 150000};  // as offered
  int64_t captureQueueDepth = 4;            // frames the screen capture may hold in its queue
  double encoderKeyframeBackstop = 3600.0;  // longest time between two keyframes of the encoder
  double measurementWarmup = 1.0;           // time at the start of a measurement that is not counted

  // The phone's link and its rest.

  double heartbeatInterval = 0.25;  // time between heartbeats on the phone link
  double autoConnectDelay = 1.0;    // pause before an automatic connection is started
  int64_t shortcutChips = 6;        // number of shortcut chips (common menu shortcuts) offered

  // Paths through the network.

  double pathFallbackWait = 1.0;  // wait for a direct path before the link falls back to a relay
  int64_t pathEarlyPackets = 64;  // packets held back while no path is chosen yet
  double pathPunchAfter = 0.3;    // time after which hole punching starts when no direct path answered
  double punchAskTimeout = 6.0;   // longest wait for the peer's answer to a request to punch
  double dialStagger = 0.5;       // pause before trying the next address when several are raced

  // Port mapping, rendezvous and hole punching.

  double rendezvousTimeout = 3.0;  // longest time one rendezvous request may take

  // The host and its set-up.

  double setupOutsideFresh = 7200.0;  // how long (2 hours) the result of the outside set-up check stays fresh
  double setupOutsideCheck = 5.0;     // time between outside set-up checks

  // What agents see.

  int64_t agentAXMaxFrames = 8;  // most element frames read in one pass

  // The agent browser.

  double browserQuitWait = 30.0;       // longest wait for the agent browser to quit
  double browserIdentityWait = 3.0;    // longest wait for the browser's identity (user agent and client hints)
  double browserIdentityLook = 0.1;    // time between looks for that identity
  double browserBoxMost = 10000000.0;  // largest coordinate or size of a box in the agent browser

  // Reviews.

  double reviewHold = 0.6;                // hold time of the review gesture
  int64_t reviewFingers = 2;              // number of fingers of the review gesture
  int64_t reviewWalkDepth = 80;           // deepest accessibility level walked for a review
  int64_t reviewWalkNodes = 4000;         // most accessibility nodes walked for a review
  double reviewPieceMin = 6.0;            // points: smallest piece of the screen that a review uses
  int64_t reviewPiecesShown = 6;          // pieces shown for one review
  int64_t reviewMirrorNodes = 3000;       // most nodes of a mirrored view tree
  int64_t reviewMirrorDepth = 60;         // deepest level of a mirrored view tree
  int64_t reviewViewsShown = 8;           // views shown for one review
  int64_t reviewScreensDeep = 16;         // how many screens deep a review goes
  double reviewWholeLongest = 1600.0;     // points: longest side of a whole picture in a review
  int64_t reviewLetterMaxBytes = 900000;  // largest review letter, in bytes
  double reviewSendTimeout = 15.0;        // longest time sending one review letter may take

  // History and short notices.

  double historyAnswerWait = 8.0;  // longest wait for an answer sent from the history view
  double pushCardGrace = 3.0;      // pause before a card is pushed to the phone
  double answerNoteShown = 4.0;    // seconds a note about an answer stays on screen
  double fillDoneShown = 1.0;      // seconds the notice that a fill finished stays on screen
  double codeCopiedShown = 1.5;    // seconds the notice that a code was copied stays on screen
  double cardLinkReach = 20.0;     // points: reach around a link on a card

  // Pairing and paired devices.

  double devicesCheckInterval = 1.0;  // time between checks of the paired devices

  // Trails.

  bool trailsRun = false;  // whether recorded trails may be replayed

  // The vault.

  double oneTimeCodeRetry = 1.0;  // pause before reading a one-time code again
  double accountJoinLook = 5.0;   // time between looks while an account join is pending

  // Site icons.

  double siteIconKeep = 604800.0;      // 7 days: a site icon is used this long before it is fetched again
  double siteIconMissRetry = 86400.0;  // time (1 day) before a site whose icon fetch failed is tried again
  double siteIconTimeout = 8.0;        // longest time one site icon fetch may take
  int64_t siteIconMaxBytes = 1048576;  // largest site icon accepted, in bytes

  // The person's touches.

  double pinchScale = 0.7;          // a pinch that shrinks below this scale counts as pinching in
  double spreadScale = 1.4;         // a spread that grows beyond this scale counts as spreading out
  double longPressDuration = 0.45;  // a press held this long counts as a long press

  // Loupe and quick drags.

  double loupeSide = 120.0;  // points: side of the loupe
  double loupeZoom = 2.0;    // magnification inside the loupe

  // The phone's layouts and zoom.

  double inboxSideBySideWidth = 700.0;  // points: from here the inbox shows list and card side by side
  double inboxCardMaxWidth = 640.0;     // points: widest card in the inbox

  // Windows and displays.

  double windowSpaceSwitchWait = 0.5;  // pause after moving to a window on another desktop

  // Services outside. Whoever runs one puts its address here; one under ".example" is not set up.

  bool operator==(const DevicePolicy&) const = default;
};

}  // namespace PlimCore
