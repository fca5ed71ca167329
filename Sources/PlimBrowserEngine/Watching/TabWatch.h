#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "Base/Threads/Mailbox.h"
#include "Base/Threads/Monitor.h"
#include "PlimBrowserEngine/Tabs/Tabs.h"
#include "PlimBrowserEngine/WatchedBrowser.h"
#include "PlimCore/Browser/BrowserHands.h"

namespace PlimBrowserEngine {

/// Pictures of one tab at a time, while somebody watches: of the one that is the person's turn, else of the one used
/// last. Any thread.
class TabWatch {
 public:
  using Watcher = WatchedBrowser::Watcher;
  using Viewport = PlimCore::BrowserHands::Viewport;

  TabWatch(Tabs& tabs, const PlimCore::BrowserPolicy& policy, std::function<void(const std::string&)> log)
      : tabs_(tabs), policy_(policy), log_(std::move(log)) {}

  /// Returns at once; without a watcher nobody watches.
  void watch(std::optional<Watcher> watcher);
  /// Another tab may be the one to show. Returns at once.
  void follow();
  /// What an agent did.
  void pointed(const PlimProtocol::BrowserPointer& step);
  /// How the newest picture of the tab shows its page; missing before the first.
  std::optional<Viewport> viewport(const std::string& tab);

  void event(const Connection::Event& event);

 private:
  struct Shown {
    std::string tab, session;
    bool operator==(const Shown&) const = default;
  };

  std::optional<Shown> wanted();
  void catchUp();
  void show(const Connection::Event& frame);
  void post(std::function<void()> work);

  Tabs& tabs_;
  const PlimCore::BrowserPolicy& policy_;
  const std::function<void(const std::string&)> log_;
  Base::Monitor monitor_;
  std::optional<Watcher> watcher_ GUARDED_BY(monitor_);
  std::optional<Shown> shown_ GUARDED_BY(monitor_);
  std::optional<Viewport> viewport_ GUARDED_BY(monitor_);
  std::unique_ptr<Base::Worker> worker_;  // does all that calls the browser; made for the first watcher; ends first
};

}  // namespace PlimBrowserEngine
