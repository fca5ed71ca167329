#include "PlimCore/Shared/FewLines.h"

namespace PlimCore {

void FewLines::add(const std::string& line) {
  constexpr double minute = 60;
  constexpr int most = 10;
  Base::Monitor::Hold hold(monitor_);
  if (clock_.now() - since_ >= minute) {
    if (left_ > 0) log_(std::to_string(left_) + " " + others_);
    since_ = clock_.now();
    told_ = left_ = 0;
  }
  told_++ < most ? log_(line) : void(left_++);
}

}  // namespace PlimCore
