#pragma once

#include <functional>
#include <string>

#include "PlimBrowserEngine/Stops/Downloads.h"
#include "PlimBrowserEngine/Stops/HeldWindows.h"
#include "PlimBrowserEngine/Tabs/Tabs.h"

namespace PlimBrowserEngine {

/// Tells pages what was decided about what they asked for: dialogs, downloads, new windows. Any thread.
class PageAnswers {
 public:
  PageAnswers(Tabs& tabs, Downloads& downloads, HeldWindows& windows, std::function<void(const std::string&)> log)
      : tabs_(tabs), downloads_(downloads), windows_(windows), log_(std::move(log)) {}

  /// The tab's agent is told, also of a failure. `by`: who chose it.
  void give(PlimCore::PageAnswer answer, const Stop& stop, const std::string& tab, const std::string& by);
  /// The page does not get it.
  void refuse(const Stop& stop, const std::string& tab);

 private:
  void adopt(const std::string& window, const std::string& opener, const std::string& by);

  Tabs& tabs_;
  Downloads& downloads_;
  HeldWindows& windows_;
  const std::function<void(const std::string&)> log_;
};

}  // namespace PlimBrowserEngine
