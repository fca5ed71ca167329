#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Desktop {

/// Starts the application of a desktop file, which may open addresses. Missing when it runs, or did what it had to,
/// else why not. Returns once `shows` is true, or it has run for a moment. `apart` as for `Apps::openAddress`.
std::optional<std::string> start(const std::string& desktopFile, const std::vector<std::string>& addresses,
                                 const std::function<bool()>& shows, bool apart = false);

/// What starting the application of a desktop file runs, for a person to read.
std::string commandLine(const std::string& desktopFile);

/// What the codes in a command line stand for.
struct Opening {
  std::vector<std::string> addresses;
  std::string name = {};         ///< the application's
  std::string desktopFile = {};  ///< its
};
/// The command of a desktop file's line. Addresses for which it keeps no place come at its end.
std::vector<std::string> commandOf(std::string_view line, const Opening& opening);

/// The desktop file of the application that the person chose for such addresses; empty when there is none, `why`
/// telling the reason.
std::string openerOf(const std::string& address, std::string* why = nullptr);

/// The desktop file of the application that the person chose for files of that kind; empty when there is none.
std::string editorOf(const std::string& kind);

}  // namespace Desktop
