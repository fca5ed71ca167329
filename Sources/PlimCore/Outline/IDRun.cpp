#include "PlimCore/Outline/IDRun.h"

#include <fmt/format.h>

#include <algorithm>
#include <optional>

#include "Base/Text/Text.h"

namespace PlimCore {
namespace {

/// The number of an id such as "s3", "sh12" or "b4.e17".
std::optional<int64_t> numberOf(std::string_view id) {
  constexpr std::string_view digits = "0123456789";
  size_t from = std::min(id.find_first_of(digits), id.size());
  size_t to = std::min(id.find_first_not_of(digits, from), id.size());
  return Base::wholeNumber(id.substr(from, to - from));
}

}  // namespace

IDRun& IDRun::shared() {
  static IDRun run;
  return run;
}

void IDRun::start(int64_t first, int64_t block, Reserve reserve) {
  block = std::max<int64_t>(block, 1);
  {
    Base::Monitor::Hold hold(monitor_);
    first_ = next_ = first;
    block_ = block;
    reservedEnd_ = first + block;
    reserve_ = reserve;
  }
  if (reserve) reserve(first + block);
}

int64_t IDRun::next() {
  Reserve reserve;
  int64_t number = 0;
  int64_t end = 0;
  {
    Base::Monitor::Hold hold(monitor_);
    number = next_++;
    if (next_ < reservedEnd_ || !reserve_) return number;
    end = reservedEnd_ += block_;
    reserve = reserve_;
  }
  reserve(end);
  return number;
}

std::string IDRun::gone(std::string_view id, std::string_view kind, std::string_view retry) const {
  int64_t first = 0;
  {
    Base::Monitor::Hold hold(monitor_);
    first = first_;
  }
  std::optional<int64_t> number = numberOf(id);
  const std::string then = retry.empty() ? "" : ". " + std::string(retry);
  if (!number || *number >= first) return fmt::format("{} {} is unknown or too old{}", kind, id, then);
  return fmt::format(
      "{} {} is from before plim-host restarted; nothing from then is kept (this run's ids start at {}){}", kind, id,
      first, then);
}

}  // namespace PlimCore
