#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>

#include "Base/Threads/Mailbox.h"
#include "Fakes/PlainFilter.h"
#include "Fakes/WebServer.h"
#include "PlimBrowserEngine/Whole/PrivateBrowser.h"
#include "PlimCore/Settings/Policy.h"

/// The agents' browser with pages of a test.
namespace BrowserBench {

using namespace PlimBrowserEngine;

struct TestHost : ChromeHost {
  std::string program = "/usr/bin/chromium";
  Program executable(const PlimCore::BrowserPolicy&) override { return {program, {}}; }
  std::optional<PlimCore::ScreenShape> screen() override { return {}; }
  bool isChrome(pid_t) override { return true; }
  void beforeStart(const Base::Path&, const PlimCore::BrowserPolicy&) override {}
  void bringToFront(pid_t) override {}
  bool askToQuit(pid_t) override { return false; }
  std::optional<uint32_t> window(pid_t) override { return {}; }
};

struct TestPainter : ShotPainter {
  Covered covered(const std::string& png, const Known& known, const PlimCore::TextPlace&,
                  const PlimCore::BrowserPolicy& policy, const PlimCore::SecretFilter&) override;
};

/// A browser with pages by their paths, and a person who answers at once.
class PrivateBrowserTest : public testing::Test {
 protected:
  std::map<std::string, std::string> pages;
  std::optional<PlimCore::AskChoice> says;
  std::atomic<bool> ponders = false;  ///< they answer no card while it holds
  std::atomic<int> asked = 0;         ///< so many cards
  std::string question;               ///< the last one that they were asked
  std::string letters;                ///< that they type on a card
  Base::Mailbox<PlimProtocol::TabTurn> turns;
  std::vector<std::string> passwords;  ///< that they typed in their turn
  PlimCore::BrowserSettings rules;
  PlimCore::Policy policy;
  TestHost host;
  TestPainter painter;
  PlainFilter filter;
  std::string styles;
  std::vector<std::string> log;
  std::vector<std::string> ends;  ///< of turns that no card ended
  std::vector<std::pair<PlimCore::Passkey, std::string>> made;
  std::vector<PlimProtocol::BrowserPointer> steps;
  std::mutex lock;
  const Base::Path folder = Base::homeFolder() / testing::UnitTest::GetInstance()->current_test_info()->name();
  WebServer server{[this](const WebServer::Request& request) -> WebServer::Answer {
    std::lock_guard hold(lock);
    auto page = pages.find(request.path);
    if (page == pages.end()) return {.status = 404};
    const char* type = "text/html; charset=utf-8";
    for (const auto& [end, its] : {std::pair(".bin", "application/octet-stream"),
                                   {".pdf", "application/pdf"},
                                   {".xhtml", "application/xhtml+xml"}}) {
      if (request.path.ends_with(end)) type = its;
    }
    return {.body = page->second, .headers = {{"Content-Type", type}}};
  }};
  std::unique_ptr<PrivateBrowser> browser = start();

  std::unique_ptr<PrivateBrowser> start();

  void serve(const std::string& path, std::string_view page);
  void show(const std::string& html, const std::string& tab = "m1");
  std::string outline(const AgentBrowser::Place& tab = "m1");
  std::string find(const std::string& text, const std::string& tab = "m1");
  void click(const std::string& text, const std::string& tab = "m1");
  pid_t process();
};

}  // namespace BrowserBench
