#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>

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
  /// Runs a step that pastes the agent's own text. Throws BrowserRefused when it has none.
  void paste(const std::function<void()>& step);
  /// Gives the agent a text, or takes away the one it has.
  void give(std::optional<std::string> text);

 private:
  // All of these under `lock_`.
  std::string read();
  void write(const std::string& text);
  /// A page that nobody sees, which copies and pastes for us.
  void edit(const std::string& script, std::string_view command);
  void open();

  Tabs& tabs_;
  std::mutex lock_;
  std::string session_;                     // guarded by lock_, as all below
  std::string last_;                        // what the browser's clipboard held when it was looked at
  std::optional<std::string> lastAgent_;    // who had looked
  std::map<std::string, std::string> own_;  // by agent
  int64_t steps_ = 0, running_ = 0;
};

}  // namespace PlimBrowserEngine
