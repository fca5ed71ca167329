#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>

#include "PlimBrowserEngine/Tabs/Tabs.h"
#include "PlimCore/Browser/BrowserHands.h"

namespace PlimBrowserEngine {

/// Notices pages that want a person to pass a captcha, and helps the person to pass it. Any thread.
class Captchas {
 public:
  struct Services {
    Tabs& tabs;
    const PlimCore::BrowserPolicy& policy;
    std::function<void(const std::string& tab, const PlimCore::Block&)> found;  ///< one that did not pass by itself
    std::function<void(const std::string&)> log;
  };

  explicit Captchas(Services services) : services_(std::move(services)) {}

  /// Looks at a page when it has loaded, and when frames come into it.
  void event(const Connection::Event& event);
  void end() { work_.end(); }

  /// Whether the page shows one that is not passed; missing when that cannot be told now.
  std::optional<bool> shows(const std::string& tab);
  /// The same for one that is passed with taps.
  std::optional<bool> showsWidget(const std::string& tab);
  /// The frames that it lives in.
  std::set<std::string> frames(const std::string& tab);
  /// The part of the tab's picture that has it, as shares.
  std::optional<PlimCore::BrowserHands::Box> place(const std::string& tab, const PlimCore::BrowserHands::Viewport& in);
  /// Types the letters of its picture; false when its field is gone.
  bool write(const std::string& tab, const std::string& letters);

 private:
  void look(const std::string& tab);
  bool mark(const std::string& session);

  const Services services_;
  Base::Tasks work_{"plim.captcha"};  // ends first
};

}  // namespace PlimBrowserEngine
