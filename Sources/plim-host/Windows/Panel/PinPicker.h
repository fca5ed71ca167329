#pragma once

#include <QObject>
#include <QPointer>
#include <memory>
#include <vector>

#include "plim-host/OwnWindows/CommentWindows.h"

class QKeyEvent;

namespace plim_host {

/// Covers every screen until the person clicks, or points with arrows and presses Return; Escape and the right button
/// end it without a point. What lies under the pointer is outlined and read out. It has the keyboard, and after the
/// click keeps what is typed until a window takes it.
class PinPicker : public QObject {
 public:
  explicit PinPicker(CommentWindows::Pick pick);
  ~PinPicker() override;

  void finish(std::optional<Desktop::Point> point);
  /// Once the window is active, the keyboard and what was typed are its field's. The picker ends then.
  void giveKeys(QWidget& window, QWidget& field);

 protected:
  bool eventFilter(QObject* window, QEvent* event) override;

 private:
  class PickWindow;
  class KeyKeeper;
  void giveKeys();
  void pressed(const QKeyEvent& event);
  void moved(Desktop::Point to);
  void show(const CommentWindows::Under& under);

  CommentWindows::Pick pick_;
  std::vector<std::unique_ptr<PickWindow>> windows_;
  std::unique_ptr<KeyKeeper> keys_;
  QPointer<QWidget> next_;  ///< gets them
  bool looking_ = false;
};

}  // namespace plim_host
