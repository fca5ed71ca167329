#pragma once

#include "PlimBrowserEngine/Whole/PrivateBrowser.h"
#include "PlimHost/Browser/ChromeDesk.h"
#include "PlimHost/Browser/DesktopChrome.h"
#include "plim-host/Host/Ground.h"

namespace plim_host {

struct HostDesktop;
struct PersonAnswers;

/// The agents' own browser, and how it reaches the person. It is a part of the desktop as agents see it.
struct HostBrowser {
  HostBrowser(const Ground& ground, PersonAnswers& answers, HostDesktop& desktop);

  HandsFeed hands;     ///< what our extension in the person's browser is told
  ChromeDesk persons;  ///< that browser, as far as it has the extension
  DesktopChrome chrome;
  ReadingPainter painter;
  PlimBrowserEngine::PrivateBrowser browser;
};

}  // namespace plim_host
