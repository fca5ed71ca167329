#include <QApplication>

#include "plim-host/OwnWindows/HostWindows.h"
#include "plim-host/Windows/FocusTrace.h"
#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/OwnerPrompt.h"
#include "plim-host/Windows/Panel/CommentWindow.h"
#include "plim-host/Windows/Panel/GuideWindow.h"
#include "plim-host/Windows/Panel/MenuItem.h"
#include "plim-host/Windows/ReviewWindows.h"
#include "plim-host/Windows/Settings/SettingsWindows.h"
#include "plim-host/Windows/Tabs/TabWindows.h"
#include "plim-host/Windows/Vault/VaultScreens.h"

namespace plim_host {
namespace {

class QtWindows : public HostWindows {
 public:
  QtWindows() {
    app_.setQuitOnLastWindowClosed(false);
    dress(app_);
  }

  void run() override { QApplication::exec(); }
  /// Not by `quit`, which a window can refuse.
  void end() override {
    later(&app_, [] { QCoreApplication::exit(); });
  }
  MenuWindows& menuWindows() override { return menu_; }
  CommentWindows& commentWindows() override { return comments_; }
  GuideWindows& guideWindows() override { return guide_; }
  ReviewAlerts& reviewAlerts() override { return review_; }
  OwnerWindows& ownerWindows() override { return owner_; }
  VaultWindows& vaultWindows() override { return vault_; }
  SettingsWindow& settingsWindow() override { return settings_; }
  BrowserWindows& browserWindows(PlimWords::Lang lang) override {
    tabs_.speak(lang);
    return tabs_;
  }
  void traceFocus(const FocusServices& services) override {
    if (!trace_) trace_ = std::make_unique<FocusTrace>(services);
  }

 private:
  char name_[5] = "plim";
  char* arguments_[2] = {name_, nullptr};
  int count_ = 1;
  QApplication app_{count_, arguments_};
  MenuItem menu_;
  CommentWindow comments_;
  GuideWindow guide_;
  ReviewWindows review_;
  OwnerPrompt owner_;
  SettingsWindows settings_;
  TabWindows tabs_;
  VaultScreens vault_;
  std::unique_ptr<FocusTrace> trace_;
};

}  // namespace

extern "C" HostWindows* openHostWindows() {
  // Pictures are drawn on other threads meanwhile. Each painter asks for the font, which an application that is half
  // made cannot tell.
  QGuiApplication::setFont(QFont());
  // It would wait for the host to end, some seconds at each logout. The host ends with the display.
  QCoreApplication::setAttribute(Qt::AA_DisableSessionManager);
  return new QtWindows;
}

}  // namespace plim_host
