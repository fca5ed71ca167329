#pragma once

#include <QObject>
#include <memory>
#include <vector>

#include "plim-host/OwnWindows/CommentWindows.h"

namespace plim_host {

/// Covers every screen until the person clicks; Escape and the right button end it without a point. What lies under the
/// pointer is outlined.
class PinPicker : public QObject {
 public:
  explicit PinPicker(CommentWindows::Pick pick);
  ~PinPicker() override;

  void finish(std::optional<Desktop::Point> point);

 private:
  class PickWindow;
  void moved(Desktop::Point to);
  void outline(std::optional<Desktop::Rectangle> frame);

  CommentWindows::Pick pick_;
  std::vector<std::unique_ptr<PickWindow>> windows_;
  bool looking_ = false;
};

}  // namespace plim_host
