#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"
#include "Base/Time/Date.h"
#include "PlimCore/Actions/KeyMeaning.h"
#include "PlimCore/SignIn/FocusedInput.h"
#include "PlimTrails/TrailForm.h"
#include "PlimTrails/TrailLocator.h"
#include "PlimTrails/TrailValue.h"

/// A trail is a piece of work that an agent did once, kept so that it can be played again. docs/trails.md shows the
/// file.
namespace PlimTrails {

/// Where a trail starts.
struct TrailStart {
  std::string app;
  std::optional<std::string> route;  ///< the key of the page's address
  bool operator==(const TrailStart&) const = default;
};
BASE_JSON(TrailStart);

/// The element that a call acts on.
struct TrailTarget {
  std::string argument;  ///< the argument that names it
  TrailLocator locator;
  std::optional<bool> turnsOn = {};  ///< of a switch that the press turned on or off; one that is so is left alone
  std::optional<TrailChoices> choices = {};  ///< that went along as they stood, so that no other ones may
  std::optional<TrailFields> offered = {};   ///< choices that were there, of a button that took money along
  bool operator==(const TrailTarget&) const = default;
};
BASE_JSON(TrailTarget);

/// What the screen showed after a call.
struct TrailAfter {
  std::optional<std::string> app;
  std::optional<int64_t> windows;
  std::optional<std::string> focusedRole;
  std::optional<std::string> focused = {};  ///< the name of what has the keyboard, once keys had handed that on
  std::optional<std::string> chosen =
      {};                     ///< the entry that keys chose from a list, or what the field above it shows then
  bool isWithPerson = false;  ///< they write in another application just now; no trail keeps that

  /// Whether the keyboard is in a field of one line.
  bool isInLine() const;
  /// Names what this one tells and the other does not: "app", "windows", "focused", "chosen".
  std::vector<std::string> differences(const TrailAfter& observed) const;
  bool operator==(const TrailAfter&) const = default;
};
BASE_JSON(TrailAfter);

/// What a text went into.
struct TrailInto {
  std::optional<PlimCore::FieldFocus> field;  ///< missing when nobody could tell
  std::optional<bool> empty;                  ///< it held nothing but what was selected, a document as a whole
  std::optional<int64_t> held = {};           ///< characters that stood in a field of one line, where it was not empty
  /// What had the keyboard, but for cells, and the fields that the tabs of the text lead to. Of a text of many lines it
  /// is the place of the cursor, and the document where the trail has not written into it before.
  std::optional<std::vector<std::string>> keys = {};

  /// What stood in a field of one line where that was a parameter or an element chosen before, as a file's name with or
  /// without its ending.
  std::optional<std::string> text = {};

  /// What `TrailForm::folderIn` gave where a Return took the name of a file.
  std::optional<std::string> folder = {};

  /// Whether a field with that in it holds the text so.
  static bool holds(std::string_view field, std::string_view text);
  /// How `keys` name the document of a window with that title.
  static std::string documentIn(std::string_view title);
  static bool isDocument(std::string_view key);
  /// Where one of `keys` begins to say what the screen says. Before that it is in our words, as "on a new line".
  static size_t namesFrom(std::string_view key);
  bool operator==(const TrailInto&) const = default;
};
BASE_JSON(TrailInto);

/// One kept tool call.
struct TrailStep {
  std::string tool;
  std::map<std::string, TrailValue> arguments;
  std::optional<TrailTarget> target;
  std::optional<std::string> app;
  std::optional<TrailAfter> after;
  std::optional<TrailInto> into = {};  ///< of a text
  std::optional<bool> turnsOn = {};    ///< of a menu's item that is ticked or not, as `TrailTarget::turnsOn`

  /// Its text may hold a password: it was kept before anybody looked where texts go. Agents do not read it.
  bool isUntold() const;
  /// Null where it has none of that name, or one that is no text.
  const std::string* text(const std::string& argument) const;
  /// Whether it acts on an element of that role.
  bool isOn(std::string_view role) const { return target && target->locator.role == role; }
  /// What the key does that it presses, whatever else is held down.
  PlimCore::KeyMeaning key() const;
  /// The step in a line: click AXButton "Save" in AXSheet "Export".
  std::string said() const;
  bool operator==(const TrailStep&) const = default;
};
BASE_JSON(TrailStep);

/// The fields that steps acted on, also by keys.
class TrailTouched {
 public:
  void add(const TrailStep& step);
  const TrailFields& fields() const { return fields_; }

 private:
  TrailFields fields_;
  std::string focused_;
};

/// What shows when the work is done.
struct TrailCheck {
  std::string app;
  std::optional<std::string> text;
  std::optional<std::string> role;
  bool exact = false;  ///< the text is the whole label, value or identifier
  bool whole =
      false;  ///< the same in any case, as it was when the trail was kept: "Saved" does not show in "Not saved"
  bool noDialog = false;  ///< it showed in no mere question, where "Replace a.txt?" would hold the text too

  /// Whether it asks for anything.
  bool usable() const;
  bool passes(const TrailNode& root) const;
  /// The check with the given texts in place of their marks, and the other way round.
  TrailCheck filled(const TrailParameters& params) const;
  TrailCheck marked(const TrailParameters& params) const;
  bool operator==(const TrailCheck&) const = default;
};
BASE_JSON(TrailCheck);

struct TrailRuns {
  static constexpr std::string_view done = "done";

  std::optional<Base::Date> last;
  std::optional<std::string> lastOutcome;  ///< `done`, or why the last run stopped
  int64_t stopsInARow = 0;                 ///< for what the screen did differently

  TrailRuns after(std::string_view outcome, Base::Date at) const;
  bool operator==(const TrailRuns&) const = default;
};
BASE_JSON(TrailRuns);

struct Trail {
  static constexpr int64_t currentFormat = 1;

  int64_t format = currentFormat;
  int64_t rules = TrailLocator::rules;
  std::string name;
  std::string about;
  std::vector<std::string> params;
  TrailStart start;
  std::vector<TrailStep> steps;
  TrailCheck check;
  Base::Date kept;
  TrailRuns runs;

  /// Lower-case letters, digits, "-", "_" and "."; at most 64, and no "." in front.
  static bool validName(std::string_view name);
  /// Every free text that the trail carries.
  std::vector<std::string> texts() const;
  /// Whether it is better kept anew than played.
  bool stale(const TrailPolicy& policy) const;
  bool operator==(const Trail&) const = default;
};
/// Reading throws JSONError for a trail of a newer format.
BASE_JSON(Trail);

namespace TrailRoute {
/// The address without query, with "*" for each part of the path that holds a number. Missing without scheme or host.
std::optional<std::string> key(std::string_view address);
}  // namespace TrailRoute

}  // namespace PlimTrails
