#pragma once

#include <optional>
#include <string>

#include "Base/Files/Files.h"
#include "Base/JSON/Record.h"

namespace plim_host {

/// The application as people install it: the folder plim.app. What a release is lies in its Contents/Info.json.
struct AppBundle {
  struct Info {
    std::optional<std::string> PlimBuild;   ///< its number
    std::optional<std::string> PlimCommit;  ///< what it was built from
  };

  Base::Path path;

  /// The one that this program lies in; missing when it runs from elsewhere, such as the folder it was built in.
  static const std::optional<AppBundle>& own();

  /// Empty when the file is missing or cannot be read.
  Info info() const;
  /// Missing for an application that was built on this machine.
  std::optional<int64_t> build() const;
};
BASE_JSON(AppBundle::Info);

}  // namespace plim_host
