#pragma once

#include <QObject>
#include <atomic>
#include <memory>

#include "plim-host/OwnWindows/SettingsWindow.h"

namespace plim_host {

class SettingsView;

class SettingsWindows : public QObject, public SettingsWindow {
 public:
  SettingsWindows();
  ~SettingsWindows() override;

  void show(std::shared_ptr<const SettingsShown> shown, const SettingsActions& actions,
            const SettingsGround& ground) override;
  void update(std::shared_ptr<const SettingsShown> shown) override;
  bool isOpen() const override { return open_; }

 private:
  std::unique_ptr<SettingsView> view_;  // made once; closed, it hides
  std::atomic<bool> open_ = false;
};

}  // namespace plim_host
