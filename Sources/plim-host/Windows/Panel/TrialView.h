#pragma once

#include <QWidget>

#include "plim-host/OwnWindows/GuideWindows.h"

namespace plim_host {

/// Covers the first screen until its target is pressed or Escape.
class TrialView : public QWidget {
 public:
  TrialView(const TrialPage& page, std::function<void()> pressed);
};

}  // namespace plim_host
