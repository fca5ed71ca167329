#pragma once

#include <map>
#include <string>

#include "PlimBrowserEngine/Tabs/Tabs.h"

namespace PlimBrowserEngine {

/// New windows whose pages wait for the person's answer: they are not even asked for before it. Any thread.
class HeldWindows {
 public:
  explicit HeldWindows(Tabs& tabs) : tabs_(tabs) {}

  /// Whether new windows begin held from now on. The page that opens one goes on.
  void hold(bool wanted);
  /// The browser has started anew and holds none.
  void restarted();
  void event(const Connection::Event& event);
  /// The address that a window wants to show, with a moment's patience; empty for one that asks for none.
  std::string address(const std::string& target);
  /// Its page may come. The address of that, if it was held.
  std::string release(const std::string& target);
  void close(const std::string& target);

 private:
  struct Window {
    std::string session;  ///< that holds it
    std::string request, address;
  };

  void begin(const std::string& session, bool isHeld);

  Tabs& tabs_;
  Base::Monitor monitor_;
  bool holds_ GUARDED_BY(monitor_) = false;
  std::map<std::string, Window> windows_ GUARDED_BY(monitor_);  // by the target
  Base::Tasks work_{"plim.windows"};                            // ends first
};

}  // namespace PlimBrowserEngine
