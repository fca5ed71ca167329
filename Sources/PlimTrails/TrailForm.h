#pragma once

#include <map>
#include <optional>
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

/// How choices stood that nobody touched, by what `TrailField::said` gives.
using TrailChoices = std::map<std::string, std::string>;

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

}  // namespace TrailForm

}  // namespace PlimTrails
