#pragma once

#include <QPointer>
#include <QWidget>
#include <map>
#include <set>

#include "plim-host/OwnWindows/SettingsWindow.h"
#include "plim-host/Windows/Settings/HostAnswers.h"

namespace plim_host {

/// What the rows of the settings window share.
struct OptionRows {
  QWidget* window;
  PlimWords::Lang lang;
  SettingsActions actions;
  HostAnswers answers;
  /// The titles of the other rows of a row's page.
  std::function<std::set<std::string>(const PlimProtocol::HostOption&)> kept;
  /// What is being typed into a row.
  struct Draft {
    std::string from;  ///< the value that it began from
    std::string typed;
    std::string problem = {};  ///< why the host did not take it
    bool isSent = false;       ///< the host has not answered yet
  };
  /// By row. None outlives what it was typed for, or the window.
  std::map<std::string, Draft> drafts = {};
  std::map<std::string, QPointer<QWidget>> fields = {};  ///< that show them

  void change(const PlimProtocol::HostOption& row, const std::string& value) const {
    actions.change({row.id, value}, {});
  }
};

/// Where a row stands in its card.
struct RowPlace {
  bool first = true, last = true;
  std::string section = {};  ///< its title
  bool operator==(const RowPlace&) const = default;
};

/// One option: what it is, how it stands, and the one control that its fields ask for.
QWidget* optionRow(const PlimProtocol::HostOption& option, const RowPlace& place, OptionRows& rows);

}  // namespace plim_host
