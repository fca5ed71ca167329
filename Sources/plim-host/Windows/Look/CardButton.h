#pragma once

#include <QPushButton>

#include "plim-host/Windows/Look/Shade.h"

namespace plim_host {

/// A filled rectangle with round corners, for what a layout puts on it; `pressWhole` (Picks.h) comes after that.
class CardButton : public QPushButton {
 public:
  /// `name`: what a reader of the screen hears of all that is on it.
  explicit CardButton(const std::string& name, QRgb fill = Shade::surface, int radius = 10);

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

 protected:
  void paintEvent(QPaintEvent*) override;
  void enterEvent(QEnterEvent*) override { update(); }
  void leaveEvent(QEvent*) override { update(); }

 private:
  const QRgb fill_;
  const int radius_;
};

}  // namespace plim_host
