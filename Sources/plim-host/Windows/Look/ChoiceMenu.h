#pragma once

#include <QComboBox>

namespace plim_host {

/// One of many choices. Turning the wheel over it scrolls the page and picks nothing.
class ChoiceMenu : public QComboBox {
 protected:
  void wheelEvent(QWheelEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
};

}  // namespace plim_host
