#pragma once

#include <string>
#include <utility>
#include <vector>

#include "PlimBrowserEngine/Tabs/Tabs.h"

namespace PlimBrowserEngine {

/// While it lives, the lists of a tab's fields open inside of its pages. Else the browser draws them beside the page,
/// where no tap on its picture reaches them.
class OpenLists {
 public:
  OpenLists(Tabs& tabs, const std::string& tab);
  ~OpenLists();

 private:
  Tabs& tabs_;
  std::vector<std::pair<std::string, std::string>> scripts_;  ///< by the sessions of the page and its frames
};

}  // namespace PlimBrowserEngine
