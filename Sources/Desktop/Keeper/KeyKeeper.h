#pragma once

#include <cstdint>

namespace Desktop {

/// What the host tells the program plim-keys. It answers each with a byte, once that is so.
struct KeyOrder {
  enum class What : uint32_t {
    keep,    ///< the person's own keys out of `window`: the first brings `home` to the front. Without `home` nobody
             ///< knows yet whose it is: the first key waits for the next order, for a moment. Without `window` they may
             ///< go into `home`, and without both anywhere
    letIn,   ///< what the host types there now
    keepOn,  ///< after that
    answer,  ///< nothing but that
  };
  What what = What::keep;
  uint32_t window = 0, home = 0;
};

/// Carries out the orders from that socket until its other end or the display is gone. A key that a person presses is
/// held up until their window has the keyboard, with all that follow it, so none is lost. That is why this runs in a
/// small program of its own: whatever becomes of the host, nobody is left without a keyboard.
void keepKeys(int orders);

}  // namespace Desktop
