#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"

/// The agents' browser on a device: pictures of its tab, the agent's pointer, and a tab that is handed to the person.
/// Places and distances are shares of the picture.
namespace PlimProtocol {

struct BrowserWatch {
  std::optional<bool> on;  ///< missing: off
  bool operator==(const BrowserWatch&) const = default;
};
BASE_JSON(BrowserWatch);

/// A picture of the tab. Its bytes are told in docs/devices.md.
struct BrowserView {
  std::string tab;
  std::string url;
  std::string jpeg;

  std::string encoded() const;
  static std::optional<BrowserView> decode(std::string_view bytes);
  bool operator==(const BrowserView&) const = default;
};

/// The tab that is the person's turn; without one the turn is over.
struct TabTurn {
  std::optional<std::string> tab;
  std::optional<std::string> site;
  std::optional<std::string> kind;           ///< what is asked of the person, such as "captcha" or "sign_in"
  std::optional<std::vector<double>> focus;  ///< to be shown larger: x, y, width, height
  bool operator==(const TabTurn&) const = default;
};
BASE_JSON(TabTurn);

/// What the person does in that tab.
struct BrowserHand {
  enum class Kind { tap, scroll, text, key, done, decline };

  std::string tab;
  Kind kind = Kind::tap;
  std::optional<double> x, y;
  std::optional<double> dx, dy;
  std::optional<std::string> text;  ///< what was typed, often a secret, or the name of a key
  std::optional<double> held;       ///< seconds of a tap
  bool operator==(const BrowserHand&) const = default;
};
constexpr auto textsOf(BrowserHand::Kind) {
  using enum BrowserHand::Kind;
  return Base::texts<BrowserHand::Kind>(
      {{tap, "tap"}, {scroll, "scroll"}, {text, "text"}, {key, "key"}, {done, "done"}, {decline, "decline"}});
}
BASE_JSON(BrowserHand);

/// What the agent's pointer did.
struct BrowserPointer {
  enum class Kind { hover, click, doubleClick, rightClick, scroll, drag, type, key };

  std::string tab;
  Kind kind = Kind::hover;
  std::optional<double> x, y;      ///< of a drag: where it began
  std::optional<double> toX, toY;  ///< of a drag
  std::optional<double> dx, dy;    ///< of the wheel
  std::optional<int64_t> count;    ///< keys
  std::optional<double> after;     ///< seconds since the step before, in a list
  bool operator==(const BrowserPointer&) const = default;
};
constexpr auto textsOf(BrowserPointer::Kind) {
  using enum BrowserPointer::Kind;
  return Base::texts<BrowserPointer::Kind>({{hover, "hover"},
                                            {click, "click"},
                                            {doubleClick, "doubleClick"},
                                            {rightClick, "rightClick"},
                                            {scroll, "scroll"},
                                            {drag, "drag"},
                                            {type, "type"},
                                            {key, "key"}});
}
BASE_JSON(BrowserPointer);

}  // namespace PlimProtocol
