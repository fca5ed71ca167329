#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Desktop/Accessibility/Element.h"
#include "Desktop/Accessibility/Roles.h"
#include "Desktop/Geometry.h"

using GVariant = struct _GVariant;

/// What programs answer, read out of the bus's values. An answer of another form than expected reads as nothing.
namespace Desktop::Values {

/// The first value of an answer, or a property's value itself.
std::string text(GVariant* values);
std::optional<int64_t> number(GVariant* values);
std::optional<double> real(GVariant* values);
/// Whether an act answers that it did not happen. Some answer nothing, which is as good as true.
bool refused(GVariant* values);

/// Whether an event tells of a state that came, not of one that went.
bool switchedOn(GVariant* event);
/// The element that an event names beside the one that it comes from.
std::optional<Element> named(GVariant* event);

States states(GVariant* values);
std::optional<Element> element(GVariant* values);
std::vector<Element> elements(GVariant* values);
/// Missing for a place that is none: programs give odd ones to what is not on the screen.
std::optional<Rectangle> frame(GVariant* values);
/// How much room it takes, as its program counts, also where it has no place now; 0 without a size.
double area(GVariant* values);
std::vector<std::string> texts(GVariant* values);
/// The first text of each row of a table.
std::vector<std::string> firstTexts(GVariant* values);
std::map<std::string, std::string> attributes(GVariant* values);
/// The elements that stand in a relation, ATSPI_RELATION_…, to the one that was asked.
std::vector<Element> related(GVariant* values, uint32_t relation);

}  // namespace Desktop::Values
