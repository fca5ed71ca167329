#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimBrowserEngine/Pipe/Chrome.h"
#include "PlimBrowserEngine/Tabs/Tab.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/KeptTabs.h"

namespace PlimBrowserEngine {

using PlimCore::plainAddress;
using PlimCore::toldAddress;

/// A script that is a function, called with these: as text for `Tabs::evaluate`, and for pages to begin with.
std::string called(std::string_view script, const Base::JSON::Array& arguments = {});

/// The open tabs, and what became of others. Any thread.
class Tabs {
 public:
  Tabs(Chrome& chrome, const PlimCore::BrowserPolicy& policy, const Base::Path& folder,
       std::function<void(const std::string&)> log);

  // Naming.

  /// The tab that an agent means; without a name the only open one. Throws what the agent reads else.
  std::string pick(const std::optional<std::string>& tab);
  /// Makes a tab when there is none of that name.
  void make(const std::string& tab);
  /// Opens an address in a tab, which is made when there is none. The browser itself opens no file of this machine.
  void open(const std::string& address, const std::string& tab);
  /// Another window takes the place of the tab's: nothing of its pages is left, nor leads back to them.
  void renew(const std::string& tab);
  /// Before the others of its window, as those that a link opened: the browser draws no other there.
  void bringUp(const std::string& tab);
  /// What opens files instead; set before the first tab.
  using OpenFile = std::function<void(const std::string& path, const std::string& tab)>;
  void openFilesWith(OpenFile open) { openFile_ = std::move(open); }
  /// Runs in each page and frame from its start, where the page's own scripts do not reach; set before the first tab.
  void beginPagesWith(std::string script) { first_ = std::move(script); }
  /// Hears at which address a tab is from now on; without one it has closed. Set before the first tab; it must not call
  /// back.
  using Told = std::function<void(const std::string& tab, const std::string& address, const std::string& who)>;
  void tell(Told told) { told_ = std::move(told); }
  void close(const std::string& tab, PlimCore::BrowserTabLost::Why why = PlimCore::BrowserTabLost::Why::closed);
  /// Makes a tab of a page that the browser has already.
  void take(const std::string& target, const std::string& tab, const std::optional<std::string>& opener);
  /// When there are as many tabs as may be, closes the one used longest ago of the agent that has most of them, so that
  /// none takes away all of another's; those with something that was typed and not sent come last, and behind them the
  /// one that the new one's agent has used last. That is the agent of the running call, or that of `opener`; it is to
  /// be told what is given back.
  std::vector<std::string> makeRoom(const std::string& opener = {});
  std::vector<PlimCore::BrowserTabInfo> list();
  /// The open tab whose page opened a window that has closed since.
  std::optional<std::string> openerOfClosed(const std::string& tab);

  /// The browser is the person's for that: until `comeBack`, its tabs can only be listed. Gives them as they were.
  std::vector<Tab> handOver(const PlimCore::Block& block);
  void comeBack();
  /// Opens one of them again.
  void openAgain(const Tab& before);

  // The record of a tab.

  bool isOpen(const std::string& tab) {
    return with(tab, [](Tab&) {});
  }

  /// Lets something look at the tab or change it; false when there is none. It must not call the browser.
  bool with(const std::string& tab, const std::function<void(Tab&)>& work);
  /// A copy. Throws BrowserTabLost when it is gone.
  Tab at(const std::string& tab);
  /// Tells the tab's agent something with the next result; for one that is gone, once it is opened again.
  void note(const std::string& tab, std::string text);
  /// Whether its page has asked to be printed since this was asked last.
  bool printed(const std::string& tab);
  /// What its page has said for a moment since this was asked last, and shows no more.
  std::vector<std::string> passed(const std::string& tab);
  /// What it said until now is not for agents.
  void forgetPassed(const std::string& tab);
  /// As the page has it now; empty without one.
  std::string title(const std::string& tab);
  /// Waits until it holds for the tab; false when the time is up, the tab is gone or the task was stopped.
  bool until(const std::string& tab, double seconds, const std::function<bool(const Tab&)>& holds);
  /// The first tab that fits.
  std::optional<std::string> find(const std::function<bool(const Tab&)>& fits);

  // Calls.

  /// Calls the browser about the tab, or about a frame of it.
  Base::JSON call(const std::string& session, std::string_view method, Base::JSON::Object params);
  Base::JSON call(const std::string& session, std::string_view method, Base::JSON::Object params, double seconds);
  void callAll(const std::string& session, std::vector<Connection::Step> steps);
  /// What a script in a page answers with; nothing when it could not run.
  std::optional<Base::JSON> evaluate(const std::string& session, std::string_view script,
                                     std::optional<int64_t> world = {});
  /// A place for scripts in a frame that the page's own do not reach; missing when the frame is gone.
  std::optional<int64_t> worldIn(const std::string& session, const std::string& frame);
  struct Frame {
    std::string id;
    std::string url;
    std::string loader;  ///< of the document that it shows: no other document has the same
    std::string parent;  ///< the frame around it, which may run apart from it; empty for a page
  };
  /// The page of that session, then the frames that run together with it. Throws when it does not answer.
  std::vector<Frame> frames(const std::string& session);
  /// Whether a dialog freezes the page of that session: then calls end with TabStopped.
  void setFrozen(const std::string& session, bool frozen);
  /// From now on `settle` waits for what the page's scripts ask of servers.
  void beginStep(const std::string& tab);
  /// Waits until the page has taken what was done to it, and a new page that this began can be read. Throws TabStopped.
  void settle(const std::string& tab);

  /// Whether a document with a form in its request is not to be loaded, as the page has sent that already.
  bool keepsForm(const std::string& session, const std::string& frame);

  /// Keeps the records true; called for each event of the browser.
  void event(const Connection::Event& event);
  /// The browser has started anew: the tabs of before are gone.
  void restarted();

 private:
  struct Lost {
    PlimCore::BrowserTabLost::Why why;
    std::optional<std::string> page;
    std::optional<std::string> opener = {};
    std::vector<std::string> notes = {};  ///< that came since
  };

  struct HandedOver {
    PlimCore::Block block;
    std::vector<PlimCore::BrowserTabInfo> tabs;
  };

  /// What a script answers with that runs in its page, where the page's own do not reach.
  std::optional<Base::JSON> apart(const std::string& tab, std::string_view script);
  void checkOurs() HOLDING(monitor_);
  std::string ownerFor(const std::string& opener) HOLDING(monitor_);
  std::shared_ptr<Connection> connection(const std::string& session);
  /// Waits until the page has not changed for a moment; true when its window closes.
  bool rest(const std::string& tab);
  /// Waits for a new page, or for the end of one that closes.
  void waitForPage(const std::string& tab, bool closes);
  /// For what the page's scripts asked of servers; false when there was nothing to wait for, or the tab is gone.
  bool waitForServers(const std::string& tab, double most);
  void holdDocuments(const std::string& session);
  void heardOfServer(const Connection::Event& event);
  void attached(const Connection::Event& event);
  void gone(const std::string& target, bool crashed);
  void retitle(const Base::JSON& info) HOLDING(monitor_);
  void forget(const std::string& tab, PlimCore::BrowserTabLost::Why why) HOLDING(monitor_);
  void noticeEnd();
  void keep() HOLDING(monitor_);
  [[noreturn]] void throwLost(const std::string& tab);

  Chrome& chrome_;
  const PlimCore::BrowserPolicy& policy_;
  const Base::Path file_;
  const std::function<void(const std::string&)> log_;
  OpenFile openFile_;
  std::string first_;
  Told told_ = [](const auto&, const auto&, const auto&) {};
  Base::Monitor monitor_;
  std::map<std::string, Tab> tabs_ GUARDED_BY(monitor_);
  std::map<std::string, Lost> lost_ GUARDED_BY(monitor_);
  std::optional<HandedOver> handedOver_ GUARDED_BY(monitor_);
  int64_t uses_ GUARDED_BY(monitor_) = 0;
  double kept_ GUARDED_BY(monitor_) = 0;  ///< when the file was written, and what it says of the pages
  std::string keptPages_ GUARDED_BY(monitor_);
  Base::Tasks work_{"plim.frames"};  // ends first
};

}  // namespace PlimBrowserEngine
