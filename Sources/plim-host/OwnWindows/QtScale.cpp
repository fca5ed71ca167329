#include "plim-host/OwnWindows/QtScale.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "Desktop/Windows/Scale.h"

namespace plim_host {
namespace {

constexpr const char* factor = "QT_SCALE_FACTOR";

}  // namespace

QtScale::QtScale() {
  const char* chosen[] = {factor, "QT_SCREEN_SCALE_FACTORS", "QT_FONT_DPI"};
  if (std::ranges::any_of(chosen, [](const char* each) { return std::getenv(each) != nullptr; })) return;
  const double scale = Desktop::scaleBeyondQt();
  isSet_ = scale > 1 && setenv(factor, std::to_string(scale).c_str(), 0) == 0;
}

/// What the host starts finds its own way.
QtScale::~QtScale() {
  if (isSet_) unsetenv(factor);
}

}  // namespace plim_host
