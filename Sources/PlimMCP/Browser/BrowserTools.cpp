#include "PlimMCP/Browser/BrowserTools.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/AXOutline.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Approval/CardWords.h"
#include "PlimMCP/Runner/Observer.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {

using PlimCore::BlockKind;

namespace {

/// What comes first in each of these tools: the browser, or why the agent may not use it.
std::optional<ToolResult> refused(const CoreRunner& runner) {
  if (!runner.observer) return ToolResult::failure("failed", "this host has no observer");
  std::optional<PlimCore::PlimBrowser::Refusal> refusal = browserRefusal(runner);
  return refusal ? std::optional(failure(*refusal)) : std::nullopt;
}

void checkTab(const std::string& app) {
  if (PlimCore::PlimBrowser::tab(app)) return;
  throw ArgumentError("app takes your tab's app id, plim.browser/<tab>, as open_url's after names it");
}

PlimCore::TextSource inTab(const std::string& app) { return PlimCore::TextSource::element("AXWebArea", {.app = app}); }

JSON json(const PlimCore::BrowserTabInfo& tab, const CoreRunner& runner) {
  constexpr size_t longest = 120;  // characters of a title
  JSON::Object json = {{"app", tab.app}, {"page", tab.page}};
  const PlimCore::TextSource from = inTab(tab.app);
  if (!tab.title.empty()) json["title"] = PlimCore::AXOutline::cut(tab.title, longest, from, runner.filter);
  if (tab.loading) json["loading"] = true;
  if (tab.withPerson) json["with_person"] = *tab.withPerson;
  return json;
}

/// The place of a click, from 0 to 1 across and down the page.
std::pair<double, double> clicked(const JSON::Object& arguments) {
  auto share = [&](std::string_view key) {
    const JSON* value = arguments.find(key);
    double number = value ? value->number().value_or(-1) : -1;
    if (!(number >= 0 && number <= 1)) {
      throw ArgumentError("click takes x and y, each from 0 to 1 across the page (0,0 is its top left)");
    }
    return number;
  };
  double x = share("x");
  return {x, share("y")};
}

/// What the extension said: JSON, or else its words. Addresses come without what may be a key.
JSON replied(const std::string& reply) {
  try {
    JSON said = JSON::parse(reply);
    const std::optional<std::string> address = said.textAt("url");
    if (!address) return said;
    JSON::Object told = *said.object();
    told["url"] = PlimCore::toldAddress(*address);
    return told;
  } catch (const Base::JSONError&) {
    return Base::repaired(reply);
  }
}

BlockKind kindOf(const JSON::Object& arguments) {
  std::optional<BlockKind> kind = Base::fromText<BlockKind>(ToolArguments::string("kind", arguments));
  if (kind && std::ranges::find(PlimCore::reportableBlocks, *kind) != PlimCore::reportableBlocks.end()) return *kind;
  std::vector<std::string_view> kinds;
  for (BlockKind each : PlimCore::reportableBlocks) kinds.push_back(Base::textOf(each));
  throw ArgumentError("kind is one of " + Base::joined(kinds, ", "));
}

}  // namespace

std::optional<PlimCore::PlimBrowser::Refusal> browserRefusal(const CoreRunner& runner) {
  return PlimCore::PlimBrowser::refusal(nullptr, runner.door, runner.core.browserSettings());
}

std::optional<ToolResult> browserReadRefused(const CoreRunner& runner, const JSON::Object& arguments) {
  const JSON* app = arguments.find("app");
  if (!app || !app->string() || !PlimCore::PlimBrowser::names(*app->string())) return std::nullopt;
  std::optional<PlimCore::PlimBrowser::Refusal> refusal = browserRefusal(runner);
  return refusal ? std::optional(failure(*refusal)) : std::nullopt;
}

ToolResult browserTabs(CoreRunner& runner, const Call& call) {
  if (std::optional<ToolResult> no = refused(runner)) return *no;
  std::optional<std::string> close = ToolArguments::optionalString("close", call.arguments);
  if (close && !PlimCore::PlimBrowser::tab(*close)) {
    throw ArgumentError("close takes a tab's app id, plim.browser/<tab>, as tabs lists them");
  }
  JSON::Array tabs;
  for (const PlimCore::BrowserTabInfo& each : runner.observer->browserTabs(close)) tabs.push_back(json(each, runner));
  JSON::Object answer = {{"tabs", std::move(tabs)}};
  if (close) answer["closed"] = *close;
  return {.structured = std::move(answer)};
}

ToolResult chromeTab(CoreRunner& runner, const Call& call) {
  if (std::optional<ToolResult> no = refused(runner)) return *no;
  const std::string app = ToolArguments::string("app", call.arguments);
  const std::string op = ToolArguments::string("op", call.arguments);
  checkTab(app);
  if (op != "read" && op != "click") throw ArgumentError("op is read or click");
  Observer::ChromeWish wish{app, op};
  if (op == "click") wish.at = clicked(call.arguments);

  std::optional<std::string> reply = runner.observer->chromeTab(wish);
  if (!reply) {
    throw ToolFailure("no_answer",
                      "the person's Chrome did not answer: the plim extension may not be loaded, or the tab is not "
                      "open there. Nothing is known about what the page did");
  }
  const PlimCore::TextSource from = inTab(app);
  JSON result =
      replied(*reply).mappingStrings({}, [&](const std::string& text) { return runner.filter.hide(text, from); });
  if (const auto error = result.textAt("error")) throw ToolFailure("failed", "the extension says: " + *error);
  return {.structured = {{"app", app}, {"op", op}, {"result", std::move(result)}}};
}

void checkStep(const std::string& why) {
  if (!why.empty()) return;
  throw ArgumentError(
      "kind action needs why: what the person should do there, in their language (\"Accept the terms and press "
      "Next\")");
}

ToolResult handOverTab(CoreRunner& runner, const Call& call) {
  if (std::optional<ToolResult> no = refused(runner)) return *no;
  const std::string app = ToolArguments::string("app", call.arguments);
  const std::string why = ToolArguments::optionalString("why", call.arguments).value_or("");
  checkTab(app);
  const BlockKind kind = kindOf(call.arguments);
  if (kind == BlockKind::action) checkStep(why);
  std::optional<std::string> words = AgentCardText::said(why, runner.filter, runner.policy.agentWhyChars);
  std::optional<std::string> page = runner.observer->browserHandOver(kind, app, words.value_or(""));
  if (page) {
    return {.structured = {{"done", Base::textOf(kind)},
                           {"app", app},
                           {"page", *page},
                           {"next", "the person did it; observe the tab and go on"}}};
  }
  const PlimCore::BrowserBlocked::End withPerson{PlimCore::BrowserBlocked::End::Plain::withPerson};
  return {.structured = {{"asked", Base::textOf(kind)}, {"app", app}, {"next", withPerson.next()}}};
}

}  // namespace PlimMCP
