#pragma once

#include <QTimer>

namespace plim_host {

/// Buttons that have just come or moved: they look faint and take no press for a moment, as it was meant for what stood
/// there before. Whoever is pressed looks whether it is over. It belongs to the widget with the buttons.
class Rest : public QObject {
 public:
  explicit Rest(QWidget* buttons);

  void begin();
  bool isOver() const { return !timer_.isActive(); }

 private:
  QTimer timer_;
};

}  // namespace plim_host
