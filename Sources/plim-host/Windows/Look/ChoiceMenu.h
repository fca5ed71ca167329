#pragma once

#include <QComboBox>
#include <QLabel>
#include <QPointer>
#include <string>

namespace plim_host {

/// One of many choices. Turning the wheel over it scrolls the page and picks nothing.
class ChoiceMenu : public QComboBox {
 public:
  /// `name`: what it is for, to those who have the screen read to them.
  explicit ChoiceMenu(const std::string& name);

 protected:
  bool event(QEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void paintEvent(QPaintEvent* event) override;

 private:
  QPointer<QLabel> label_;
};

}  // namespace plim_host
