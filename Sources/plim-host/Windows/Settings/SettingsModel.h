#pragma once

#include "plim-host/OwnWindows/SettingsWindow.h"

namespace plim_host {

/// What the settings window knows. Pages go by their titles.
struct SettingsModel {
  const std::string first;  ///< the page of what waits for the person, which is in no book
  std::shared_ptr<const SettingsShown> state = {};
  std::optional<std::string> page = {};              ///< that the person picked last
  std::vector<PlimProtocol::HostOption> later = {};  ///< changes that they put off, until the next start
  std::optional<PlimProtocol::HistoryAsk> historyAsk = {};

  /// The page on the screen: the picked one as long as it exists, else what waits, else the first of the book. Missing
  /// while there is none.
  std::optional<std::string> shown() const;
  std::vector<PlimProtocol::OptionSection> sections(const std::string& page) const;
  /// What the page is about; empty where nothing is known of it.
  std::string about(const std::string& page, PlimWords::Lang lang) const;
  bool onHistory() const;
};

}  // namespace plim_host
