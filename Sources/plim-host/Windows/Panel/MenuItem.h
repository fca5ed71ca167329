#pragma once

#include <QSystemTrayIcon>

#include "plim-host/OwnWindows/MenuWindows.h"
#include "plim-host/Windows/Panel/AgentPill.h"
#include "plim-host/Windows/Panel/MenuPanel.h"

namespace plim_host {

/// The item in the tray, with what belongs to it.
class MenuItem : public QObject, public MenuWindows {
 public:
  void begin(Picks picks, double patience) override;
  void show(const MenuPage& page) override;
  void open() override;
  void ask() override;
  void showPill(const std::optional<PillLook>& look) override;

 private:
  void start(double patience);
  void toggle();
  void openPanel();
  void showState(int devices, bool waits);

  Picks picks_;
  std::unique_ptr<QSystemTrayIcon> item_;
  std::unique_ptr<MenuPanel> panel_;
  std::unique_ptr<AgentPill> pill_;
  std::pair<int, bool> state_{-1, false};  ///< devices, and whether something waits
  bool asks_ = false;                      ///< the panel is open for its questions alone
  bool isAnswered_ = false;                ///< the person answered there since
};

}  // namespace plim_host
