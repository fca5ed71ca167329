#include "PlimMCP/Observe/ObserveTools.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Secrets/TextSource.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Texts/AgentText.h"
#include "PlimMCP/Browser/BrowserTools.h"
#include "PlimMCP/Observe/AnswerParts.h"
#include "PlimMCP/Observe/Find.h"
#include "PlimMCP/Observe/MacStatusJSON.h"
#include "PlimMCP/Observe/Outline.h"
#include "PlimMCP/Observe/Screenshot.h"
#include "PlimMCP/Runner/Observer.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {
namespace {

constexpr size_t jobCommandChars = 120;

/// The agent's commands that still run, or ended while nobody read their answer.
JSON::Array jobsOf(const CoreRunner& runner, const Call& call) {
  JSON::Array jobs;
  const bool tells = !call.caller.inCommand;  // what a command reads of itself its agent need not see
  for (const auto& [id, command, seconds, running] : runner.core.shellJobs(call.caller.actor(runner.door), tells)) {
    const std::string shown = runner.filter.hide(command, PlimCore::TextSource::summary);
    jobs.push_back(JSON{{"job", id},
                        {"command", PlimCore::AgentCall::shortText(shown, jobCommandChars).value_or("")},
                        {"seconds", Base::rounded(seconds)},
                        {"running", running}});
  }
  return jobs;
}

ToolResult status(CoreRunner& runner, const Call& call) {
  JSON::Object answer = statusJSON(runner.observer->status());
  const PlimCore::ShellMode mode = runner.core.shellMode(runner.door);
  answer["shell"] = Base::textOf(mode);
  if (mode == PlimCore::ShellMode::all) {
    answer["shell_note"] = "every shell command runs without asking: the person turned this on";
  }
  answer["browser"] = runner.observer->hasBrowser() && !browserRefusal(runner) ? "on" : "off";
  if (mode != PlimCore::ShellMode::off) {
    answer["off_screen"] =
        "before the screen, try recipes (scripts that worked here), then shell: xdg-open and gio open for files and "
        "addresses, gio launch for an app, gsettings for settings, find and grep for files; and plim <tool> to script "
        "these tools";
  }
  if (JSON::Array jobs = jobsOf(runner, call); !jobs.empty()) {
    answer["shell_jobs"] = std::move(jobs);
    answer["shell_jobs_note"] = "shell_job with a job reads it, also after a lost connection";
  }
  const std::string& caller = call.caller.credential;
  answer["usage"] = UsageBook::json(caller, runner.usage.totals(caller), runner.clock.now());
  return {.structured = std::move(answer)};
}

ToolResult scriptableApps(CoreRunner& runner) {
  JSON::Array apps;
  for (const InstalledScriptable& each : runner.observer->scriptableApps()) {
    apps.push_back(JSON{{"bundle_id", each.bundleID}, {"name", each.name}});
  }
  return {
      .structured = {{"apps", std::move(apps)},
                     {"hint", "no app of this desktop has a dictionary for scripts; use its own commands in shell"}}};
}

ToolResult listApps(CoreRunner& runner, const Call& call) {
  if (call.arguments.isTrue("scriptable")) return scriptableApps(runner);
  std::optional<std::string> app = ToolArguments::optionalString("app", call.arguments);
  std::vector<RunningApp> running = runner.observer->apps();
  for (RunningApp& each : running) {
    for (auto& window : each.windows) window.title = runner.filter.hide(window.title, shownBy(each.bundleID));
  }
  std::optional<JSON> apps = appsJSON(running, app);
  if (!apps) throw ToolFailure("not_found", "no running app " + *app + "; list_apps without app lists them");
  return {.structured = std::move(*apps)};
}

ToolResult readClipboard(CoreRunner& runner, const Call&) {
  const Copied copied = runner.observer->clipboard();
  if (copied.isHidden) {
    return {.structured = {{"text", JSON()},
                           {"note",
                            "what was copied last is not for you to read: its application held a value that is hidden "
                            "from you. You can paste it"}}};
  }
  if (!copied.text) return {.structured = {{"text", JSON()}}};
  const auto most = static_cast<size_t>(runner.policy.agentTextChars);
  auto cut = [&](const std::string& shown) { return PlimCore::AgentText::cut(shown, most, false); };
  if (copied.isWritten) return {.structured = JSON::Object(), .own = cut(*copied.text)};
  return {.structured = {{"text", cut(runner.filter.hide(*copied.text, PlimCore::TextSource::ofCopy(copied.number)))}}};
}

JSON json(const PlimCore::MenuEntry& entry) {
  JSON::Object json = {{"path", JSON::Array(entry.path.begin(), entry.path.end())},
                       {"enabled", entry.enabled ? JSON(*entry.enabled) : JSON()}};
  if (entry.shortcut) json["shortcut"] = Base::replaced(*entry.shortcut, "cmd+", "ctrl+");  // one key here
  if (entry.submenu) json["submenu"] = true;
  if (entry.on) json["on"] = *entry.on;
  return json;
}

ToolResult readMenu(CoreRunner& runner, const Call& call) {
  std::vector<std::string> under;
  const JSON* menu = call.arguments.find("menu");
  if (menu && menu->array()) {
    for (const JSON& each : *menu->array()) {
      if (each.string()) under.push_back(*each.string());
    }
  }
  JSON::Array items;
  std::optional<std::string> app = ToolArguments::optionalString("app", call.arguments);
  for (const PlimCore::MenuEntry& each : runner.observer->menus(app, under)) items.push_back(json(each));
  return {.structured = {{"items", std::move(items)}}};
}

constexpr std::pair<std::string_view, ToolFunction> tools[] = {
    {"status", status},
    {"list_apps", listApps},
    {"read_clipboard", readClipboard},
    {"read_menu", readMenu},
    {"screenshot", screenshot},
    {"observe", [](CoreRunner& runner, const Call& call) { return outline(runner, call.arguments); }},
    {"find", find}};

const auto* toolNamed(std::string_view name) {
  return std::ranges::find(tools, name, &std::pair<std::string_view, ToolFunction>::first);
}

}  // namespace

bool looks(std::string_view tool) { return toolNamed(tool) != std::end(tools); }

ToolResult observe(CoreRunner& runner, const Call& call) {
  if (!runner.observer) throw ToolFailure("failed", "this host has no observer");
  if (std::optional<ToolResult> refused = browserReadRefused(runner, call.arguments)) return *refused;
  return toolNamed(call.tool)->second(runner, call);
}

}  // namespace PlimMCP
