#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimCore/Session/Lanes.h"
#include "PlimMCP/Runner/Failures.h"
#include "PlimMCP/Runner/ScreenshotBook.h"
#include "PlimMCP/Runner/SignInBook.h"
#include "PlimMCP/Runner/SnapshotBook.h"
#include "PlimMCP/Runner/TrailTabs.h"
#include "PlimMCP/Runner/UsageBook.h"
#include "PlimMCP/Server/ToolRunner.h"

namespace PlimCore {
struct AgentCall;
struct ToolPolicy;
class IDRun;
class PlimNeeds;
class SecretFilter;
class SecretStore;
class SessionCore;
class VaultHealthSource;
}  // namespace PlimCore

namespace PlimMCP {

class FileLinks;
class KeyBook;
class Observer;
class PasskeyLender;
class PersonDesk;
class RecipeShelf;
class ShellPasses;
class VaultInputService;
struct CommentShelf;
struct TrailDoor;

/// What the tools work with. All of it outlives the runner. Behind a pointer stands what a host may lack: the tools
/// that need it say so then.
struct RunnerServices {
  PlimCore::SessionCore& core;
  const PlimCore::TimeSource& clock;
  const PlimCore::WallClock& wall;
  const PlimCore::ToolPolicy& policy;
  PlimCore::SecretFilter& filter;
  PlimCore::IDRun& ids;
  PlimCore::AgentDoor door = PlimCore::AgentDoor::local;  ///< whose calls it runs

  // Told of each call; they return at once.
  std::function<void(const std::string& line, const Caller& caller)> note = {};     ///< one line for the log
  std::function<void(const std::string& tool, const Caller& caller)> reading = {};  ///< when an agent reads the screen
  std::function<void(PlimCore::AgentCall call)> calls = {};                         ///< the record of an ended call

  Observer* observer = nullptr;
  FileLinks* files = nullptr;
  PlimCore::SecretStore* vault = nullptr;
  const PlimCore::VaultHealthSource* health = nullptr;
  KeyBook* agentKeys = nullptr;
  PersonDesk* desk = nullptr;
  PasskeyLender* passkeys = nullptr;
  VaultInputService* vaultInput = nullptr;
  const CommentShelf* comments = nullptr;
  RecipeShelf* recipes = nullptr;
  PlimCore::PlimNeeds* needs = nullptr;
  TrailDoor* trails = nullptr;
  ShellPasses* passes = nullptr;
  std::optional<std::string> address = {};  ///< of the door that shell commands reach as PLIM_DOOR
};

/// A tool call under way. It refers to what its maker holds.
struct Call {
  const std::string& tool;
  const JSON::Object& arguments;
  const Caller& caller;
};

/// The applications that agents have just opened. Any thread may use it.
class Starts {
 public:
  void opened(const std::string& app, double now) {
    Base::Monitor::Hold hold(monitor_);
    opened_[app] = now;
  }
  /// It shows a window.
  void shown(const std::string& app) {
    Base::Monitor::Hold hold(monitor_);
    opened_.erase(app);
  }
  /// Whether it was opened in the last seconds and has not shown itself.
  bool mayStart(const std::string& app, double now, double seconds) const {
    Base::Monitor::Hold hold(monitor_);
    const auto opened = opened_.find(app);
    return opened != opened_.end() && now - opened->second < seconds;
  }

 private:
  mutable Base::Monitor monitor_;
  std::map<std::string, double> opened_ GUARDED_BY(monitor_);
};

/// What every tool of one door is handed: the host's services, and what agents were shown. Any number of calls use it
/// at once. AgentTools runs them.
class CoreRunner : public ToolRunner, public RunnerServices {
 public:
  explicit CoreRunner(RunnerServices services);

  SnapshotBook seen;
  ScreenshotBook screenshots;
  UsageBook usage;
  SignInBook signIns;
  TrailTabs trailTabs;
  Starts starts;
  PlimCore::Lanes screenTasks;  ///< one for each agent: see ScreenTask
};

/// Carries out one tool. What it throws becomes the answer as `failure` words it; an ArgumentError is "bad_arguments".
/// The texts of its answer pass the secret filter afterwards.
using ToolFunction = ToolResult (*)(CoreRunner& runner, const Call& call);

}  // namespace PlimMCP
