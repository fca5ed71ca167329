#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "PlimTrails/TrailNode.h"

namespace PlimTrails {

/// A field as a form has it.
struct TrailField {
  std::string role;
  std::string label;
  std::optional<std::string> chosen;  ///< of a list, a box, a tab, a small number: how it stands; "1" is on
  /// As in: AXComboBox "Shipping".
  std::string said() const { return label.empty() ? role : role + " \"" + label + "\""; }
  bool operator==(const TrailField&) const = default;
};

/// Names of fields, as `TrailField::said` gives them.
using TrailFields = std::set<std::string>;

/// How choices stood that nobody touched, by what `TrailField::said` gives.
using TrailChoices = std::map<std::string, std::string>;

/// A button with which money may go.
struct TrailOffer {
  bool orders = false;  ///< it says so; others do where they send filled fields, as their page tells prices
  TrailFields choices;  ///< all that can be chosen on the screen
  bool operator==(const TrailOffer&) const = default;
};

namespace TrailForm {

inline constexpr std::string_view heading = "AXHeading";
inline constexpr std::string_view window = "AXWindow";
inline constexpr std::string_view folder = "the folder of the dialog";
inline constexpr std::string_view articles = "the number of articles on the page";

/// Whether a window holds nothing but texts and buttons, as questions do.
bool onlyAsks(const TrailNode& window);

/// The folder that a dialog for files shows: what is named there without a path lies in it.
std::optional<std::string> folderIn(const TrailNode& window);

/// A window's title without the marks of a document that is not saved yet.
std::string documentOf(std::string_view title);

/// The fields with a label before an element, in reading order, with the last heading as one that has none. What lies
/// in lists and bars of tools belongs to no form. A text of many lines that is not empty has its window before it, a
/// button that buys the number of `articles`, one of a dialog for files its `folder`.
std::vector<TrailField> before(const TrailNode& screen, int64_t element);
/// A choice that stands otherwise before that element, in words. One that is not there any more does not count, nor do
/// fewer articles.
std::optional<std::string> difference(const TrailNode& screen, int64_t element, const TrailChoices& choices);

/// Whether one of the fields is named there.
bool hasAny(const std::vector<TrailField>& fields, const TrailFields& names);
/// Missing for an element that takes no money along.
std::optional<TrailOffer> offerAt(const TrailNode& screen, int64_t element);
/// What is chosen there and was not there to be chosen when these were `known`, in words. Leaves out what was touched.
std::optional<std::string> added(const TrailNode& screen, const TrailFields& known, const TrailFields& touched);

}  // namespace TrailForm

}  // namespace PlimTrails
