#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace PlimCore {

/// What several rooms read, and the core alone. `Policy` tells what these values are.
struct CorePolicy {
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

  // The picture for the phone.

  double minKeyframeRequestSpacing = 0.5;  // least time between two keyframe requests
  int64_t backlogBudgetBytes = 262144;     // unsent video above which only keyframes pass
  double captureRestartDelay = 1.0;        // pause before a stopped screen capture is started again

  // The phone's link and its rest.

  double lossAfterSilence = 0.9;     // silence from the peer after which the link counts as lost
  double reconnectFirstDelay = 0.2;  // first pause before reconnecting a lost link
  double reconnectMaxDelay = 5.0;    // the pause between attempts grows up to this
  double dialTimeout = 3.0;          // longest time one connection attempt may take
  double statusDelay = 0.4;          // a link problem shows after it has lasted this long
  double restAfter = 60.0;           // the stream rests after this long without movement, input or card
  int64_t restMovingFps = 5;         // changed frames per second from which the picture counts as moving
  int64_t clockSyncWindow = 240;     // newest clock samples that are kept

  // Paths through the network.

  double pathSwitchMarginMs = 8.0;   // the current path is left only for one quicker by more than this
  double pathKeepalive = 3.0;        // time between keep-alive probes on a path in use
  double pathTrustFor = 6.5;         // time a path stays usable after its last reply
  double pathProbeRetry = 1.0;       // time between probes of a path that has not answered
  int64_t pathProbeTries = 5;        // probes sent to a path before it is given up
  uint16_t quicLoopbackPort = 4436;  // the path layer's own QUIC; the host's port may not be the same

  // Port mapping, rendezvous and hole punching.

  double punchSkew = 60.0;  // a request to punch stamped farther than this from this machine's clock is refused

  // The welcome.

  std::string welcomePage = "https://plim.example/welcome";  // opened after installation

  // Updates.

  std::string macReleases = "https://plim.example/mac/latest.json";  // the release feed

  // What agents see.

  int64_t agentWhyChars = 600;        // longest reason that an agent may give for a step, in characters
  int64_t agentSnapshotsKept = 32;    // outline snapshots kept; element ids of older snapshots stop resolving
  int64_t agentOutlineMaxRows = 400;  // most rows of one outline
  int64_t agentLabelChars = 80;       // longest element label in an outline row, in characters
  int64_t agentFoldLines = 12;        // lines of a long text shown before the rest is folded
  double agentDeltaMaxShare = 0.5;    // a delta is sent only up to this share of the whole outline
  int64_t agentDeltaContext = 1;      // unchanged rows shown around each changed row of a delta
  int64_t agentClientNameChars = 40;  // longest client name kept after cleaning
  int64_t agentTextChars = 2000;      // longest text of one element given to an agent, in characters
  // Terminals, whose text is read from its end.
  Names agentTailApps = {
      "com.apple.Terminal",   "com.googlecode.iterm2", "com.mitchellh.ghostty",  "dev.warp.Warp-Stable",
      "net.kovidgoyal.kitty", "io.alacritty",          "org.gnome.Terminal",     "org.gnome.Console",
      "org.gnome.Ptyxis",     "org.kde.konsole",       "desktop.xfce4-terminal", "desktop.mate-terminal",
      "desktop.lxterminal",   "desktop.qterminal",     "desktop.kitty",          "desktop.Alacritty"};

  // The agent browser.

  double browserIdleQuit = 600.0;        // a kept tab counts as in use this long; the unused browser quits after it
  double browserIdleQuitTyped = 3600.0;  // the same for a kept tab into which something was typed
  double browserSessionCookieLife = 2592000.0;  // 30 days: session cookies are kept this long between runs
  std::string noiseListURL = "https://easylist.to/easylist/easylist.txt";  // the advertising filter list

  // Agents' actions and waits.

  double humanGrace = 2.0;            // the person counts as active, and agents wait, this long after the last input
  double agentWaitStep = 0.25;        // time between looks while an agent waits for something to appear
  double agentScreenIdle = 30.0;      // an agent's hold on the screen ends after this long without its action
  double agentScreenLongest = 300.0;  // longest time one agent may hold the screen
  double agentScreenCallWait =
      35.0;  // longest time a call waits for a screen that another agent holds: longer than a hold that nobody uses
  double agentHumanCallWait = 6.0;     // longest time a call waits while the person is working
  int64_t actionClickMost = 3;         // largest click count an action may ask for
  double actionScrollMost = 100000.0;  // pixels: largest scroll on either axis

  // Shell commands.

  // Commands that touch the screen.
  Names agentShellScreenCommands = {
      "open",  "osascript", "shortcuts", "automator", "cliclick",         "xdotool",       "ydotool",    "dotool",
      "wtype", "xte",       "xvkbd",     "xdg-open",  "exo-open",         "kde-open",      "gtk-launch", "wmctrl",
      "xkill", "xclip",     "xsel",      "wl-copy",   "sensible-browser", "x-www-browser", "wl-paste"};
  double agentShellCallWait = 50.0;  // a call waits this long for its command, which then goes on as a job
  int64_t agentShellJobsKept = 8;    // ended shell jobs kept for agents to ask about

  // Lanes, confirmations and the approval queue.

  double agentLaneWait = 40.0;       // longest wait for a busy lane
  double agentLaneWaitNoted = 0.1;   // a wait for a lane longer than this is noted among the call's steps
  double agentApprovalHold = 300.0;  // an approval stays good this long for the agent's repeated call

  // Sign-ins, codes and texts that the person gives.

  int64_t givenCodeMinChars = 4;    // shortest second-step code, white space not counted
  int64_t givenCodeMaxChars = 12;   // longest such code
  int64_t shownDigitsMax = 4;       // a second-step text of at most this many digits is shown as it is; at least 1
  int64_t givenTextMaxChars = 200;  // longest text the person may give in answer on the phone

  // Records of answers, deeds and calls.

  int64_t callAboutChars = 160;  // longest "about" text of a call, in characters

  // What the host reports about itself.

  std::string pulseURL = "https://status.plim.example";  // the monitoring service
  // Collects observations of approvals.
  std::string approvalObservationURL = "https://status.plim.example/observations";

  // Comments and needs.

  int64_t needMaxChars = 1500;          // longest text of one need, in characters
  double commentPictureMargin = 24.0;   // points of margin around the pinned element in a comment's picture
  double commentPictureMin = 160.0;     // points: smallest side of a comment's picture
  double commentPictureMax = 900.0;     // points: largest side of a comment's picture
  double commentPictureAround = 400.0;  // points: side of the area taken around a pin that names no element

  // Reviews.

  double reviewLetterAge = 600.0;  // a letter stamped more whole seconds than this from this machine's clock is refused

  // History and short notices.

  double pinMarkShapeSlack = 0.02;  // tolerance in placing a pin mark, as a share of the picture's size

  // The remote door.

  double mcpRemoteActiveFor = 30.0;  // the remote door counts as active for this long after its last call

  // The relay for remote agents and its certificate.

  std::string mcpRelayHost = "relay.plim.example";  // the relay service's door for remote agents
  uint16_t mcpRelayDoorPort = 4445;                 // port of that door; the host's own may not be the same
  uint16_t mcpRelayPort = 4443;                     // port at which the relay service is reached
  double mcpRelayTellAfter = 180.0;                 // a relay line that stays down this long is told to the person
  std::string acmeDirectory = "https://acme-v02.api.letsencrypt.org/directory";  // the certificate authority

  // Hand-offs to the person.

  double handoffRestartWait = 3600.0;  // an ask opened less than this long ago holds off a restart

  // Pairing and paired devices.

  double pairingCodeLifetime = 120.0;  // life of a pairing code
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

  // Recipes.

  std::string recipeFolder = "~/plim/recipes";  // kept shell recipes
  int64_t recipeMaxChars = 20000;               // longest recipe script, in characters
  int64_t recipeAboutMaxChars = 200;            // longest one-line description of a recipe, in characters

  // The secret filter.

  int64_t agentSecretMinChars = 32;   // shortest run of characters that the secret filter can take for a key
  double agentSecretWordShare = 0.7;  // share by which the secret filter tells ordinary words from keys
  int64_t agentSecretNearChars = 80;  // distance within which a key and the text near it belong together
  int64_t agentSecretsKept = 256;     // seen secrets remembered, to hide them when they come back

  // The vault.

  int64_t vaultTypedValueMax = 16384;  // longest vault value that the host types, in characters
  int64_t vaultAccountMax = 256;       // longest account name of a vault item, in characters
  int64_t vaultPlacesMax = 16;         // most places (sites and apps) of one login
  int64_t vaultPreviousMax = 5;        // most previous values kept for one item
  Bounds vaultMadeLengths = {8, 64};   // allowed for a made password
  int64_t vaultStoredMax = 32768;      // largest stored value, in characters
  int64_t vaultFileMaxBytes = 16384;   // largest key file kept in the vault, in bytes

  // Typing, dragging and clicking.

  double multiClickInterval = 0.5;  // a press within this time of the last one raises the click count
  double multiClickSlop = 4.0;      // points: and within this distance

  // The person's touches.

  double momentumDecayPerMs = 0.998;   // factor of a momentum scroll's speed for every millisecond
  double momentumStartSpeed = 0.1;     // least speed at the end of a pan for a momentum scroll to start
  double momentumStopSpeed = 0.01;     // speed below which a momentum scroll stops
  int64_t desktopFingers = 3;          // fingers of the swipe that changes desktops
  double desktopSwipeDistance = 40.0;  // points a desktop swipe must cover
  double fingerSettle = 0.08;          // time given to all fingers of a touch to land
  double macPointerSlop = 0.0003;      // share of the screen the pointer must move to count as moved by the person
  double macPointerSettle = 0.25;      // after the phone moved the pointer, its movements do not count for this long
  double trackpadSpeed = 1.5;          // speed factor of the phone's trackpad mode

  // Loupe and quick drags.

  double loupeGrabHold = 0.5;    // hold time that grabs the loupe
  double loupeStillSlop = 0.01;  // share of the screen within which a finger counts as still
  double quickDragWindow = 0.3;  // a second press within this time after a tap begins a quick drag
  double quickDragSlop = 10.0;   // points: how far that second press may be from the tap

  // The phone's layouts and zoom.

  double deskMinWidth = 600.0;       // points: least width of an upright view for the desk layout
  double deskPictureShare = 0.59;    // the picture's share of the height when the person chose none
  double deskShareLeast = 0.35;      // least share of the height that the picture gets in the desk layout
  double deskShareMost = 0.75;       // most share of the height that the picture gets in the desk layout
  double coverMinAspect = 0.575;     // least width to height of a narrower upright view for the cover layout
  double coverPictureShare = 0.625;  // the picture's height as a share of the view's width; at most half the height
  double zoomLeast = 1.3;            // least zoom that counts as zoomed in
  double zoomPlain = 2.0;            // zoom of a plain zoom-in
  double zoomEdge = 0.15;            // share of the view at its edges that pans a zoomed view
  std::vector<double> zoomSteps = {1.5, 2.0, 2.5, 3.0, 4.0};  // zoom levels stepped through, in this order
  double zoomTrackpadSpeed = 1.0;                             // trackpad speed factor while zoomed

  // Windows and displays.

  double launchWindowWait = 10.0;  // longest wait for a launched application's window

  // Services outside. Whoever runs one puts its address here; one under ".example" is not set up.

  std::string serviceURL = "https://plim.example";  // rendezvous, push, vault and accounts
  std::string serviceDomain = "plim.example";       // as texts name it
  std::string stunHost = "stun.cloudflare.com";
  uint16_t stunPort = 3478;
  std::string tracerURL = "https://trace.plim.example";  // collects call traces
  std::string breachRangeURL = "https://api.pwnedpasswords.com/range/";
  std::string twoFactorURL = "https://api.2fa.directory/v4/totp.json";  // sites with one-time codes
  std::string captchaChallengeHost = "challenges.cloudflare.com";  // frames of captcha services, as pages embed them
  std::string captchaWidgetDomain = "hcaptcha.com";

  // Heads of shell commands.

  int64_t shellHeadWords = 6;        // most words of a shell command shown in its head on a card
  int64_t shellHeadWordChars = 20;   // longest word in that head, in characters
  int64_t shellHeadFirstChars = 48;  // longest first word (the command) in that head, in characters

  // Texts in pictures.

  double agentShotReadPad = 0.1;  // pad around text read from a screenshot when it is veiled

  // What the history shows.

  int64_t cardAnswersShown = 30;  // answers to cards shown
  int64_t agentDeedsShown = 50;   // agent deeds shown
  int64_t commentsShown = 30;     // pinned comments shown to an agent
  int64_t needsShown = 30;        // agent needs shown

  static const CorePolicy& standard();

  bool operator==(const CorePolicy&) const = default;
};

}  // namespace PlimCore
