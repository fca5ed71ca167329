#pragma once

#include <QLabel>

#include "plim-host/Windows/Look/LongList.h"
#include "plim-host/Windows/Settings/SettingsModel.h"

namespace plim_host {

/// The pages, under a card for this machine.
class Sidebar : public QWidget {
 public:
  Sidebar(const SettingsGround& ground, std::function<void(const std::string& page)> picked);
  void draw(const SettingsModel& model);
  /// Gives the keyboard to the page of that title.
  void focus(const std::string& page) const { pages_->focus(page); }

 private:
  const PlimWords::Lang lang_;
  const std::function<void(const std::string&)> picked_;
  QLabel* const dot_;
  QLabel* const connected_;
  LongList* const pages_;
  std::map<std::string, size_t> counts_;  ///< of what waits on each page
};

}  // namespace plim_host
