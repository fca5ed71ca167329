#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"

/// What the person wrote about a place on the screen, for agents. Coordinates of comments made on this machine are
/// points of its screen; those made inside an app are the app's own.
namespace PlimCore {

struct PinPoint {
  double x = 0;
  double y = 0;
  bool operator==(const PinPoint&) const = default;
};
BASE_JSON(PinPoint);

struct PinRect {
  double x = 0;
  double y = 0;
  double width = 0;
  double height = 0;
  bool operator==(const PinRect&) const = default;
};
BASE_JSON(PinRect);

enum class PinPlace {
  mac,  ///< on this machine's screen
  app   ///< inside an app on a review device
};
constexpr auto textsOf(PinPlace) { return Base::texts<PinPlace>({{PinPlace::mac, "mac"}, {PinPlace::app, "app"}}); }

struct PinnedElement {
  std::string role;
  std::optional<std::string> label;
  std::optional<std::string> value;
  std::optional<std::string> identifier;
  std::optional<PinRect> frame;
  std::vector<std::string> path;  ///< what it lies in, outermost first
  // Review devices alone tell these.
  std::optional<std::vector<std::string>> traits;
  std::optional<std::vector<std::string>> views;
  std::optional<std::string> file;
  std::optional<int64_t> line;

  bool operator==(const PinnedElement&) const = default;
};
BASE_JSON(PinnedElement);

/// One screen of an app.
struct PinScreen {
  std::string name;
  std::optional<std::vector<std::string>> views;

  std::string said() const;
  bool operator==(const PinScreen&) const = default;
};
BASE_JSON(PinScreen);

struct PinComment {
  enum class State { open, answered };

  std::string id;  ///< "c1", "c2" …
  std::string text;
  double at = 0;  ///< since 1970
  std::optional<std::string> app;
  std::optional<std::string> appName;
  std::optional<std::string> window;
  std::optional<PinPlace> place;
  std::optional<std::string> device;
  std::optional<std::string> screen;
  std::optional<std::vector<PinScreen>> screens;  ///< from the window's root to the one in front
  std::optional<std::map<std::string, std::string>> system;
  std::optional<std::map<std::string, std::string>> appState;
  PinPoint point;
  std::optional<PinnedElement> element;
  std::optional<std::string> picture;  ///< the file of the close-up
  std::optional<std::string> whole;    ///< the file of the whole window
  State state = State::open;
  std::optional<std::string> answer;
  std::optional<double> answeredAt;  ///< since 1970
  std::optional<std::string> drop;   ///< tells the file apart in which an app left it

  bool operator==(const PinComment&) const = default;
};
constexpr auto textsOf(PinComment::State) {
  return Base::texts<PinComment::State>({{PinComment::State::open, "open"}, {PinComment::State::answered, "answered"}});
}
BASE_JSON(PinComment);

/// A comment before the book gives it an id.
struct PinDraft {
  std::string text;
  std::optional<std::string> app;
  std::optional<std::string> appName;
  std::optional<std::string> window;
  PinPlace place = PinPlace::mac;
  std::optional<std::string> device;
  std::optional<std::string> screen;
  std::optional<std::vector<PinScreen>> screens;
  std::optional<std::map<std::string, std::string>> system;
  std::optional<std::map<std::string, std::string>> appState;
  std::optional<std::string> whole;
  PinPoint point;
  std::optional<PinnedElement> element;
  std::optional<std::string> picture;
  std::optional<std::string> drop;

  bool operator==(const PinDraft&) const = default;
};

/// A comment as a review device sends it, with the bytes of its pictures.
struct PinDrop {
  std::string text;
  std::optional<std::string> app;
  std::optional<std::string> appName;
  std::optional<std::string> device;
  std::optional<std::string> screen;
  std::optional<std::vector<PinScreen>> screens;
  std::optional<std::map<std::string, std::string>> system;
  std::optional<std::map<std::string, std::string>> appState;
  std::optional<Base::Data> whole;
  PinPoint point;
  std::optional<PinnedElement> element;
  std::optional<Base::Data> picture;

  /// The draft without pictures; missing when the comment has no words.
  std::optional<PinDraft> draft() const;

  /// The folder into which review devices drop comments.
  static constexpr std::string_view folder = "review-inbox";

  bool operator==(const PinDrop&) const = default;
};
BASE_JSON(PinDrop);

}  // namespace PlimCore
