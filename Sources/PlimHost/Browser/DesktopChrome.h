#pragma once

#include "PlimBrowserEngine/ChromeHost.h"

namespace PlimCore {
struct Policy;
struct BrowserPolicy;
}  // namespace PlimCore

namespace Desktop {
class Apps;
class TextReader;
class Windows;
}  // namespace Desktop

namespace plim_host {

/// The agent browser's program, windows and screen on this desktop.
class DesktopChrome : public PlimBrowserEngine::ChromeHost {
 public:
  /// `apps` names the browsers that may be used; all live longer.
  DesktopChrome(Desktop::Apps& apps, Desktop::Windows& windows, const PlimCore::Policy& policy)
      : apps_(apps), windows_(windows), policy_(policy) {}

  Program executable(const PlimCore::BrowserPolicy& policy) override;
  std::optional<PlimCore::ScreenShape> screen() override;
  bool isChrome(pid_t pid) override;
  void beforeStart(const Base::Path& profile, const PlimCore::BrowserPolicy& policy) override;
  void bringToFront(pid_t pid) override;
  bool askToQuit(pid_t pid) override;
  std::optional<uint32_t> window(pid_t pid) override;

 private:
  Desktop::Apps& apps_;
  Desktop::Windows& windows_;
  const PlimCore::Policy& policy_;
};

/// Finds secrets by reading the picture, beside those that the browser knows of.
class ReadingPainter : public PlimBrowserEngine::ShotPainter {
 public:
  explicit ReadingPainter(Desktop::TextReader& reader) : reader_(reader) {}

  Covered covered(const std::string& png, const Known& known, const PlimCore::TextPlace& at,
                  const PlimCore::BrowserPolicy& policy, const PlimCore::SecretFilter& filter) override;

 private:
  Desktop::TextReader& reader_;
};

}  // namespace plim_host
