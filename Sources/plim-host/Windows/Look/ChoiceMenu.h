#pragma once

#include <QComboBox>
#include <string>

namespace plim_host {

/// One of many choices. Keys open the list, and nothing is chosen while one looks through it. Turning the wheel over it
/// scrolls the page and picks nothing.
class ChoiceMenu : public QComboBox {
 public:
  /// `name`: what it is for, to those who have the screen read to them. They hear what is chosen behind it.
  explicit ChoiceMenu(const std::string& name);

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
};

}  // namespace plim_host
