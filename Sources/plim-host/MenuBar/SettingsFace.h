#pragma once

#include "plim-host/Loop/Event.h"
#include "plim-host/OwnWindows/SettingsWindow.h"

namespace plim_host {

class MacOwner;

/// Opens the settings window from the panel, and keeps it up to date while it is open. It outlives the loop's run.
class SettingsFace {
 public:
  /// Before the loop runs; there has to be a `Host.ownScreen`.
  SettingsFace(Host& host, SettingsWindow& window, MacOwner& owner);

 private:
  void show(const Host& host);
  bool take(const Host& host);

  SettingsWindow& window_;
  const SettingsActions actions_;
  std::shared_ptr<const SettingsShown> shown_ =
      std::make_shared<SettingsShown>();  ///< what the window was told last; the loop's alone
};

}  // namespace plim_host
