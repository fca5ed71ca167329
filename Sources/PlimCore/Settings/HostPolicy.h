#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

/// The host and its programs.
struct HostPolicy : virtual CorePolicy {
  // The picture for the phone.

  int64_t hostFPS = 60;              // frames per second captured and encoded for the stream
  int64_t hostBitrateKbps = 10000;   // for a quality without an entry below
  double stillKeyframeAfter = 0.15;  // an unchanged picture is sharpened after this long
  double hostCaptureScale = 0.5;     // for a quality without an entry below
  // Scale and kbps of the qualities fast, balanced and sharp.
  std::vector<Quality> qualities = {{0.4, 6000}, {0.5, 10000}, {0.67, 16000}};
  double displayWakeWait = 1.0;   // time given to a display that was woken before capturing it
  double unlockFieldWait = 2.0;   // longest wait for the lock screen's password field
  double unlockSettleWait = 2.5;  // time given to the desktop to settle after unlocking

  // The phone's link and its rest.

  double tickInterval = 0.03;  // time between the host's ticks
  double hostTurnSlow = 0.25;  // a host turn that takes longer than this counts as slow
  double goodbyeFlush = 0.2;   // time given to a goodbye message to leave before the link is closed

  // Paths through the network.

  double linkIdle = 30.0;  // a device that is silent for so long is gone

  // Port mapping, rendezvous and hole punching.

  double portMapRenewInterval = 300.0;     // time between renewals of a router port mapping
  double rendezvousRepost = 3600.0;        // the host's entry is posted again after this long
  double rendezvousRetryFirstDelay = 5.0;  // first pause before retrying a failed rendezvous request
  double rendezvousRetryMaxDelay = 300.0;  // longest pause between rendezvous retries

  // Relays between devices.

  int64_t turnCredentialTTL = 86400;  // lifetime in seconds of TURN credentials
  int64_t relayLogBytes = 16384;      // relayed bytes from which relay use is written to the log

  // The host and its set-up.

  double hostStartSeconds = 300.0;  // longest wait for the host to start
  double serviceUnloadWait = 10.0;  // longest wait for the login service to unload before it is loaded again
  double serviceUnloadPoll = 0.2;   // time between checks during that wait
  double setupRefresh = 1.0;        // time between refreshes of the set-up window
  double setupQRDelay = 2.0;        // pause before the set-up view first shows its pairing code
  double optionPressWait = 10.0;    // longest wait for an option that the person pressed to take effect
  double restartAnswerFlush = 1.0;  // time given to answers to leave before the host restarts

  // The welcome.

  double welcomeShowLife = 600.0;  // how long after installation the welcome page may still be shown
  double welcomeShowPause = 1.2;   // pause between attempts to show the welcome page
  int64_t welcomeShowTries = 10;   // attempts to show the welcome page
  double welcomeTypeBreath = 1.0;  // pause between typed pieces of the welcome text
  int64_t welcomeTypePiece = 2;    // characters typed in one piece of the welcome text
  double welcomeTypeGap = 0.06;    // time between typed characters of the welcome text

  // Updates.

  double updateFirstLook = 60.0;         // pause after start before the first look for an update
  double updateLookEvery = 21600.0;      // time (6 hours) between looks for an update
  double updateTick = 600.0;             // time between steps of the updater
  double updateQuietAfterAgent = 600.0;  // an update is installed only when no agent has acted for this long
  double updateLookTimeout = 30.0;       // longest time one look for an update may take
  double updateDownloadLimit = 600.0;    // longest time the download of an update may take

  // What agents see.

  int64_t agentAXMaxNodes = 4000;  // most accessibility nodes read for one outline
  int64_t agentAXMaxDepth = 200;   // deepest accessibility level read
  double agentAXTimeout = 0.5;     // longest time one accessibility request may take
  // The system's prompts, in which agents never act.
  Names agentHandsOffApps = {"com.apple.UserNotificationCenter", "com.apple.SecurityAgent",
                             "com.apple.LocalAuthentication.UIAgent"};
  // Browsers whose web content shows only after their web accessibility is switched on.
  Names agentWebAXApps = {
      "com.google.Chrome",     "com.google.Chrome.beta", "com.google.Chrome.canary", "com.google.chrome.for.testing",
      "org.chromium.Chromium", "com.microsoft.edgemac",  "com.brave.Browser",        "company.thebrowser.Browser",
      "ai.perplexity.comet"};
  double agentWebAXWarmup = 0.5;  // pause between switching that on and reading

  // The agent browser.

  double noiseListMaxAge = 345600.0;  // 4 days: then the list is fetched again

  // The browser extension.

  double chromeHandsWait = 25.0;  // longest wait for the browser extension to take an action
  double chromeOpWait = 15.0;     // longest time one operation through the browser extension may take

  // Agents' actions and waits.

  double agentElementMoveSlop = 4.0;     // points an element may have moved and still be the one named
  int64_t agentCheckNodes = 400;         // most accessibility nodes read for the glance before and after an action
  int64_t agentReadTextLongEdge = 4096;  // pixels: longest edge of a picture given to text recognition
  // Languages of text recognition, in order of preference.
  std::vector<std::string> agentReadTextLanguages = {"ko-KR", "en-US"};
  double promptInterval = 1.0;    // time between looks for system alerts that ask the person something
  double agentSettleStep = 0.05;  // time between looks while the screen settles after an action
  double agentSettleMax = 1.0;    // longest wait for the screen to settle after an action
  double agentLaunchMax = 3.0;    // longest wait for an app that an agent opened to come up
  int64_t idRunBlock = 1000;      // element ids reserved at once, so that ids stay unique across restarts

  // Shell commands.

  // The first list of allowed commands.
  std::vector<std::string> agentShellAllowed = {};
  int64_t agentShellOutputChars = 20000;  // longest shell output returned to an agent, in characters

  // Lanes, confirmations and the approval queue.

  double agentQueueCallTimeout = 3.0;  // longest time one request to the approval queue may take
  int64_t agentQueueSendTries = 3;     // attempts to send one item to the approval queue
  double agentQueueSendWait = 1.0;     // pause between those attempts

  // Sign-ins, codes and texts that the person gives.

  int64_t signInLookFrames = 8;  // frames looked at while a sign-in is watched

  // Records of answers, deeds and calls.

  int64_t cardAnswersKept = 500;    // answers to cards kept
  int64_t agentDeedsKept = 2000;    // agent deeds kept in the deeds book
  double agentCallsDays = 30.0;     // days for which the call log keeps calls
  int64_t agentCallsKept = 100000;  // most calls the call log keeps

  // What the host reports about itself.

  int64_t tracerBatch = 100;                           // call traces sent to the trace collector in one request
  std::string tracerKeyItem = "tracer-ingest-plim";    // keychain item of the trace collector's key
  double tracerFlushSeconds = 60.0;                    // time between sends of the waiting call traces
  int64_t tracerOutboxKept = 20000;                    // most call traces waiting to be sent
  std::string pulseEndpoint = "host_mac-plim-host";    // the host's name there
  std::string pulseKeyItem = "monitor-push-plim-mac";  // keychain item of that service's key
  double pulseSeconds = 60.0;                          // time between pulses
  std::string pulseRunningName = "host";               // the name that the host gives when it announces that it runs
  double pulseTimeoutSeconds = 20.0;                   // longest time one pulse request may take
  double approvalObservationRetrySeconds = 60.0;       // pause before undelivered observations are sent again
  int64_t pulseErrorChars = 200;                       // longest error text sent with a pulse, in characters

  // Comments and needs.

  int64_t commentsKept = 200;           // pinned comments kept
  int64_t commentPathDepth = 8;         // levels of the accessibility path stored with a pinned comment
  int64_t needsKept = 300;              // agent needs kept
  double commentPinPictureWait = 0.15;  // pause before a pinned comment's picture is taken

  // Reviews.

  double reviewInboxPoll = 1.0;          // time between looks into the review inbox folder
  int64_t reviewDropMaxBytes = 8000000;  // largest file dropped into the review inbox that is taken, in bytes
  double reviewCodeSeconds = 600.0;      // life of a review pairing code
  double reviewPairPoll = 2.0;           // time between polls while a review device pairs

  // History and short notices.

  double lookAfter = 0.1;            // a look whether all that is shown is still true, this long after an event
  double optionsWatched = 60.0;      // a device that asked for the options counts as looking at them for this long
  double historyRefresh = 2.0;       // time between refreshes of the history view
  double historyRunGap = 600.0;      // a longer pause between two deeds of an agent starts a new run
  double historyLive = 90.0;         // an agent shows as live this long after its last deed
  int64_t historyEntriesShown = 60;  // entries shown in the history
  double agentBannerLife = 4.0;      // how long the agent banner stays after the agent's last deed
  int64_t menuAgentLines = 3;        // agents listed in the menu-bar menu

  // The relay for remote agents and its certificate.

  double mcpRelayRenewBefore = 2592000.0;  // 30 days: the certificate is renewed this long before it expires
  double mcpRelayNoticeLife = 300.0;       // how long such a notice stays
  double mcpRelayRenewCheck = 43200.0;     // 12 hours between checks whether the certificate must be renewed

  // Pairing and paired devices.

  int64_t pairingCodeBytes = 16;    // random bytes in a pairing code
  double pairWindowLook = 0.5;      // time between looks of the pairing window
  double pairWindowEndShown = 2.0;  // seconds the pairing window shows its end before it closes

  // Trails.

  std::string trailFolder = "~/plim/trails";  // recorded trails

  // The secret filter.

  double agentShotVeilPad = 2.0;       // points added on every side of a veil over a secret field
  double agentShotVeilAXBudget = 2.0;  // longest search for secret fields; the picture is read meanwhile
  double agentSecretRulesCheck = 1.0;  // time between checks whether the secret rules changed on disk

  // The vault.

  double vaultCopyClear = 60.0;         // a copied vault value leaves the clipboard after this long
  int64_t vaultDigestMinChars = 4;      // shortest value whose digest the secret filter keeps to recognise it
  double vaultInputReadSeconds = 10.0;  // longest wait for the secure vault input to deliver a value
  int64_t vaultNoteWordMinChars = 8;    // shortest word of a vault note that the secret filter treats as secret
  double vaultLockIdle = 900.0;         // idle time after which the vault locks
  std::vector<int64_t> vaultLockIdleChoices = {300, 900, 3600};  // whole seconds, as offered
  bool vaultLockOn = true;                                       // the vault locks when idle
  int64_t vaultUsesKept = 500;                                   // records of vault values being used, retained
  int64_t vaultUsesShown = 30;                                   // records of uses shown
  int64_t keyValueRowsShown = 30;                                // rows of a key-value item shown
  double vaultHold = 1800.0;                                     // how long a value taken from the vault stays held
  int64_t vaultHealthShown = 30;                                 // entries shown in the password health report
  double vaultHealthEvery = 86400.0;                             // time (1 day) between password health checks
  bool vaultBreachCheckOn = true;       // passwords are compared against the breached-password service
  double vaultBreachTimeout = 15.0;     // longest time one breach check may take
  bool vaultTwoFactorOn = true;         // sites that offer two-factor sign-in are pointed out
  bool vaultFillIDsOn = true;           // identity fields (names, addresses and the like) are filled
  bool vaultPasskeyByPhoneOn = true;    // passkeys may be used through the phone
  double macPasskeyPhoneAfter = 8.0;    // a passkey request is offered to the phone after this long
  int64_t axWebAreaDepth = 64;          // deepest accessibility level searched for a window's web area
  int64_t vaultRecoveryChecks = 3;      // checks made of a recovery code
  double vaultJoinPoll = 2.0;           // time between polls while a device joins the shared vault
  double vaultJoinLife = 600.0;         // life of an invitation to join the shared vault
  double vaultJoinApproveWait = 120.0;  // longest wait for a join to be approved

  // Typing, dragging and clicking.

  int64_t dragSteps = 12;       // pointer moves between the start and the end of a drag
  int64_t typeChunk = 20;       // characters typed in one piece
  double typeKeyWait = 0.5;     // longest wait for a typed key to take effect
  double typeKeyPoll = 0.01;    // time between looks during that wait
  double typeInsertWait = 0.5;  // longest wait after text was inserted

  // Windows and displays.

  double windowListInterval = 1.0;      // time between refreshes of the window list sent to the phone
  int64_t plimScreenWidth = 1440;       // width in pixels of the plim screen, the host's own display for agents
  int64_t plimScreenHeight = 900;       // height in pixels of the plim screen
  double monitorWatchInterval = 2.0;    // time between looks at the connected displays
  double plimScreenOnlineWait = 3.0;    // longest wait for the plim screen to come online
  double activeWindowInterval = 0.1;    // time between looks at the active window
  double switcherMinWindowSide = 60.0;  // points: smaller windows are left out of the switcher
  double thumbnailInterval = 2.0;       // time between refreshes of window thumbnails
  double thumbnailSide = 240.0;         // longest side of a window thumbnail
  double appIconSide = 64.0;            // side of an app icon sent to the phone

  // Clipboard.

  double clipboardInterval = 0.5;       // time between looks at the clipboard
  int64_t clipboardMaxBytes = 1000000;  // largest content carried between desktop and phone

  // The host's identity.

  std::string identityPassword = "zell";         // of its key file, where none is given
  std::string doorBundlePassword = "quil-gate";  // of the file with the certificate for agents elsewhere

  bool operator==(const HostPolicy&) const = default;
};

}  // namespace PlimCore
