#include "plim-host/Windows/Look/Rest.h"

#include <QGraphicsOpacityEffect>
#include <QWidget>

namespace plim_host {

Rest::Rest(QWidget* buttons) : QObject(buttons) {
  constexpr int restTime = 1000;  // milliseconds
  constexpr double restingOpacity = 0.5;
  auto* faded = new QGraphicsOpacityEffect(buttons);
  faded->setOpacity(restingOpacity);
  buttons->setGraphicsEffect(faded);
  timer_.setSingleShot(true);
  timer_.setInterval(restTime);
  connect(&timer_, &QTimer::timeout, faded, [faded] { faded->setEnabled(false); });
  begin();
}

void Rest::begin() {
  static_cast<QWidget*>(parent())->graphicsEffect()->setEnabled(true);
  timer_.start();
}

}  // namespace plim_host
