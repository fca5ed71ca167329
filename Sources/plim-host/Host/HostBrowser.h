#pragma once

#include "PlimBrowserEngine/Whole/PrivateBrowser.h"
#include "PlimHost/Browser/ChromeDesk.h"
#include "PlimHost/Browser/DesktopChrome.h"
#include "PlimHost/Browser/NoiseList.h"
#include "PlimHost/Fill/HostPasskeys.h"
#include "plim-host/Host/Ground.h"

namespace plim_host {

struct HostDesktop;
struct HostSecrets;
struct PersonAnswers;

/// The agents' own browser, and how it reaches the person. It is a part of the desktop as agents see it.
struct HostBrowser {
  HostBrowser(const Ground& ground, HostSecrets& secrets, PersonAnswers& answers, HostDesktop& desktop);

  HandsFeed hands;     ///< what our extension in the person's browser is told
  ChromeDesk persons;  ///< that browser, as far as it has the extension
  std::once_flag listed;
  std::unique_ptr<NoiseList> noise;  ///< what pages are rid of; read with the first page
  HostPasskeys passkeys;
  DesktopChrome chrome;
  ReadingPainter painter;
  PlimBrowserEngine::PrivateBrowser browser;

 private:
  /// What a page of that host is rid of, as a style sheet.
  std::string hiding(const Ground& ground, std::string_view host);
};

}  // namespace plim_host
