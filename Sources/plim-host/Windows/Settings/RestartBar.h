#pragma once

#include "plim-host/Windows/Settings/OptionRow.h"
#include "plim-host/Windows/Settings/SettingsModel.h"

class QVBoxLayout;

namespace plim_host {

/// Tells of changes that wait for the host's next start, until the person puts them off.
class RestartBar : public QWidget {
 public:
  /// `later`: the person puts them off.
  RestartBar(OptionRows& rows, std::function<void()> later);
  void draw(const SettingsModel& model);

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  QWidget* content(const PlimProtocol::HostOptions& options) const;

  OptionRows& rows_;
  const std::function<void()> later_;
  QVBoxLayout* const all_;
  QWidget* content_ = nullptr;
  std::vector<PlimProtocol::HostOption> pending_;
  std::optional<PlimProtocol::HostOption> restart_;
};

}  // namespace plim_host
