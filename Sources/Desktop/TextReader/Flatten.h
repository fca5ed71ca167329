#pragma once

#include <vector>

#include "Desktop/Picture.h"

namespace Desktop {

/// Text as a recogniser reads it best: black on white, whatever the colours and the contrast were, without the lines
/// and areas around it.
class FlatPicture {
 public:
  explicit FlatPicture(const Picture& picture);

  int width() const { return width_; }
  int height() const { return int(ink_.size()); }
  /// How many dark pixels each row holds.
  const std::vector<int>& ink() const { return ink_; }
  /// The rows from `top` to before `bottom`.
  Picture rows(int top, int bottom) const;

 private:
  void eraseLines();

  int width_;
  std::vector<uint8_t> grey_;
  std::vector<int> ink_;
};

}  // namespace Desktop
