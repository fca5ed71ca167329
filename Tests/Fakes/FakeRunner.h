#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "Fakes/FakeSession.h"
#include "PlimCore/Outline/IDRun.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimMCP/Dispatch/AgentTools.h"
#include "PlimMCP/Runner/Observer.h"

/// A desktop that shows what a test puts there. Set before the calls.
struct FakeObserver : PlimMCP::Observer {
  PlimMCP::MacStatus status() override { return statusNow; }
  std::vector<PlimMCP::RunningApp> apps() override { return running; }
  bool isRunning(const std::string& app) override { return app != gone; }
  void checkDoable(const PlimCore::Action&, const App&) override {
    if (!hindrance.empty()) throw PlimCore::AgentError(hindrance);
  }
  PlimMCP::Capture capture(const PlimMCP::ShotSource& source, const std::optional<PlimCore::AXNode::Rect>& region,
                           int64_t longEdge) override;
  PlimCore::AXSnapshot outline(const OutlineWish& wish) override;
  void forget(const std::string& id) override { forgotten.push_back(id); }
  std::vector<PlimCore::MenuEntry> menus(const App&, const std::vector<std::string>&) override { return menu; }
  std::optional<PlimCore::AXFocus> settledFocus(const App&, const std::optional<Seen>&) override { return focus; }
  std::optional<PlimCore::Glance> glance(const std::optional<std::string>& target) override;
  bool hasBrowser() const override { return browser; }
  std::optional<PlimCore::AXFocus> surroundings(const std::string&) override { return around; }
  std::optional<PlimCore::AXFocus> window(uint32_t) override { return around; }
  std::optional<std::string> applicationCalled(const std::string& name) override;
  PlimMCP::Copied clipboard() override { return copied; }
  std::optional<uint32_t> frontWindow(const std::string&) override { return front; }
  std::optional<PlimCore::FocusedInput> focusedInput(const std::string&) override { return input; }
  std::optional<bool> isEmptyText(const std::string&) override { return emptyText; }
  std::optional<PlimCore::TextCursor> textCursor(const std::string&) override { return cursor; }
  std::optional<PlimMCP::TextRead> readText(const std::string&, bool, const std::string&) override;

  struct Shot {
    PlimMCP::ShotSource source;
    std::optional<PlimCore::AXNode::Rect> region;
    int64_t longEdge;
  };

  PlimMCP::MacStatus statusNow;
  std::vector<PlimMCP::RunningApp> running;
  std::string gone;       ///< an application that does not run
  std::string hindrance;  ///< why no action can be done
  PlimMCP::Capture shot;
  PlimCore::AXSnapshot snapshot;
  std::vector<PlimCore::MenuEntry> menu;
  std::optional<PlimCore::AXFocus> focus, around;
  PlimMCP::Copied copied;
  std::map<std::string, std::string> ids;  ///< of applications, by name
  std::function<std::optional<PlimCore::Glance>(const std::optional<std::string>&)> onGlance;
  std::function<PlimCore::AXSnapshot(const OutlineWish&)> onOutline;
  std::function<std::optional<PlimMCP::TextRead>()> onPixels;
  std::optional<uint32_t> front;
  std::optional<PlimCore::FocusedInput> input;
  std::optional<bool> emptyText;
  std::optional<PlimCore::TextCursor> cursor;
  bool browser = true;
  std::atomic<int> glances = 0;
  // What was asked of it; read between calls.
  std::vector<OutlineWish> wishes;
  std::vector<Shot> shots;
  std::vector<std::string> forgotten;
};

/// A tool runner over a FakeSession and a FakeObserver. What is set in `services` before the first call holds.
struct FakeRunner {
  FakeSession session;
  FakeObserver observer;
  PlimCore::IDRun ids;
  std::vector<std::string> lines;          ///< for the log
  std::vector<std::string> reads;          ///< the reading tools that were called
  std::vector<PlimCore::AgentCall> calls;  ///< the records
  PlimMCP::Caller caller = PlimMCP::Caller::tokenFile();
  PlimMCP::RunnerServices services{
      .core = session.core,
      .clock = session.clock,
      .wall = session.clock,
      .policy = session.policy,
      .filter = session.filter,
      .ids = ids,
      .note = [this](const std::string& line, const PlimMCP::Caller&) { lines.push_back(line); },
      .reading = [this](const std::string& tool, const PlimMCP::Caller&) { reads.push_back(tool); },
      .calls = [this](PlimCore::AgentCall call) { calls.push_back(std::move(call)); },
      .observer = &observer};

  PlimMCP::CoreRunner& runner();
  /// Calls a tool with arguments written as JSON.
  PlimMCP::ToolResult call(const std::string& tool, std::string_view arguments);
  /// The answer in short: "code: message" of a failure, else the answer as JSON.
  std::string say(const std::string& tool, std::string_view arguments);
  /// Books an outline, so that its element ids are known.
  void show(std::string id, std::optional<std::string> bundleID);

 private:
  std::optional<PlimMCP::AgentTools> runner_;
};
