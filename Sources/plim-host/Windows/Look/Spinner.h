#pragma once

#include <QBasicTimer>
#include <QWidget>

namespace plim_host {

/// A small wheel that turns while something is under way.
class Spinner : public QWidget {
 public:
  Spinner();

 protected:
  void paintEvent(QPaintEvent*) override;
  void timerEvent(QTimerEvent*) override;
  void showEvent(QShowEvent*) override;
  void hideEvent(QHideEvent*) override;

 private:
  QBasicTimer turning_;
  int angle_ = 0;
};

}  // namespace plim_host
