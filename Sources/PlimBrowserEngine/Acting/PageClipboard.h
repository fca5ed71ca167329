#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "Base/Threads/Monitor.h"
#include "PlimBrowserEngine/Tabs/Tabs.h"

namespace PlimBrowserEngine {

/// What agents copy in pages. The browser has one clipboard for all of its tabs; here each agent has its own, and none
/// gets another's. The agent is the one whose call is running. Any thread.
class PageClipboard {
 public:
  explicit PageClipboard(Tabs& tabs) : tabs_(tabs) {}

  /// Runs a step that may copy. Gives the text that it copied, which is the agent's from then on unless it is not to
  /// be.
  std::optional<std::string> during(const std::function<void()>& step, bool isForAgent = true);
  /// The agent's text holds a value that is hidden from it, and goes into pages of that site alone.
  void keepAt(std::string site);
  /// Runs a step that pastes the agent's own text into a page of the site. Throws BrowserRefused when it has none, or
  /// one that does not go there.
  void paste(const std::string& site, const std::function<void()>& step);
  /// Gives the agent a text, or takes away the one it has.
  void give(std::optional<std::string> text);

 private:
  std::string read() HOLDING(monitor_);
  void write(const std::string& text) HOLDING(monitor_);
  /// A page that nobody sees, which copies and pastes for us.
  void edit(const std::string& script, std::string_view command) HOLDING(monitor_);
  void open() HOLDING(monitor_);

  Tabs& tabs_;
  Base::Monitor monitor_;
  std::string session_ GUARDED_BY(monitor_);
  std::string last_ GUARDED_BY(monitor_);  // what the browser's clipboard held when it was looked at
  std::optional<std::string> lastAgent_ GUARDED_BY(monitor_);  // who had looked
  struct Own {
    std::string text;
    std::optional<std::string> site = {};  ///< the only one that it goes into
  };
  std::map<std::string, Own> own_ GUARDED_BY(monitor_);  // by agent
  int64_t steps_ GUARDED_BY(monitor_) = 0, running_ GUARDED_BY(monitor_) = 0;
};

}  // namespace PlimBrowserEngine
