#include "PlimMCP/Calls/CallSubject.h"

#include <array>

#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Secrets/TextSource.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Approval/CardWords.h"

namespace PlimMCP {
namespace {

using PlimCore::AgentCall;

/// The arguments that tell, beside the summary, what a call of the tool is about.
struct Telling {
  std::string_view tool;
  std::array<std::string_view, 2> keys;
};
constexpr Telling telling[] = {{"find", {"text", "role"}}, {"shell", {"command"}}, {"shell_job", {"command"}},
                               {"open_url", {"url"}},      {"open_app", {"app"}},  {"focus_app", {"app"}},
                               {"quit_app", {"app"}},      {"observe", {"app"}},   {"list_apps", {"app"}},
                               {"read_menu", {"app"}}};

std::optional<std::string> aboutOf(const CoreRunner& runner, const Call& call) {
  std::string text;
  auto add = [&](std::string_view key) {
    const std::optional<std::string> value = call.arguments.textAt(key);
    if (value) text += (text.empty() ? "" : " · ") + *value;
  };
  add("summary");
  for (const Telling& each : telling) {
    if (each.tool != call.tool) continue;
    for (std::string_view key : each.keys) add(key);
  }
  if (text.empty()) return std::nullopt;
  return AgentCall::shortText(runner.filter.hide(text, PlimCore::TextSource::summary),
                              static_cast<size_t>(runner.policy.callAboutChars));
}

/// The application that the arguments name, or that their element lies in.
std::optional<std::string> appOf(const CoreRunner& runner, const JSON::Object& arguments) {
  for (std::string_view key : {"app", "bundle_id"}) {
    if (auto app = arguments.textAt(key)) return app;
  }
  std::optional<std::string> element = arguments.textAt("element");
  const JSON* target = element ? nullptr : arguments.find("target");
  if (target) element = target->textAt("element");
  std::optional<PlimCore::ElementID> id = element ? PlimCore::ElementID::parse(*element) : std::nullopt;
  return id ? runner.seen.bundleID(id->snapshot) : std::nullopt;
}

}  // namespace

CallSubject CallSubject::of(const CoreRunner& runner, const Call& call) {
  CallSubject subject{.about = aboutOf(runner, call), .app = AgentCall::appOf(appOf(runner, call.arguments))};
  if (call.tool == "shell") subject.shell = call.arguments.textAt("command");
  if (call.tool == "open_url") subject.site = AgentCall::siteOf(call.arguments.textAt("url"));
  if (const auto summary = call.arguments.textAt("summary")) {
    subject.summary = AgentCardText::said(*summary, runner.filter, runner.policy.agentSummaryChars);
  }
  return subject;
}

}  // namespace PlimMCP
