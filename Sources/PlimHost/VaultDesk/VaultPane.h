#pragma once

#include <functional>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "PlimHost/Person/Outcome.h"

/// What a pane of the vault's window is made of, with its texts in the person's language. What the person does comes
/// back through the functions, which return at once and have their outcome told; the window shows the old state until
/// the host tells the new one.
namespace plim_host {

/// A button, or an entry of a menu.
struct VaultCommand {
  struct Question {
    std::string text;
    std::string yes;
  };
  std::string title;  ///< empty for a line between two entries
  std::function<void(const Reply&)> run = {};
  std::optional<Question> question = {};  ///< to be agreed to first; what it does cannot be taken back
  /// In place of `run`: gets the name that the person types.
  std::function<void(const std::string&, const Reply&)> named = {};
  std::vector<VaultCommand> entries = {};  ///< in place of `run`: a menu of its own
};
using VaultMenu = std::vector<VaultCommand>;

struct VaultPane {
  struct Fact {
    std::string label;
    std::string value = {};
    std::optional<VaultCommand> button = {};
  };
  /// Stands where there is nothing to list.
  struct Remark {
    std::string text;
  };
  /// Something that can be taken off a list.
  struct Entry {
    std::string name;
    VaultCommand remove;
  };
  struct Switch {
    std::string label;
    std::string details;
    bool on;
    std::function<void(bool, const Reply&)> flip;
    std::optional<VaultCommand::Question> question = {};  ///< to be agreed to before it is on
  };
  struct Picker {
    std::string label;
    std::vector<std::string> choices;
    size_t chosen;
    std::function<void(size_t, const Reply&)> pick;
    bool isMenu = false;  ///< there may be any number of choices, of any length
  };
  struct Menu {
    std::string title;
    VaultMenu entries;  ///< without any it cannot be opened
  };
  using Row = std::variant<Fact, Remark, Entry, Switch, Picker, Menu, VaultCommand>;

  struct Section {
    std::string title = {};
    std::vector<Row> rows = {};
    std::string foot = {};
  };

  std::string title;
  std::vector<Section> sections = {};
};

}  // namespace plim_host
