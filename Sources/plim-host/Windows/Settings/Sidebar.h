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

 private:
  const PlimWords::Lang lang_;
  const std::function<void(const std::string&)> picked_;
  QLabel* const dot_;
  QLabel* const connected_;
  LongList* const pages_;
};

}  // namespace plim_host
