#include "PlimMCP/Calls/CallSubject.h"

#include <array>

#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Secrets/TextSource.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimMCP/Approval/CardWords.h"

namespace PlimMCP {
namespace {

using PlimCore::AgentCall;

const std::string* textAt(const JSON* object, std::string_view key) {
  const JSON* value = object ? (*object)[key] : nullptr;
  return value ? value->string() : nullptr;
}

const std::string* textAt(const JSON::Object& object, std::string_view key) {
  const JSON* value = object.find(key);
  return value ? value->string() : nullptr;
}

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
    const std::string* value = textAt(call.arguments, key);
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
    if (const std::string* app = textAt(arguments, key)) return *app;
  }
  const std::string* element = textAt(arguments, "element");
  if (!element) element = textAt(arguments.find("target"), "element");
  std::optional<PlimCore::ElementID> id = element ? PlimCore::ElementID::parse(*element) : std::nullopt;
  return id ? runner.seen.bundleID(id->snapshot) : std::nullopt;
}

std::optional<std::string> copied(const std::string* text) { return text ? std::optional(*text) : std::nullopt; }

}  // namespace

CallSubject CallSubject::of(const CoreRunner& runner, const Call& call) {
  CallSubject subject{.about = aboutOf(runner, call), .app = AgentCall::appOf(appOf(runner, call.arguments))};
  if (call.tool == "shell") subject.shell = copied(textAt(call.arguments, "command"));
  if (call.tool == "open_url") subject.site = AgentCall::siteOf(copied(textAt(call.arguments, "url")));
  if (const std::string* summary = textAt(call.arguments, "summary")) {
    subject.summary = AgentCardText::said(*summary, runner.filter, runner.policy.agentSummaryChars);
  }
  return subject;
}

}  // namespace PlimMCP
