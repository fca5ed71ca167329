#pragma once

#include "PlimBrowserEngine/Looking/PageReader.h"

namespace PlimBrowserEngine {

/// Sees to it that the mouse reaches the element that is meant, or nothing, though its page may change at any moment.
class PressGuard {
 public:
  enum class Way {
    press,
    drag,  ///< only its beginning counts
    hover
  };

  /// From now on the mouse is for that element. Throws ElementGone.
  PressGuard(PageReader& reader, const PageReader::Found& element, Way way);

  enum class End {
    taken,
    missed,  ///< the page got nothing of it
    half,    ///< it changed the element while the button was down, and saw no click
    unseen   ///< another frame got it
  };
  /// What became of it; asked once.
  End end();

 private:
  PageReader& reader_;
  const PageObject element_;
};

}  // namespace PlimBrowserEngine
