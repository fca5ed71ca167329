#pragma once

#include <QBasicTimer>

#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Settings/HostAnswers.h"

namespace plim_host {

/// A small button that turns a wheel, and cannot be pressed, while the host deals with what it sent. One that is drawn
/// anew under the same key goes on waiting.
class SettingsButton : public MacActionStyle {
 public:
  /// `run` tells `answers` when it sent something that the host will answer. `working`: what a reader of the screen
  /// hears meanwhile.
  SettingsButton(HostAnswers& answers, std::string key, const std::string& title, bool filled, std::string working,
                 std::function<void()> run);
  ~SettingsButton() override;

  void refresh();

 protected:
  void paintEvent(QPaintEvent*) override;
  void timerEvent(QTimerEvent*) override;

 private:
  HostAnswers& answers_;
  const std::string key_, working_;
  QString explained_;  ///< what is read while it does not wait
  QBasicTimer turning_;
  int angle_ = 0;
};

}  // namespace plim_host
