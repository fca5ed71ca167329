#pragma once

#include <cstdint>
#include <string_view>

namespace Desktop {

/// The states of an element, one bit each, as the bus numbers them.
class States {
 public:
  States() = default;
  explicit States(uint64_t bits) : bits_(bits) {}
  /// `state` is one of the numbers ATSPI_STATE_…
  bool has(int state) const { return bits_ >> state & 1; }

 private:
  uint64_t bits_ = 0;
};

/// The system's name for a role of the bus, ATSPI_ROLE_…
std::string_view roleName(uint32_t role, States states);

/// The system's name for a part of a page, by the role that the page gives it: "navigation", "banner" …
std::string_view landmarkName(std::string_view webRole);

/// Whether an element in these states can be used. GTK 4 sets but the one state for it, the cells of spreadsheets the
/// other.
bool isEnabled(States states);

/// Whether it is a cell of a spreadsheet, which is named by its place, "B7", and holds a text.
bool isSheetCell(uint32_t role, States states);

/// Whether an element of this role holds a text that a person can write.
bool isField(std::string_view roleName);

}  // namespace Desktop
