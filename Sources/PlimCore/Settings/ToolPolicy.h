#pragma once

#include <cstdint>
#include <string>

#include "PlimCore/Settings/FillPolicy.h"
#include "PlimCore/Settings/TrailsPolicy.h"

namespace PlimCore {

/// The agents' tool server.
struct ToolPolicy : FillPolicy, TrailsPolicy {
  // What agents see.

  int64_t agentScreenshotLongEdge = 1568;   // pixels: longest edge of a screenshot for an agent
  double agentScreenshotMinScale = 0.1;     // smallest scale an agent may ask for
  int64_t agentSummaryChars = 120;          // longest summary of an action, in characters
  int64_t agentReplaceGuardChars = 200;     // of the field's present text, shown as guard of a replacement
  int64_t agentReplacedChars = 500;         // characters of replaced text that are reported back
  double agentLookSize = 400.0;             // side, in points, of the area around a target that a close look shows
  int64_t agentScreenshotsKept = 32;        // screenshots kept for an agent to refer back to
  int64_t agentOutlineMaxChars = 20000;     // longest outline; caps an agent's token budget
  int64_t agentCharsPerToken = 3;           // turns a token budget into characters
  int64_t agentMinTokens = 100;             // smallest token budget an agent may ask for
  int64_t agentActionOutlineTokens = 1500;  // token budget of the outline that comes back after an action

  // Agents' actions and waits.

  int64_t agentFindMaxMatches = 30;      // most matches that one find returns
  bool agentFindPixels = true;           // a find also looks for the text in the screen's pixels
  int64_t agentFindSectionChars = 1500;  // characters of the section shown around a match
  double agentWaitMax = 10.0;            // longest wait an agent may ask for
  int64_t agentBatchMaxSteps = 20;       // most steps in one batch of actions

  // Shell commands.

  double agentShellTimeout = 300.0;  // longest run of one shell command before it is stopped
  double agentShellKillGrace = 2.0;  // time between asking a command to stop and killing it

  // Lanes, confirmations and the approval queue.

  double agentConfirmTimeout = 300.0;  // a confirmation card counts as unanswered after this long
  double agentConfirmCallWait = 45.0;  // a call waits this long for the person, then the agent calls again
  double agentCallBudget = 50.0;       // time budget of one call; waits inside it are cut to what is left
  double agentQueuedLives = 86400.0;   // life (1 day) of an ask waiting in the approval queue
  double agentQueuePoll = 3.0;         // time between polls of the approval queue

  // Sign-ins, codes and texts that the person gives.

  double signInWatchFor = 300.0;  // how long a sign-in handed to the person is watched for its end

  // Records of answers, deeds and calls.

  int64_t callReasonChars = 300;  // longest reason of a call kept in the call log, in characters
  int64_t callStepsKept = 20;     // most steps kept for one call

  // Comments and needs.

  int64_t commentPicturesShown = 4;  // pictures of pinned comments given to an agent with one answer
  double commentWaitMax = 50.0;      // longest wait for new comments an agent may ask for

  // The remote door.

  int64_t mcpRemoteMisses = 5;        // wrong keys within the window after which the remote door locks out
  double mcpRemoteMissWindow = 60.0;  // the time window in which wrong keys are counted
  double mcpRemoteLockout = 300.0;    // how long the remote door refuses keys after a lock-out
  // The only addresses a remote sign-in may return to.
  Names mcpSignInRedirects = {"https://claude.ai/api/mcp/auth_callback", "https://claude.com/api/mcp/auth_callback",
                              "https://chatgpt.com/connector_platform_oauth_redirect"};
  double mcpSignInAskLife = 120.0;         // how long a remote sign-in waits for the person's answer
  double mcpSignInCodeLife = 120.0;        // life of an authorisation code of the remote sign-in
  double mcpGrantAccessLife = 2592000.0;   // life (30 days) of the access granted by a remote sign-in
  double mcpGrantRefreshLife = 7776000.0;  // life (90 days) of the refresh that a remote sign-in grants

  // Hand-offs to the person.

  double handoffHoldLife = 86400.0;  // life (1 day) of work held for a hand-off
  double handoffCardLife = 900.0;    // life of a hand-off card on the phone
  double handoffAskKeep = 86400.0;   // how long (1 day) an answered hand-off ask is retained
  double handoffWaitMax = 60.0;      // longest wait for a hand-off that an agent may ask for

  // Pairing and paired devices.

  double pairWindowLife = 600.0;     // how long a pairing window stays open
  double pairCooldown = 60.0;        // least time between two pairing cards
  int64_t pairCardsPerHour = 6;      // most pairing cards in one hour
  int64_t pairWrongNumbers = 2;      // wrong numbers after which the pairing window closes
  double pairAnswerMargin = 30.0;    // margin added to a pairing card's life for its answer to arrive
  double pairCardLife = 300.0;       // life of a pairing card
  double pairChallengeLife = 120.0;  // life of a pairing challenge

  // Files.

  int64_t fileListMax = 50;             // most files listed from the outbox or the inbox
  double fileLinkLife = 300.0;          // life of a one-time file link
  int64_t fileLinkMaxBytes = 67108864;  // largest file (64 MiB) moved through a file link

  // Recipes.

  int64_t recipesShown = 50;  // recipes listed for an agent

  // Trails.

  int64_t trailsShown = 50;  // trails listed for an agent

  // The vault.

  int64_t vaultMadeLength = 20;    // length of a made password when none is asked for
  int64_t vaultSignInChoices = 4;  // most sign-in choices offered at once

  // Services outside. Whoever runs one puts its address here; one under ".example" is not set up.

  std::string signInFontsURL = "https://fonts.googleapis.com";

  static const ToolPolicy& standard();

  bool operator==(const ToolPolicy&) const = default;
};

}  // namespace PlimCore
