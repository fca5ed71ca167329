#include "PlimHost/Reader/OpenPages.h"

#include <algorithm>

#include "Base/Text/Pattern.h"

namespace plim_host {

bool isOpenPage(std::string_view page) {
  static const Base::Pattern open(
      "^((view-source:)?(https?:|file:|data:|blob:http)|about:(blank|srcdoc|home|newtab|privatebrowsing|downloads)\\b|"
      // How browsers show documents.
      "resource://pdf\\.js/|chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai/|"
      "[a-z]+://(newtab|new-tab-page|new-tab-page-third-party|history|downloads|print|"
      "settings/(appearance|languages)|(omnibox-popup|tab-search)\\.top-chrome)([/?#]|$)|"
      "about:preferences#(appearance|languages)$|chrome://browser/content/sidebar/sidebar-history\\.html)");
  return open.isIn(page);
}

bool isOpenWindow(std::string_view page) {
  return page.empty() || page == "chrome://browser/content/browser.xhtml" ||
         page == "chrome://browser/content/places/places.xhtml";  // the history
}

bool isClosedBox(const std::vector<std::string>& parts) {
  constexpr std::string_view open[] = {"JavaScript", "titleIcon", "DownloadBubble", "print-button"};
  return !parts.empty() && std::ranges::none_of(parts, [&](std::string_view part) {
    return std::ranges::any_of(open, [&](std::string_view each) { return part.starts_with(each); });
  });
}

}  // namespace plim_host
