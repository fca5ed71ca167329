#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "PlimBrowserEngine/Tabs/Tabs.h"

namespace PlimBrowserEngine {

/// Hides advertising and the like in each page as it begins. Any thread.
class QuietPages {
 public:
  /// The style sheet for a page of that host; empty when nothing is to be hidden.
  using Styles = std::function<std::string(std::string_view host)>;

  QuietPages(Tabs& tabs, Styles styles) : tabs_(tabs), styles_(std::move(styles)) {}

  void event(const Connection::Event& event);

 private:
  void hide(const std::string& session, const std::string& frame, const std::string& host);

  Tabs& tabs_;
  const Styles styles_;
  Base::Tasks work_{"plim.quiet"};  // ends first
};

}  // namespace PlimBrowserEngine
