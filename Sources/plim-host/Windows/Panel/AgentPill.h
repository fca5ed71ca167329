#pragma once

#include <QElapsedTimer>
#include <QPropertyAnimation>
#include <QTimer>
#include <QWidget>

#include "plim-host/OwnWindows/MenuWindows.h"

class QLabel;

namespace plim_host {

class MacActionStyle;

/// Floats at the top of the screen and never takes the keyboard. Agents and devices do not see it.
class AgentPill : public QWidget {
 public:
  /// `stop` is told whether agents are to stop, or may go on.
  explicit AgentPill(std::function<void(bool)> stop);

  void show(const std::optional<PillLook>& look);

 protected:
  bool event(QEvent* event) override;
  void resizeEvent(QResizeEvent*) override;
  void paintEvent(QPaintEvent*) override;

 private:
  class Mark;
  double left() const;
  void tick();
  void fit();
  void place();
  void leave();

  std::optional<PillLook> look_;
  QElapsedTimer since_;
  QTimer ticks_, end_;
  Mark* const mark_;
  QLabel* const title_;
  QLabel* const detail_;
  MacActionStyle* const button_;
  QPropertyAnimation fade_;
};

}  // namespace plim_host
