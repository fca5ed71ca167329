#include "PlimHost/Reader/OpenPages.h"

#include <gtest/gtest.h>

using namespace plim_host;

TEST(OpenPages, AreThoseOfTheWebAndFewOfTheBrowser) {
  for (const char* open :
       {"https://example.com/settings/passwords", "http://localhost:8080/", "view-source:https://example.com/",
        "file:///home/ann/a.pdf", "data:text/html,hello", "blob:https://example.com/1c2", "about:blank", "about:srcdoc",
        "about:newtab", "chrome://newtab/", "chrome://new-tab-page", "edge://history/all", "chrome://downloads/",
        "chrome://settings/appearance", "chrome://settings/languages?search=a", "about:preferences#appearance",
        "resource://pdf.js/web/viewer.html", "chrome://print/", "chrome://tab-search.top-chrome/"}) {
    EXPECT_TRUE(isOpenPage(open)) << open;
  }
  for (const char* closed : {"",
                             "chrome://settings",
                             "chrome://settings/",
                             "chrome://settings/passwords",
                             "chrome://settings/appearances",
                             "chrome://password-manager/passwords",
                             "chrome://history-clusters-internals/",
                             "chrome://flags/#history",
                             "chrome://extensions/?id=newtab",
                             "view-source:chrome://settings/appearance",
                             "about:preferences",
                             "about:preferences#privacy",
                             "about:preferences#appearance-x",
                             "about:logins",
                             "about:config",
                             "about:addons",
                             "chrome-extension://abcdefghijklmnopabcdefghijklmnop/options.html",
                             "devtools://devtools/bundled/inspector.html",
                             "chrome://browser/content/browser.xhtml",
                             "javascript:alert(1)",
                             "blob:chrome://settings/1c2",
                             "moz-extension://1c2/https://example.com/"}) {
    EXPECT_FALSE(isOpenPage(closed)) << closed;
  }
}

TEST(OpenPages, BoxesAreClosedWhereNoPageSpeaks) {
  EXPECT_FALSE(isClosedBox({}));
  EXPECT_FALSE(isClosedBox({"DialogClientView", "JavaScriptTabModalDialogViewViews"}));
  EXPECT_TRUE(isClosedBox({"PermissionPromptBubbleBaseView", "DialogClientView"}));
  EXPECT_TRUE(isClosedBox({"AskJavaScript"}));
}
