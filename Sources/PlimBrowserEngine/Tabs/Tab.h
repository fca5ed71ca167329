#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "PlimBrowserEngine/Reading/PageTree.h"
#include "PlimBrowserEngine/Tabs/ServerTalk.h"
#include "PlimCore/Browser/Block.h"
#include "PlimCore/Browser/CaptchaRounds.h"

namespace PlimBrowserEngine {

/// A block that holds up a tab, with the way that was chosen to meet it.
struct Stop {
  int64_t number = 0;  ///< told apart from others of the tab
  PlimCore::BlockEvent event;
  PlimCore::Way way;
  std::optional<std::string> text = {};  ///< for a dialog that takes one: what the page suggests, or the person typed
  bool noticed = false;                  ///< a captcha that we saw ourselves: it may pass by itself
};

/// The person works in the tab.
struct Turn {
  std::optional<PlimCore::AskChoice> end;         ///< how it ended
  bool onCard = false;                            ///< by a card's button
  std::string by;                                 ///< the device on which the person last did something in the tab
  bool unseen = false;                            ///< it ends, as nobody knows of it
  bool held = false;                              ///< the tab waited for the person before
  bool isWindow = false;                          ///< their tap opened it during their turn in another one
  std::string window;                             ///< that was the last one then
  std::optional<PlimCore::CaptchaRounds> rounds;  ///< of a captcha that takes taps
};

/// One reading of a page, for the elements that agents name.
struct KeptPage {
  std::string snapshot;
  /// By handle; thousands in a large page, which copies of the tab share.
  std::shared_ptr<const std::vector<PageElement>> elements;
};

/// A page of the agents' browser.
struct Tab {
  std::string id;       ///< agents name it by this
  std::string target;   ///< the browser names the page by this
  std::string session;  ///< the browser's events about it come with this
  std::string owner;    ///< the agent that it was made for: see Actor::identity
  std::string who;      ///< its name
  int64_t used = 0;     ///< larger for a later use
  double usedAt = 0;    ///< on the monotonic clock: a wrong calendar or a sleep is no time without a use
  bool typed = false;   ///< something was typed into it
  bool unsent = false;  ///< into the page that it shows, too

  std::string url;
  std::string title;      ///< empty for a page without one
  std::string asked;      ///< the address that its agent asked for
  int64_t loads = 0;      ///< how many pages began in it
  bool arriving = false;  ///< another page was asked for and has not begun
  int64_t awaited = -1;   ///< the load that was waited for: one that never ends is waited for once
  bool ready = true;      ///< all of its text is there
  bool loading = false;   ///< more of it is to come

  ServerTalk servers;

  std::string loader;                 ///< of the document that it shows: see `Tabs::Frame`
  std::set<std::string> formAnswers;  ///< those that came for a sent form
  bool reloading = false;             ///< the page that is to come is the same again
  /// To load it again would send its form once more, and nobody would ask.
  bool answersForm() const { return formAnswers.contains(loader); }

  /// Files of this machine that its page may show.
  struct Local {
    std::string origin;  ///< stands for the folder in addresses
    std::string folder;
  };
  std::optional<Local> local;
  /// An address as people and agents read it.
  std::string shown(const std::string& address) const;

  struct Frame {
    std::string session;
    std::string parent;  ///< the session of the page around it
    std::string url;
  };
  std::map<std::string, Frame> frames;  ///< those that live in processes of their own, by their target

  std::optional<std::string> opener;  ///< the tab whose page opened this window
  std::string window;                 ///< the last tab that its page opened
  std::vector<std::string> notes;     ///< for the agent, with the next result
  bool pressed = false;               ///< the last step was one that sends forms
  std::vector<Stop> stops;            ///< a dialog first: it blocks the page
  bool opening = false;               ///< its page opens a window that has not come yet
  int answering = 0;                  ///< blocks that the person's settings are just answering
  int beside = 0;                     ///< blocks that the person is asked about while the tab goes on
  std::optional<int64_t> chooser;     ///< the file field that waits for a file
  std::optional<std::string> withPerson;
  std::optional<Turn> turn;

  struct Captcha {
    bool looking = false;            ///< for one, until it has had time to pass by itself
    bool again = false;              ///< more of the page has come meanwhile
    bool typed = false;              ///< its letters are typed, and it takes no taps
    std::set<std::string> declined;  ///< addresses where the person does none
  };
  Captcha captcha;
  std::set<PageNode> secrets;                ///< fields that held a password once
  std::optional<std::string> authenticator;  ///< signs with passkeys; made with the first one that it is lent
  std::map<std::string, int64_t> lent;       ///< credentials of the vault that it has, in Base64, with their loans
  std::set<PageNode> given;                  ///< fields that hold what agents are not to read
  std::set<PageNode> givenBefore;            ///< the same of pages that may be shown again
  std::deque<KeptPage> pages;                ///< the newest last

  /// It holds the tab up no longer.
  void drop(const Stop& stop) {
    std::erase_if(stops, [&](const Stop& each) { return each.number == stop.number; });
  }
};

}  // namespace PlimBrowserEngine
