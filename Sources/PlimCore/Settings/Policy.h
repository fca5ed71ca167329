#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace PlimCore {

/// The system's tuning constants. To change one, change its row here; nothing reads them from a file or a peer.
///
/// A service is handed `const Policy&` and keeps the reference; the program has one record, `Policy::standard()`. A
/// test makes its own, changes what it needs and lets it live longer than the service.
///
/// Durations are seconds and lengths of text are characters, unless the name or the row says otherwise: ...Ms
/// milliseconds, ...Days days, ...Kbps kilobits per second, ...Bytes bytes. A leading "~" is the home folder.
struct Policy {
  using Names = std::set<std::string, std::less<>>;

  struct Quality {
    double scale = 0;  // of the display's width and height
    int64_t kbps = 0;
    bool operator==(const Quality&) const = default;
  };

  /// Both ends belong to it.
  struct Bounds {
    int64_t least = 0;
    int64_t most = 0;
    bool contains(int64_t number) const { return least <= number && number <= most; }
    bool operator==(const Bounds&) const = default;
  };

  static const Policy& standard();

  Policy();
  Policy(const Policy&);
  Policy& operator=(const Policy&);
  ~Policy();
  bool operator==(const Policy&) const;

  // The picture for the phone.

  std::vector<int64_t> bitratePresetsKbps = {4000, 8000, 15000, 25000, 40000, 80000, 150000};  // as offered
  double minKeyframeRequestSpacing = 0.5;  // least time between two keyframe requests
  int64_t backlogBudgetBytes = 262144;     // unsent video above which only keyframes pass
  int64_t hostFPS = 60;                    // frames per second captured and encoded for the stream
  int64_t hostBitrateKbps = 10000;         // for a quality without an entry below
  double stillKeyframeAfter = 0.15;        // an unchanged picture is sharpened after this long
  double hostCaptureScale = 0.5;           // for a quality without an entry below
  // Scale and kbps of the qualities fast, balanced and sharp.
  std::vector<Quality> qualities = {{0.4, 6000}, {0.5, 10000}, {0.67, 16000}};
  int64_t captureQueueDepth = 4;            // frames the screen capture may hold in its queue
  double encoderKeyframeBackstop = 3600.0;  // longest time between two keyframes of the encoder
  double captureRestartDelay = 1.0;         // pause before a stopped screen capture is started again
  double displayWakeWait = 1.0;             // time given to a display that was woken before capturing it
  double unlockFieldWait = 2.0;             // longest wait for the lock screen's password field
  double unlockSettleWait = 2.5;            // time given to the desktop to settle after unlocking
  double measurementWarmup = 1.0;           // time at the start of a measurement that is not counted

  // The phone's link and its rest.

  double heartbeatInterval = 0.25;   // time between heartbeats on the phone link
  double tickInterval = 0.03;        // time between the host's ticks
  double hostTurnSlow = 0.25;        // a host turn that takes longer than this counts as slow
  double lossAfterSilence = 0.9;     // silence from the peer after which the link counts as lost
  double reconnectFirstDelay = 0.2;  // first pause before reconnecting a lost link
  double reconnectMaxDelay = 5.0;    // the pause between attempts grows up to this
  double dialTimeout = 3.0;          // longest time one connection attempt may take
  double goodbyeFlush = 0.2;         // time given to a goodbye message to leave before the link is closed
  double autoConnectDelay = 1.0;     // pause before an automatic connection is started
  int64_t shortcutChips = 6;         // number of shortcut chips (common menu shortcuts) offered
  double statusDelay = 0.4;          // a link problem shows after it has lasted this long
  double restAfter = 60.0;           // the stream rests after this long without movement, input or card
  int64_t restMovingFps = 5;         // changed frames per second from which the picture counts as moving
  int64_t clockSyncWindow = 240;     // newest clock samples that are kept

  // Paths through the network.

  double linkIdle = 30.0;            // a device that is silent for so long is gone
  double pathSwitchMarginMs = 8.0;   // the current path is left only for one quicker by more than this
  double pathKeepalive = 3.0;        // time between keep-alive probes on a path in use
  double pathTrustFor = 6.5;         // time a path stays usable after its last reply
  double pathProbeRetry = 1.0;       // time between probes of a path that has not answered
  int64_t pathProbeTries = 5;        // probes sent to a path before it is given up
  int64_t pathPacketLimit = 1252;    // largest packet, in bytes, sent on a path
  int64_t pathPeers = 16;            // most candidate paths (peer addresses) held at once
  double pathPeerIdle = 60.0;        // time after which a candidate that stays silent is dropped
  double pathTick = 0.25;            // time between ticks of the path table
  double pathFallbackWait = 1.0;     // wait for a direct path before the link falls back to a relay
  int64_t pathEarlyPackets = 64;     // packets held back while no path is chosen yet
  double pathPunchAfter = 0.3;       // time after which hole punching starts when no direct path answered
  double punchAskTimeout = 6.0;      // longest wait for the peer's answer to a request to punch
  double dialStagger = 0.5;          // pause before trying the next address when several are raced
  uint16_t quicLoopbackPort = 4436;  // the path layer's own QUIC; the host's port may not be the same

  // Port mapping, rendezvous and hole punching.

  uint32_t portMapLifetime = 3600;         // asked for a port mapping
  double portMapRenewInterval = 300.0;     // time between renewals of a router port mapping
  int64_t portMapTries = 4;                // attempts of one port-mapping request
  double rendezvousRepost = 3600.0;        // the host's entry is posted again after this long
  double rendezvousRetryFirstDelay = 5.0;  // first pause before retrying a failed rendezvous request
  double rendezvousRetryMaxDelay = 300.0;  // longest pause between rendezvous retries
  double punchSkew = 60.0;         // a request to punch stamped farther than this from this machine's clock is refused
  double punchStunWait = 0.5;      // longest wait for a STUN answer while punching
  double rendezvousTimeout = 3.0;  // longest time one rendezvous request may take
  double doorPing = 30.0;          // time between pings on the host's door connection
  double doorRetryFirstDelay = 5.0;  // first pause before the door connection is opened again after it failed
  double doorRetryMaxDelay = 300.0;  // longest pause between attempts to open the door connection

  // Relays between devices.

  double turnRetry = 0.5;                // time between retries of an unanswered TURN request
  int64_t turnTries = 5;                 // attempts of one TURN request
  double turnRefreshEarly = 60.0;        // a TURN allocation is refreshed this long before it expires
  double turnPermissionRefresh = 240.0;  // time between refreshes of a TURN permission
  int64_t turnCredentialTTL = 86400;     // lifetime in seconds of TURN credentials
  double relayUsageEvery = 60.0;         // time between reports of how much traffic went through a relay
  int64_t relayLogBytes = 16384;         // relayed bytes from which relay use is written to the log

  // The host and its set-up.

  double hostStartSeconds = 300.0;    // longest wait for the host to start
  double serviceUnloadWait = 10.0;    // longest wait for the login service to unload before it is loaded again
  double serviceUnloadPoll = 0.2;     // time between checks during that wait
  double setupRefresh = 1.0;          // time between refreshes of the set-up window
  double setupQRDelay = 2.0;          // pause before the set-up view first shows its pairing code
  double setupOutsideFresh = 7200.0;  // how long (2 hours) the result of the outside set-up check stays fresh
  double setupOutsideCheck = 5.0;     // time between outside set-up checks
  double optionPressWait = 10.0;      // longest wait for an option that the person pressed to take effect
  double restartAnswerFlush = 1.0;    // time given to answers to leave before the host restarts

  // The welcome.

  std::string welcomePage = "https://plim.example/welcome";  // opened after installation
  double welcomeShowLife = 600.0;  // how long after installation the welcome page may still be shown
  double welcomeShowPause = 1.2;   // pause between attempts to show the welcome page
  int64_t welcomeShowTries = 10;   // attempts to show the welcome page
  double welcomeTypeBreath = 1.0;  // pause between typed pieces of the welcome text
  int64_t welcomeTypePiece = 2;    // characters typed in one piece of the welcome text
  double welcomeTypeGap = 0.06;    // time between typed characters of the welcome text

  // Updates.

  std::string macReleases = "https://plim.example/mac/latest.json";  // the release feed
  double updateFirstLook = 60.0;         // pause after start before the first look for an update
  double updateLookEvery = 21600.0;      // time (6 hours) between looks for an update
  double updateTick = 600.0;             // time between steps of the updater
  double updateQuietAfterAgent = 600.0;  // an update is installed only when no agent has acted for this long
  double updateLookTimeout = 30.0;       // longest time one look for an update may take
  double updateDownloadLimit = 600.0;    // longest time the download of an update may take

  // What agents see.

  int64_t agentScreenshotLongEdge = 1568;   // pixels: longest edge of a screenshot for an agent
  double agentScreenshotMinScale = 0.1;     // smallest scale an agent may ask for
  int64_t agentSummaryChars = 120;          // longest summary of an action, in characters
  int64_t agentWhyChars = 600;              // longest reason that an agent may give for a step, in characters
  int64_t agentReplaceGuardChars = 200;     // of the field's present text, shown as guard of a replacement
  int64_t agentReplacedChars = 500;         // characters of replaced text that are reported back
  double agentLookSize = 400.0;             // side, in points, of the area around a target that a close look shows
  int64_t agentScreenshotsKept = 32;        // screenshots kept for an agent to refer back to
  int64_t agentSnapshotsKept = 32;          // outline snapshots kept; element ids of older snapshots stop resolving
  int64_t agentOutlineMaxRows = 400;        // most rows of one outline
  int64_t agentLabelChars = 80;             // longest element label in an outline row, in characters
  int64_t agentFoldLines = 12;              // lines of a long text shown before the rest is folded
  double agentDeltaMaxShare = 0.5;          // a delta is sent only up to this share of the whole outline
  int64_t agentDeltaContext = 1;            // unchanged rows shown around each changed row of a delta
  int64_t agentClientNameChars = 40;        // longest client name kept after cleaning
  int64_t agentAXMaxNodes = 4000;           // most accessibility nodes read for one outline
  int64_t agentAXMaxDepth = 200;            // deepest accessibility level read
  int64_t agentAXMaxFrames = 8;             // most element frames read in one pass
  int64_t agentTextChars = 2000;            // longest text of one element given to an agent, in characters
  int64_t agentOutlineMaxChars = 20000;     // longest outline; caps an agent's token budget
  int64_t agentCharsPerToken = 3;           // turns a token budget into characters
  int64_t agentMinTokens = 100;             // smallest token budget an agent may ask for
  int64_t agentActionOutlineTokens = 1500;  // token budget of the outline that comes back after an action
  // Terminals, whose text is read from its end.
  Names agentTailApps = {
      "com.apple.Terminal",   "com.googlecode.iterm2", "com.mitchellh.ghostty",  "dev.warp.Warp-Stable",
      "net.kovidgoyal.kitty", "io.alacritty",          "org.gnome.Terminal",     "org.gnome.Console",
      "org.gnome.Ptyxis",     "org.kde.konsole",       "desktop.xfce4-terminal", "desktop.mate-terminal",
      "desktop.lxterminal",   "desktop.qterminal",     "desktop.kitty",          "desktop.Alacritty"};
  double agentAXTimeout = 0.5;  // longest time one accessibility request may take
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

  // Can run the agent browser, in order of preference.
  std::vector<std::string> browserApps = {"com.google.Chrome", "com.google.chrome.for.testing",
                                          "org.chromium.Chromium"};
  double browserIdleQuit = 600.0;        // a kept tab counts as in use this long; the unused browser quits after it
  double browserIdleQuitTyped = 3600.0;  // the same for a kept tab into which something was typed
  double browserIdleLook = 30.0;         // time between checks of the agent browser's idleness
  double browserLaunchTimeout = 10.0;    // longest wait for the agent browser to start and answer
  double browserCallTimeout = 10.0;      // longest time one call to the browser's DevTools interface may take
  double browserQuitWait = 30.0;         // longest wait for the agent browser to quit
  int64_t browserWatchQuality = 60;      // picture quality (0-100) while the person watches
  int64_t browserWatchMaxSide = 1280;    // pixels: longest side of such a frame
  int64_t browserViewportWidth = 1280;   // width of the agent browser's page area, in pixels
  int64_t browserViewportHeight = 800;   // height of the agent browser's page area, in pixels
  int64_t browserWindowBar = 87;         // pixels of window bar above the page area
  double browserIdentityWait = 3.0;      // longest wait for the browser's identity (user agent and client hints)
  double browserIdentityLook = 0.1;      // time between looks for that identity
  double browserCardFocusWidth = 0.4;    // share of the tab picture's width that the focus crop on a card covers
  double browserCardFocusAspect = 1.3333333333333333;  // width-to-height ratio (4:3) of that crop
  double browserFocusEvery = 1.0;                      // time between updates of the browser's focus
  int64_t browserCaptchaRounds = 2;                    // most rounds of one captcha that are followed
  double browserHandHeld = 0.1;      // how long a tap of the person's hand holds the button when it does not say
  double browserHandHeldMost = 2.0;  // longest hold of such a tap; a longer or a default hold is cut to this
  double browserSessionCookieLife = 2592000.0;  // 30 days: session cookies are kept this long between runs
  int64_t browserTabsMax = 8;                   // most tabs
  std::string noiseListURL = "https://easylist.to/easylist/easylist.txt";  // the advertising filter list
  double noiseListMaxAge = 345600.0;                                       // 4 days: then the list is fetched again
  double browserAskWait = 60.0;        // longest wait for the person's answer to a question from the agent browser
  double browserCallWait = 45.0;       // longest time an agent's browser call waits before it answers
  double browserShowWait = 300.0;      // longest time the agent browser stays shown to the person for a hand-over
  double browserHandOverQuiet = 60.0;  // what the person did is not asked for again on that site for this long
  double browserCaptchaSettle = 8.0;   // time that a captcha has to pass by itself
  std::string browserDownloads = "Downloads/plim";  // in the home folder
  double browserBoxMost = 10000000.0;               // largest coordinate or size of a box in the agent browser

  // The browser extension.

  double chromeHandsWait = 25.0;  // longest wait for the browser extension to take an action
  double chromeOpWait = 15.0;     // longest time one operation through the browser extension may take

  // Agents' actions and waits.

  double humanGrace = 2.0;               // the person counts as active, and agents wait, this long after the last input
  double agentElementMoveSlop = 4.0;     // points an element may have moved and still be the one named
  int64_t agentCheckNodes = 400;         // most accessibility nodes read for the glance before and after an action
  int64_t agentFindMaxMatches = 30;      // most matches that one find returns
  bool agentFindPixels = true;           // a find also looks for the text in the screen's pixels
  int64_t agentReadTextLongEdge = 4096;  // pixels: longest edge of a picture given to text recognition
  // Languages of text recognition, in order of preference.
  std::vector<std::string> agentReadTextLanguages = {"ko-KR", "en-US"};
  int64_t agentFindSectionChars = 1500;  // characters of the section shown around a match
  double agentWaitStep = 0.25;           // time between looks while an agent waits for something to appear
  double agentWaitMax = 10.0;            // longest wait an agent may ask for
  double agentScreenIdle = 30.0;         // an agent's hold on the screen ends after this long without its action
  double agentScreenLongest = 300.0;     // longest time one agent may hold the screen
  double agentScreenCallWait =
      35.0;  // longest time a call waits for a screen that another agent holds: longer than a hold that nobody uses
  double agentHumanCallWait = 6.0;     // longest time a call waits while the person is working
  double promptInterval = 1.0;         // time between looks for system alerts that ask the person something
  double agentSettleStep = 0.05;       // time between looks while the screen settles after an action
  double agentSettleMax = 1.0;         // longest wait for the screen to settle after an action
  double agentLaunchMax = 3.0;         // longest wait for an app that an agent opened to come up
  int64_t agentBatchMaxSteps = 20;     // most steps in one batch of actions
  int64_t idRunBlock = 1000;           // element ids reserved at once, so that ids stay unique across restarts
  int64_t actionClickMost = 3;         // largest click count an action may ask for
  double actionScrollMost = 100000.0;  // pixels: largest scroll on either axis

  // Shell commands.

  // The first list of allowed commands.
  std::vector<std::string> agentShellAllowed = {"xcodebuild", "xcrun simctl", "swift build", "swift test"};
  // Commands that touch the screen.
  Names agentShellScreenCommands = {
      "open",  "osascript", "shortcuts", "automator", "cliclick",         "xdotool",       "ydotool",    "dotool",
      "wtype", "xte",       "xvkbd",     "xdg-open",  "exo-open",         "kde-open",      "gtk-launch", "wmctrl",
      "xkill", "xclip",     "xsel",      "wl-copy",   "sensible-browser", "x-www-browser", "wl-paste"};
  double agentShellTimeout = 300.0;       // longest run of one shell command before it is stopped
  double agentShellKillGrace = 2.0;       // time between asking a command to stop and killing it
  double agentShellCallWait = 50.0;       // a call waits this long for its command, which then goes on as a job
  int64_t agentShellJobsKept = 8;         // ended shell jobs kept for agents to ask about
  int64_t agentShellOutputChars = 20000;  // longest shell output returned to an agent, in characters
  int64_t shellHeadWords = 6;             // most words of a shell command shown in its head on a card
  int64_t shellHeadWordChars = 20;        // longest word in that head, in characters
  int64_t shellHeadFirstChars = 48;       // longest first word (the command) in that head, in characters

  // Lanes, confirmations and the approval queue.

  double agentLaneWait = 40.0;         // longest wait for a busy lane
  double agentLaneWaitNoted = 0.1;     // a wait for a lane longer than this is noted among the call's steps
  double agentConfirmTimeout = 300.0;  // a confirmation card counts as unanswered after this long
  double agentConfirmCallWait = 45.0;  // a call waits this long for the person, then the agent calls again
  double agentCallBudget = 50.0;       // time budget of one call; waits inside it are cut to what is left
  double agentApprovalHold = 300.0;    // an approval stays good this long for the agent's repeated call
  double agentQueuedLives = 86400.0;   // life (1 day) of an ask waiting in the approval queue
  double agentQueuePoll = 3.0;         // time between polls of the approval queue
  double agentQueueCallTimeout = 3.0;  // longest time one request to the approval queue may take
  int64_t agentQueueSendTries = 3;     // attempts to send one item to the approval queue
  double agentQueueSendWait = 1.0;     // pause between those attempts

  // Sign-ins, codes and texts that the person gives.

  double signInWatchFor = 300.0;    // how long a sign-in handed to the person is watched for its end
  int64_t signInLookFrames = 8;     // frames looked at while a sign-in is watched
  int64_t givenCodeMinChars = 4;    // shortest second-step code, white space not counted
  int64_t givenCodeMaxChars = 12;   // longest such code
  int64_t shownDigitsMax = 4;       // a second-step text of at most this many digits is shown as it is; at least 1
  int64_t givenTextMaxChars = 200;  // longest text the person may give in answer on the phone

  // Records of answers, deeds and calls.

  int64_t cardAnswersKept = 500;    // answers to cards kept
  int64_t cardAnswersShown = 30;    // answers to cards shown
  int64_t agentDeedsKept = 2000;    // agent deeds kept in the deeds book
  int64_t agentDeedsShown = 50;     // agent deeds shown
  double agentCallsDays = 30.0;     // days for which the call log keeps calls
  int64_t agentCallsKept = 100000;  // most calls the call log keeps
  int64_t callReasonChars = 300;    // longest reason of a call kept in the call log, in characters
  int64_t callAboutChars = 160;     // longest "about" text of a call, in characters
  int64_t callStepsKept = 20;       // most steps kept for one call

  // What the host reports about itself.

  int64_t tracerBatch = 100;                             // call traces sent to the trace collector in one request
  std::string tracerKeyItem = "tracer-ingest-plim";      // keychain item of the trace collector's key
  double tracerFlushSeconds = 60.0;                      // time between sends of the waiting call traces
  int64_t tracerOutboxKept = 20000;                      // most call traces waiting to be sent
  std::string pulseURL = "https://status.plim.example";  // the monitoring service
  std::string pulseEndpoint = "host_mac-plim-host";      // the host's name there
  std::string pulseKeyItem = "monitor-push-plim-mac";    // keychain item of that service's key
  double pulseSeconds = 60.0;                            // time between pulses
  std::string pulseRunningName = "host";                 // the name that the host gives when it announces that it runs
  double pulseTimeoutSeconds = 20.0;                     // longest time one pulse request may take
  // Collects observations of approvals.
  std::string approvalObservationURL = "https://status.plim.example/observations";
  double approvalObservationRetrySeconds = 60.0;  // pause before undelivered observations are sent again
  int64_t pulseErrorChars = 200;                  // longest error text sent with a pulse, in characters

  // Comments and needs.

  int64_t commentsKept = 200;           // pinned comments kept
  int64_t commentsShown = 30;           // pinned comments shown to an agent
  int64_t commentPicturesShown = 4;     // pictures of pinned comments given to an agent with one answer
  double commentWaitMax = 50.0;         // longest wait for new comments an agent may ask for
  int64_t commentPathDepth = 8;         // levels of the accessibility path stored with a pinned comment
  int64_t needsKept = 300;              // agent needs kept
  int64_t needsShown = 30;              // agent needs shown
  int64_t needMaxChars = 1500;          // longest text of one need, in characters
  double commentPictureMargin = 24.0;   // points of margin around the pinned element in a comment's picture
  double commentPictureMin = 160.0;     // points: smallest side of a comment's picture
  double commentPictureMax = 900.0;     // points: largest side of a comment's picture
  double commentPictureAround = 400.0;  // points: side of the area taken around a pin that names no element
  double commentPinPictureWait = 0.15;  // pause before a pinned comment's picture is taken

  // Reviews.

  double reviewInboxPoll = 1.0;           // time between looks into the review inbox folder
  int64_t reviewDropMaxBytes = 8000000;   // largest file dropped into the review inbox that is taken, in bytes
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
  double reviewCodeSeconds = 600.0;       // life of a review pairing code
  double reviewPairPoll = 2.0;            // time between polls while a review device pairs
  int64_t reviewLetterMaxBytes = 900000;  // largest review letter, in bytes
  double reviewLetterAge = 600.0;  // a letter stamped more whole seconds than this from this machine's clock is refused
  double reviewSendTimeout = 15.0;  // longest time sending one review letter may take

  // History and short notices.

  double historyRefresh = 2.0;       // time between refreshes of the history view
  double historyRunGap = 600.0;      // a longer pause between two deeds of an agent starts a new run
  double historyLive = 90.0;         // an agent shows as live this long after its last deed
  int64_t historyEntriesShown = 60;  // entries shown in the history
  double pinMarkShapeSlack = 0.02;   // tolerance in placing a pin mark, as a share of the picture's size
  double historyAnswerWait = 8.0;    // longest wait for an answer sent from the history view
  double pushCardGrace = 3.0;        // pause before a card is pushed to the phone
  double answerNoteShown = 4.0;      // seconds a note about an answer stays on screen
  double fillDoneShown = 1.0;        // seconds the notice that a fill finished stays on screen
  double codeCopiedShown = 1.5;      // seconds the notice that a code was copied stays on screen
  double cardLinkReach = 20.0;       // points: reach around a link on a card
  double agentBannerLife = 4.0;      // how long the agent banner stays after the agent's last deed
  int64_t menuAgentLines = 3;        // agents listed in the menu-bar menu

  // The remote door.

  int64_t mcpRemoteMisses = 5;        // wrong keys within the window after which the remote door locks out
  double mcpRemoteMissWindow = 60.0;  // the time window in which wrong keys are counted
  double mcpRemoteLockout = 300.0;    // how long the remote door refuses keys after a lock-out
  // The only addresses a remote sign-in may return to.
  Names mcpSignInRedirects = {"https://claude.ai/api/mcp/auth_callback", "https://claude.com/api/mcp/auth_callback",
                              "https://chatgpt.com/connector_platform_oauth_redirect"};
  double mcpSignInAskLife = 120.0;         // how long a remote sign-in waits for the person's answer
  double mcpSignInCodeLife = 120.0;        // life of an authorisation code of the remote sign-in
  double mcpRemoteActiveFor = 30.0;        // the remote door counts as active for this long after its last call
  double mcpGrantAccessLife = 2592000.0;   // life (30 days) of the access granted by a remote sign-in
  double mcpGrantRefreshLife = 7776000.0;  // life (90 days) of the refresh that a remote sign-in grants

  // The relay for remote agents and its certificate.

  std::string mcpRelayHost = "relay.plim.example";  // the relay service's door for remote agents
  uint16_t mcpRelayDoorPort = 4445;                 // port of that door; the host's own may not be the same
  uint16_t mcpRelayPort = 4443;                     // port at which the relay service is reached
  double mcpRelayPing = 25.0;                       // time between pings on the relay line
  double mcpRelayQuiet = 60.0;                      // silence after which the relay line counts as down
  double mcpRelayRenewBefore = 2592000.0;           // 30 days: the certificate is renewed this long before it expires
  double mcpRelayTellAfter = 180.0;                 // a relay line that stays down this long is told to the person
  double mcpRelayNoticeLife = 300.0;                // how long such a notice stays
  double acmeRecordSettle = 20.0;       // pause between publishing a DNS record and asking for its validation
  double acmePendingMax = 120.0;        // longest wait for an ACME order or authorisation to leave the pending state
  double acmePoll = 2.0;                // time between ACME status polls
  double mcpRelayRenewCheck = 43200.0;  // 12 hours between checks whether the certificate must be renewed
  std::string acmeDirectory = "https://acme-v02.api.letsencrypt.org/directory";  // the certificate authority

  // Hand-offs to the person.

  double handoffHoldLife = 86400.0;    // life (1 day) of work held for a hand-off
  double handoffCardLife = 900.0;      // life of a hand-off card on the phone
  double handoffAskKeep = 86400.0;     // how long (1 day) an answered hand-off ask is retained
  double handoffRestartWait = 3600.0;  // an ask opened less than this long ago holds off a restart
  double handoffWaitMax = 60.0;        // longest wait for a hand-off that an agent may ask for

  // Pairing and paired devices.

  double pairWindowLife = 600.0;       // how long a pairing window stays open
  double pairCooldown = 60.0;          // least time between two pairing cards
  int64_t pairCardsPerHour = 6;        // most pairing cards in one hour
  int64_t pairWrongNumbers = 2;        // wrong numbers after which the pairing window closes
  double pairAnswerMargin = 30.0;      // margin added to a pairing card's life for its answer to arrive
  double pairCardLife = 300.0;         // life of a pairing card
  double pairChallengeLife = 120.0;    // life of a pairing challenge
  double pairingCodeLifetime = 120.0;  // life of a pairing code
  int64_t pairingCodeBytes = 16;       // random bytes in a pairing code
  double pairWindowLook = 0.5;         // time between looks of the pairing window
  double pairWindowEndShown = 2.0;     // seconds the pairing window shows its end before it closes
  double devicesCheckInterval = 1.0;   // time between checks of the paired devices
  int64_t deviceKeyPrefixMinimum = 6;  // shortest prefix of a device key by which the person may name a device
  int64_t deviceNameMost = 100;        // longest device name, in characters

  // Files.

  std::string fileOutbox = "~/plim/outbox";  // from here remote agents take files without asking
  std::string fileInbox = "~/plim/inbox";    // and here they put them
  // Folders and files that no agent ever reaches.
  std::vector<std::string> fileNever = {"~/.ssh",
                                        "~/.gnupg",
                                        "~/.aws",
                                        "~/Library/Keychains",
                                        "~/Library/Cookies",
                                        "~/Library/Application Support/plim",
                                        "~/Library/Application Support/Google/Chrome",
                                        "~/Library/Safari",
                                        "~/Library/Mail",
                                        "~/Library/Messages",
                                        "~/Library/LaunchAgents",
                                        "~/.config/google-chrome",
                                        "~/.config/google-chrome-beta",
                                        "~/.config/google-chrome-unstable",
                                        "~/.config/chromium",
                                        "~/.config/BraveSoftware",
                                        "~/.config/microsoft-edge",
                                        "~/.config/microsoft-edge-beta",
                                        "~/.config/microsoft-edge-dev",
                                        "~/.config/vivaldi",
                                        "~/.config/opera",
                                        "~/.config/yandex-browser",
                                        "~/.config/falkon",
                                        "~/.mozilla",
                                        "~/.config/mozilla",
                                        "~/.librewolf",
                                        "~/.waterfox",
                                        "~/.local/share/epiphany",
                                        "~/.local/share/qutebrowser",
                                        "~/.thunderbird",
                                        "~/.local/share/evolution",
                                        "~/.local/share/geary",
                                        "~/.local/share/akonadi",
                                        "~/.local/share/local-mail",
                                        "~/.claws-mail",
                                        "~/.sylpheed-2.0",
                                        "~/.mail",
                                        "~/Mail",
                                        "~/Maildir",
                                        "~/snap",
                                        "~/.var/app",
                                        "~/.local/share/keyrings",
                                        "~/.local/share/kwalletd",
                                        "~/.password-store",
                                        "~/.config/systemd/user",
                                        "~/.config/autostart",
                                        "~/Library/Logs/queue-porch",
                                        "/proc"};
  int64_t fileListMax = 50;             // most files listed from the outbox or the inbox
  double fileLinkLife = 300.0;          // life of a one-time file link
  int64_t fileLinkMaxBytes = 67108864;  // largest file (64 MiB) moved through a file link

  // Recipes.

  std::string recipeFolder = "~/plim/recipes";  // kept shell recipes
  int64_t recipeMaxChars = 20000;               // longest recipe script, in characters
  int64_t recipeAboutMaxChars = 200;            // longest one-line description of a recipe, in characters
  int64_t recipesShown = 50;                    // recipes listed for an agent

  // Trails.

  bool trailsRun = false;                     // whether recorded trails may be replayed
  std::string trailFolder = "~/plim/trails";  // recorded trails
  // Tools whose calls are recorded.
  Names trailTools = {"click", "set_value", "type", "key", "menu", "open_url", "open_app", "focus_app"};
  Names trailOpeners = {"open_app", "open_url"};  // those of them that open something
  // Their titles change, so they find no target again.
  Names trailUnsteadyRoles = {"AXWindow", "AXWebArea", "RootWebArea"};
  int64_t trailContextDepth = 2;  // levels of enclosing elements recorded with a trail step
  int64_t trailMaxSteps = 20;     // most steps of one trail
  int64_t trailRecentDeeds = 40;  // recent deeds from which a trail is made
  double trailFindWait = 3.0;     // longest wait to find a step's target on replay
  double trailCheckWait = 3.0;    // longest wait for a replayed step's outcome
  double trailReadStep = 0.3;     // time between reads during those waits
  int64_t trailStaleAfter = 3;    // count after which a trail counts as stale
  int64_t trailsShown = 50;       // trails listed for an agent

  // The secret filter.

  int64_t agentSecretMinChars = 32;    // shortest run of characters that the secret filter can take for a key
  double agentSecretWordShare = 0.7;   // share by which the secret filter tells ordinary words from keys
  int64_t agentSecretNearChars = 80;   // distance within which a key and the text near it belong together
  double agentShotVeilPad = 2.0;       // points added on every side of a veil over a secret field
  double agentShotVeilAXBudget = 2.0;  // longest search for secret fields; the picture is read meanwhile
  double agentShotReadPad = 0.1;       // pad around text read from a screenshot when it is veiled
  int64_t agentSecretsKept = 256;      // seen secrets remembered, to hide them when they come back
  double agentSecretRulesCheck = 1.0;  // time between checks whether the secret rules changed on disk

  // The vault.

  double vaultCopyClear = 60.0;          // a copied vault value leaves the clipboard after this long
  double oneTimeCodeRetry = 1.0;         // pause before reading a one-time code again
  int64_t vaultTypedValueMax = 16384;    // longest vault value that the host types, in characters
  int64_t vaultAccountMax = 256;         // longest account name of a vault item, in characters
  int64_t vaultPlacesMax = 16;           // most places (sites and apps) of one login
  int64_t vaultFoldMin = 3;              // least number of like items that are folded into one group
  int64_t vaultSuggestAfter = 8;         // number of items from which suggestions are offered
  int64_t vaultPreviousMax = 5;          // most previous values kept for one item
  int64_t vaultDigestMinChars = 4;       // shortest value whose digest the secret filter keeps to recognise it
  double vaultInputReadSeconds = 10.0;   // longest wait for the secure vault input to deliver a value
  int64_t vaultNoteWordMinChars = 8;     // shortest word of a vault note that the secret filter treats as secret
  int64_t vaultMadeLength = 20;          // length of a made password when none is asked for
  Bounds vaultMadeLengths = {8, 64};     // allowed for a made password
  int64_t vaultStoredMax = 32768;        // largest stored value, in characters
  int64_t vaultFileMaxBytes = 16384;     // largest key file kept in the vault, in bytes
  int64_t vaultItemsMax = 2000;          // most items in the vault
  int64_t vaultImportFileMax = 8388608;  // largest file (8 MiB) accepted for an import
  double vaultLockIdle = 900.0;          // idle time after which the vault locks
  std::vector<int64_t> vaultLockIdleChoices = {300, 900, 3600};  // whole seconds, as offered
  bool vaultLockOn = true;                                       // the vault locks when idle
  int64_t vaultUsesKept = 500;                                   // records of vault values being used, retained
  int64_t vaultUsesShown = 30;                                   // records of uses shown
  int64_t keyValueRowsShown = 30;                                // rows of a key-value item shown
  double vaultHold = 1800.0;                                     // how long a value taken from the vault stays held
  double vaultWeakBits = 60.0;          // a password whose estimated strength is below this many bits counts as weak
  double vaultOldAfter = 31536000.0;    // a password unchanged for this long (365 days) counts as old
  int64_t vaultHealthShown = 30;        // entries shown in the password health report
  double vaultHealthEvery = 86400.0;    // time (1 day) between password health checks
  bool vaultBreachCheckOn = true;       // passwords are compared against the breached-password service
  double vaultBreachTimeout = 15.0;     // longest time one breach check may take
  bool vaultTwoFactorOn = true;         // sites that offer two-factor sign-in are pointed out
  bool vaultFillIDsOn = true;           // identity fields (names, addresses and the like) are filled
  bool vaultPasskeyByPhoneOn = true;    // passkeys may be used through the phone
  double macPasskeyPhoneAfter = 8.0;    // a passkey request is offered to the phone after this long
  int64_t axWebAreaDepth = 64;          // deepest accessibility level searched for a window's web area
  int64_t vaultSignInChoices = 4;       // most sign-in choices offered at once
  int64_t vaultWriteTries = 3;          // attempts of one write to the shared vault
  int64_t vaultRecoveryChecks = 3;      // checks made of a recovery code
  double vaultJoinPoll = 2.0;           // time between polls while a device joins the shared vault
  double vaultJoinLife = 600.0;         // life of an invitation to join the shared vault
  double vaultJoinApproveWait = 120.0;  // longest wait for a join to be approved
  double accountJoinLook = 5.0;         // time between looks while an account join is pending
  double vaultServerTimeout = 10.0;     // longest time one request to the vault server may take

  // Site icons.

  double siteIconKeep = 604800.0;      // 7 days: a site icon is used this long before it is fetched again
  double siteIconMissRetry = 86400.0;  // time (1 day) before a site whose icon fetch failed is tried again
  double siteIconTimeout = 8.0;        // longest time one site icon fetch may take
  int64_t siteIconMaxBytes = 1048576;  // largest site icon accepted, in bytes

  // Typing, dragging and clicking.

  int64_t dragSteps = 12;           // pointer moves between the start and the end of a drag
  int64_t typeChunk = 20;           // characters typed in one piece
  double typeKeyWait = 0.5;         // longest wait for a typed key to take effect
  double typeKeyPoll = 0.01;        // time between looks during that wait
  double typeInsertWait = 0.5;      // longest wait after text was inserted
  double multiClickInterval = 0.5;  // a press within this time of the last one raises the click count
  double multiClickSlop = 4.0;      // points: and within this distance

  // The person's touches.

  double momentumDecayPerMs = 0.998;   // factor of a momentum scroll's speed for every millisecond
  double momentumStartSpeed = 0.1;     // least speed at the end of a pan for a momentum scroll to start
  double momentumStopSpeed = 0.01;     // speed below which a momentum scroll stops
  int64_t desktopFingers = 3;          // fingers of the swipe that changes desktops
  double desktopSwipeDistance = 40.0;  // points a desktop swipe must cover
  double fingerSettle = 0.08;          // time given to all fingers of a touch to land
  double pinchScale = 0.7;             // a pinch that shrinks below this scale counts as pinching in
  double spreadScale = 1.4;            // a spread that grows beyond this scale counts as spreading out
  double macPointerSlop = 0.0003;      // share of the screen the pointer must move to count as moved by the person
  double macPointerSettle = 0.25;      // after the phone moved the pointer, its movements do not count for this long
  double trackpadSpeed = 1.5;          // speed factor of the phone's trackpad mode
  double longPressDuration = 0.45;     // a press held this long counts as a long press

  // Loupe and quick drags.

  double loupeGrabHold = 0.5;    // hold time that grabs the loupe
  double loupeSide = 120.0;      // points: side of the loupe
  double loupeZoom = 2.0;        // magnification inside the loupe
  double loupeStillSlop = 0.01;  // share of the screen within which a finger counts as still
  double quickDragWindow = 0.3;  // a second press within this time after a tap begins a quick drag
  double quickDragSlop = 10.0;   // points: how far that second press may be from the tap

  // The phone's layouts and zoom.

  double deskMinWidth = 600.0;          // points: least width of an upright view for the desk layout
  double deskPictureShare = 0.59;       // the picture's share of the height when the person chose none
  double deskShareLeast = 0.35;         // least share of the height that the picture gets in the desk layout
  double deskShareMost = 0.75;          // most share of the height that the picture gets in the desk layout
  double inboxSideBySideWidth = 700.0;  // points: from here the inbox shows list and card side by side
  double inboxCardMaxWidth = 640.0;     // points: widest card in the inbox
  double coverMinAspect = 0.575;        // least width to height of a narrower upright view for the cover layout
  double coverPictureShare = 0.625;     // the picture's height as a share of the view's width; at most half the height
  double zoomLeast = 1.3;               // least zoom that counts as zoomed in
  double zoomPlain = 2.0;               // zoom of a plain zoom-in
  double zoomEdge = 0.15;               // share of the view at its edges that pans a zoomed view
  std::vector<double> zoomSteps = {1.5, 2.0, 2.5, 3.0, 4.0};  // zoom levels stepped through, in this order
  double zoomTrackpadSpeed = 1.0;                             // trackpad speed factor while zoomed

  // Windows and displays.

  double windowListInterval = 1.0;      // time between refreshes of the window list sent to the phone
  int64_t plimScreenWidth = 1440;       // width in pixels of the plim screen, the host's own display for agents
  int64_t plimScreenHeight = 900;       // height in pixels of the plim screen
  double monitorWatchInterval = 2.0;    // time between looks at the connected displays
  double plimScreenOnlineWait = 3.0;    // longest wait for the plim screen to come online
  double activeWindowInterval = 0.1;    // time between looks at the active window
  double switcherMinWindowSide = 60.0;  // points: smaller windows are left out of the switcher
  double windowSpaceSwitchWait = 0.5;   // pause after moving to a window on another desktop
  double thumbnailInterval = 2.0;       // time between refreshes of window thumbnails
  double thumbnailSide = 240.0;         // longest side of a window thumbnail
  double appIconSide = 64.0;            // side of an app icon sent to the phone
  double launchWindowWait = 10.0;       // longest wait for a launched application's window

  // Clipboard.

  double clipboardInterval = 0.5;       // time between looks at the clipboard
  int64_t clipboardMaxBytes = 1000000;  // largest content carried between desktop and phone

  // Services outside. Whoever runs one puts its address here; one under ".example" is not set up.

  std::string serviceURL = "https://plim.example";  // rendezvous, push, vault and accounts
  std::string serviceDomain = "plim.example";       // as texts name it
  std::string stunHost = "stun.cloudflare.com";
  uint16_t stunPort = 3478;
  std::string tracerURL = "https://trace.plim.example";  // collects call traces
  std::string breachService = "haveibeenpwned.com";      // compares passwords; as texts name it
  std::string breachRangeURL = "https://api.pwnedpasswords.com/range/";
  std::string twoFactorURL = "https://api.2fa.directory/v4/totp.json";  // sites with one-time codes
  std::string signInFontsURL = "https://fonts.googleapis.com";
  std::string captchaChallengeHost = "challenges.cloudflare.com";  // frames of captcha services, as pages embed them
  std::string captchaWidgetDomain = "hcaptcha.com";

  // The host's identity.

  std::string identityPassword = "zell";         // of its key file, where none is given
  std::string doorBundlePassword = "quil-gate";  // of the file with the certificate for agents elsewhere
};

}  // namespace PlimCore
