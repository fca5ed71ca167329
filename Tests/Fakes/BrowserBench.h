#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Threads/Mailbox.h"
#include "Fakes/PlainFilter.h"
#include "Fakes/WebServer.h"
#include "PlimBrowserEngine/Whole/PrivateBrowser.h"
#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Outline/AXOutline.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Settings/Policy.h"

/// The agents' browser with pages of a test.
namespace BrowserBench {

using namespace PlimBrowserEngine;

struct TestHost : ChromeHost {
  Program executable(const PlimCore::BrowserPolicy&) override { return {"/usr/bin/chromium", {}}; }
  std::optional<PlimCore::ScreenShape> screen() override { return {}; }
  bool isChrome(pid_t) override { return true; }
  void beforeStart(const Base::Path&, const PlimCore::BrowserPolicy&) override {}
  void bringToFront(pid_t) override {}
  bool askToQuit(pid_t) override { return false; }
  std::optional<uint32_t> window(pid_t) override { return {}; }
};

struct TestPainter : ShotPainter {
  Covered covered(const std::string& png, const Known& known, const PlimCore::TextPlace&,
                  const PlimCore::BrowserPolicy& policy, const PlimCore::SecretFilter&) override {
    const auto boxes = known(static_cast<int>(policy.browserViewportWidth), 0);
    return {png, 0, 0, static_cast<int64_t>(boxes.size())};
  }
};

/// A browser with pages by their paths, and a person who answers at once.
class PrivateBrowserTest : public testing::Test {
 protected:
  std::map<std::string, std::string> pages;
  std::optional<PlimCore::AskChoice> says;
  std::string letters;  ///< of a captcha, as the person reads them
  Base::Mailbox<PlimProtocol::TabTurn> turns;
  PlimCore::BrowserSettings rules;
  PlimCore::Policy policy;
  TestHost host;
  TestPainter painter;
  PlainFilter filter;
  std::string styles;
  std::vector<std::string> log;
  std::vector<std::pair<PlimCore::Passkey, std::string>> made;
  std::vector<PlimProtocol::BrowserPointer> steps;
  std::mutex lock;
  const Base::Path folder = Base::homeFolder() / testing::UnitTest::GetInstance()->current_test_info()->name();
  WebServer server{[this](const WebServer::Request& request) -> WebServer::Answer {
    std::lock_guard hold(lock);
    auto page = pages.find(request.path);
    if (page == pages.end()) return {.status = 404};
    if (request.path.ends_with(".bin")) {
      return {.body = page->second, .headers = {{"Content-Type", "application/octet-stream"}}};
    }
    const char* type = request.path.ends_with(".pdf") ? "application/pdf" : "text/html; charset=utf-8";
    return {.body = page->second, .headers = {{"Content-Type", type}}};
  }};
  std::unique_ptr<PrivateBrowser> browser = start();

  std::unique_ptr<PrivateBrowser> start() {
    return std::make_unique<PrivateBrowser>(PrivateBrowser::Services{
        .host = host,
        .painter = painter,
        .policy = policy,
        .folder = folder,
        .person = {.way = [this](const auto& block) { return PlimCore::BlockRule::way(block, rules, false); },
                   .getsCards = [] { return true; },
                   .ask = [this](const auto&, const auto& choices, const auto&,
                                 double) -> std::optional<PlimCore::AskChoice> {
                     return says && std::ranges::count(choices, *says) ? says : std::nullopt;
                   },
                   .askTyped = [this](const auto&, const auto& choices, const auto&, double) -> BrowserPerson::Typed {
                     return {choices.front(), letters};
                   },
                   .turn = [this](const auto& turn, const auto&) { turns.put(turn); },
                   .holdKey = [](const std::string& text) -> std::optional<std::string> {
                     return text.starts_with("KEY") ? std::optional("{{secret:1}}") : std::nullopt;
                   }},
        .log =
            [this](const std::string& line) {
              std::lock_guard hold(lock);
              log.push_back(line);
            },
        .readFile = [](const std::string& path) { return Base::readFile(path).value(); },
        .quiet = [this](std::string_view) { return styles; },
        .keepPasskey =
            [this](const PlimCore::Passkey& passkey, const std::string& key) {
              std::lock_guard hold(lock);
              made.emplace_back(passkey, key);
              return true;
            },
        .pointed =
            [this](const PlimProtocol::BrowserPointer& step) {
              std::lock_guard hold(lock);
              steps.push_back(step);
            },
        .opened = [](const auto&, const auto&) {}});
  }

  void serve(const std::string& path, std::string_view page) {
    std::lock_guard hold(lock);
    pages[path] = page;
  }
  void show(const std::string& html, const std::string& tab = "m1") {
    serve("/" + tab, html);
    browser->open(server.address() + "/" + tab, tab);
  }
  std::string outline(const AgentBrowser::Place& tab = "m1") {
    const PlimCore::AXSnapshot page = browser->read(tab);
    return PlimCore::AXOutline::text(
        PlimCore::AXOutline::rows(page.root, {.policy = policy, .filter = filter, .at = page.place(), .fold = false}),
        PlimCore::OutlineView::all);
  }
  std::string find(const std::string& text, const std::string& tab = "m1") {
    const PlimCore::AXSnapshot page = browser->read(tab);
    const auto found = PlimCore::AXOutline::find(page.root, {.text = text}, 1, page.place(), filter);
    if (found.empty()) throw std::runtime_error("the page does not show " + text);
    return PlimCore::ElementID{page.id, found.front()->handle}.text();
  }
  void click(const std::string& text, const std::string& tab = "m1") {
    browser->click(find(text, tab), PlimCore::MouseButton::left, 1);
  }
  pid_t process() {
    std::lock_guard hold(lock);
    for (auto line = log.rbegin(); line != log.rend(); ++line) {
      if (line->starts_with("started ")) return std::stoi(line->substr(line->rfind(' ')));
    }
    return 0;
  }
};

}  // namespace BrowserBench
