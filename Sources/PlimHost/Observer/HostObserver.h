#pragma once

#include <sys/types.h>

#include <map>

#include "Base/Threads/Monitor.h"
#include "PlimHost/Capture/TextBook.h"
#include "PlimMCP/Runner/Observer.h"

namespace PlimCore {
struct Policy;
}

namespace Desktop {
class Apps;
class Capture;
class Clipboard;
class Input;
class Session;
class TextReader;
class Windows;
}  // namespace Desktop

namespace plim_host {

class AgentCapture;
class AXReader;
class KeyboardWatch;

/// The desktop as the agents' tools see it. It keeps nothing and hides no texts: the tools do.
class HostObserver : public PlimMCP::Observer {
 public:
  /// All of it outlives the observer.
  struct Services {
    AXReader& reader;
    const AgentCapture& shots;
    Desktop::Apps& apps;
    Desktop::Windows& windows;
    Desktop::Input& input;
    Desktop::Capture& capture;
    Desktop::TextReader& text;
    Desktop::Clipboard& clipboard;
    Desktop::Session& session;
    const KeyboardWatch& keyboard;
  };

  explicit HostObserver(Services services) : services_(services) {}

  PlimMCP::MacStatus status() override;
  std::optional<std::string> applicationCalled(const std::string& name) override;
  std::vector<PlimMCP::RunningApp> apps() override;
  bool isRunning(const std::string& app) override;
  bool hasEnded(const std::string& app) override;
  std::vector<PlimMCP::InstalledScriptable> scriptableApps() override;
  void checkDoable(const PlimCore::Action& action, const App& app) override;
  PlimMCP::Capture capture(const PlimMCP::ShotSource& source, const std::optional<PlimCore::AXNode::Rect>& region,
                           int64_t longEdge) override;
  PlimCore::AXSnapshot outline(const OutlineWish& wish) override;
  void forget(const std::string& snapshot) override;
  std::vector<PlimCore::MenuEntry> menus(const App& app, const std::vector<std::string>& under) override;
  std::optional<PlimCore::MenuChoice> chosen(const PlimCore::Action& action, const App& app) override;
  std::optional<PlimCore::AXFocus> settledFocus(const App& expect, const std::optional<Seen>& last) override;
  std::optional<PlimCore::Glance> glance(const std::optional<std::string>& target) override;
  std::optional<PlimCore::Glance> quickGlance(const std::optional<std::string>& target) override;
  std::optional<std::string> workplace(const PlimCore::Action& action, const App& said) override;
  bool hasOneWindow(const std::string& app) override;
  std::optional<PlimCore::AXFocus> surroundings(const std::string& element) override;
  std::optional<PlimCore::AXFocus> window(uint32_t number) override;
  PlimMCP::Copied clipboard() override;
  std::optional<uint32_t> frontWindow(const std::string& app) override;
  std::optional<PlimCore::FocusedInput> focusedInput(const std::string& app) override;
  void tryField(const std::optional<std::string>& element, const App& app) override;
  std::optional<bool> isEmptyText(const std::string& app) override;
  std::optional<PlimCore::TextCursor> textCursor(const std::string& app) override;
  std::optional<PlimMCP::TextRead> readText(const std::string& text, bool exact, const std::string& app) override;

 protected:
  const PlimCore::Policy& policy() const;

 private:
  void noteFront();

  const Services services_;
  TextBook texts_;
  Base::Monitor monitor_;
  std::map<std::string, pid_t> fronts_ GUARDED_BY(monitor_);  // the processes last seen in front, by application
};

}  // namespace plim_host
