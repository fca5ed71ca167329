#pragma once

#include <memory>
#include <unordered_map>

#include "plim-host/Windows/Look/LongList.h"
#include "plim-host/Windows/Settings/OptionRow.h"
#include "plim-host/Windows/Settings/SettingsModel.h"

class QVBoxLayout;

namespace plim_host {

/// A page of options. What the host says of the last change stays above the rows, wherever they are scrolled to.
class SettingsPage : public QWidget {
 public:
  explicit SettingsPage(OptionRows& rows);
  void draw(const SettingsModel& model);

 private:
  using Sections = std::vector<PlimProtocol::OptionSection>;
  struct Drawn {
    const PlimProtocol::HostOption* option;  ///< in `sections_`
    RowPlace place;
  };

  void drawHead(const SettingsModel& model, const std::string& title);
  std::vector<LongList::Item> items(std::shared_ptr<const Sections> sections);

  OptionRows& rows_;
  QWidget* head_ = nullptr;
  QVBoxLayout* const all_;
  LongList* const list_;
  std::optional<std::string> title_;
  std::string headSaid_;
  std::shared_ptr<const Sections> sections_;
  std::unordered_map<std::string_view, Drawn> drawn_;
};

}  // namespace plim_host
