#pragma once

#include "plim-host/Windows/Settings/OptionRow.h"
#include "plim-host/Windows/Settings/SettingsModel.h"

class QVBoxLayout;

namespace plim_host {

class HistoryPane;
class RestartBar;
class SettingsPage;
class Sidebar;

/// The one settings window.
class SettingsView : public QWidget {
 public:
  SettingsView(const SettingsGround& ground, const SettingsActions& actions, std::function<void()> closed);
  ~SettingsView() override;

  void draw(std::shared_ptr<const SettingsShown> shown);
  /// Gives the keyboard to the page that shows, in the list of pages.
  void focusPage() const;
  /// Of the latest call for the window, in place of the first's.
  void setHistory(std::function<void(const PlimProtocol::HistoryAsk&)> history) { history_ = std::move(history); }

 protected:
  bool event(QEvent* event) override;
  void closeEvent(QCloseEvent* event) override;

 private:
  void draw();
  void drawPage();

  SettingsModel model_;
  std::function<void(const PlimProtocol::HistoryAsk&)> history_;
  const std::function<void()> closed_;
  OptionRows rows_;
  Sidebar* const sidebar_;
  QVBoxLayout* const content_;
  RestartBar* const restart_;
  // One of them at a time.
  SettingsPage* page_ = nullptr;
  HistoryPane* pane_ = nullptr;
};

}  // namespace plim_host
