#pragma once

#include <cstdint>
#include <string>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

/// The agents' browser.
struct BrowserPolicy : virtual CorePolicy {
  // The agent browser.

  double browserIdleLook = 30.0;        // time between checks of the agent browser's idleness
  double browserLaunchTimeout = 10.0;   // longest wait for the agent browser to start and answer
  double browserCallTimeout = 10.0;     // longest time one call to the browser's DevTools interface may take
  int64_t browserWatchQuality = 60;     // picture quality (0-100) while the person watches
  int64_t browserWatchMaxSide = 1280;   // pixels: longest side of such a frame
  int64_t browserViewportWidth = 1280;  // width of the agent browser's page area, in pixels
  int64_t browserViewportHeight = 800;  // height of the agent browser's page area, in pixels
  int64_t browserWindowBar = 87;        // pixels of window bar above the page area
  double browserCardFocusWidth = 0.4;   // share of the tab picture's width that the focus crop on a card covers
  double browserCardFocusAspect = 1.3333333333333333;  // width-to-height ratio (4:3) of that crop
  double browserFocusEvery = 1.0;                      // time between updates of the browser's focus
  int64_t browserCaptchaRounds = 2;                    // most rounds of one captcha that are followed
  double browserHandHeld = 0.1;        // how long a tap of the person's hand holds the button when it does not say
  double browserHandHeldMost = 2.0;    // longest hold of such a tap; a longer or a default hold is cut to this
  int64_t browserTabsMax = 8;          // most tabs
  double browserAskWait = 60.0;        // longest wait for the person's answer to a question from the agent browser
  double browserCallWait = 45.0;       // longest time an agent's browser call waits before it answers
  double browserShowWait = 300.0;      // longest time the agent browser stays shown to the person for a hand-over
  double browserHandOverQuiet = 60.0;  // what the person did is not asked for again on that site for this long
  double browserCaptchaSettle = 8.0;   // time that a captcha has to pass by itself
  std::string browserDownloads = "Downloads/plim";  // in the home folder
  // Can run the agent browser, in order of preference.
  std::vector<std::string> browserApps = {"com.google.Chrome", "com.google.chrome.for.testing",
                                          "org.chromium.Chromium"};

  bool operator==(const BrowserPolicy&) const = default;
};

}  // namespace PlimCore
