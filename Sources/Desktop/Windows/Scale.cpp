#include "Desktop/Windows/Scale.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <string_view>

#include "Desktop/X11/Properties.h"

namespace Desktop {
namespace {

/// Reads the settings that a desktop gives its programs, in the order of bytes that it says.
class Settings {
 public:
  explicit Settings(std::string_view bytes)
      : left_(bytes), isForeign_(!bytes.empty() && (bytes[0] == 1) != (std::endian::native == std::endian::big)) {}

  /// The number of that name; 0 when there is none.
  uint32_t number(std::string_view wanted) {
    skip(8);
    for (uint32_t count = take<uint32_t>(); count && !left_.empty(); count--) {
      const uint8_t kind = take<uint8_t>();
      skip(1);
      const std::string_view name = text(take<uint16_t>());
      skip(4);
      const uint32_t value = take<uint32_t>();  // of a text, its length
      if (kind == 0 && name == wanted) return value;
      if (kind == 1) text(value);
      if (kind == 2) skip(4);
    }
    return 0;
  }

 private:
  void skip(size_t bytes) { left_.remove_prefix(std::min(bytes, left_.size())); }
  std::string_view text(size_t length) {
    const std::string_view found = left_.substr(0, length);
    skip((length + 3) / 4 * 4);
    return found;
  }
  template <class Number>
  Number take() {
    Number value = 0;
    if (left_.size() >= sizeof value) {
      char bytes[sizeof value];
      std::copy_n(left_.begin(), sizeof value, bytes);
      if (isForeign_) std::reverse(bytes, bytes + sizeof value);
      std::memcpy(&value, bytes, sizeof value);
    }
    skip(sizeof value);
    return value;
  }

  std::string_view left_;
  const bool isForeign_;
};

/// The dots per inch that Qt goes by; 0 when they are not told.
double dotsPerInch(X11::Connection& x) {
  constexpr std::string_view name = "Xft.dpi:";
  const std::string all = "\n" + X11::Property(x, x.root(), "RESOURCE_MANAGER").bytes().value_or("");
  const size_t at = all.find("\n" + std::string(name));
  return at == all.npos ? 0 : std::atof(all.c_str() + at + 1 + name.size());
}

}  // namespace

double scaleBeyondQt() {
  constexpr double usual = 96;
  const std::shared_ptr<X11::Connection> x = X11::Connection::open();
  const auto holder = x ? X11_ASK(*x, get_selection_owner, x->atom("_XSETTINGS_S0")) : nullptr;
  if (!holder || !holder->owner || dotsPerInch(*x) > usual) return 1;
  const std::string settings = X11::Property(*x, holder->owner, "_XSETTINGS_SETTINGS").bytes().value_or("");
  return std::clamp<double>(Settings(settings).number("Gdk/WindowScalingFactor"), 1, 4);
}

}  // namespace Desktop
