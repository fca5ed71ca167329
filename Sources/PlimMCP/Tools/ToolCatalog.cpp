#include "PlimMCP/Tools/ToolCatalog.h"

#include <algorithm>
#include <map>

#include "PlimCore/Actions/ActionSpec.h"
#include "PlimCore/Browser/BrowserSettings.h"
#include "PlimCore/Person/PersonInput.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Tools/Schema.h"

namespace PlimMCP::ToolCatalog {
namespace {

using PlimCore::ActionName;
using PlimCore::ToolPolicy;
using Schema::arguments;
using Schema::choice;
using Schema::flag;
using Schema::list;
using Schema::number;
using Schema::object;
using Schema::text;
using Schema::whole;

JSON app() { return text("a bundle id or name; the frontmost app when left out"); }

// The observation tools.

JSON::Object where() {
  return {{"app", app()},
          {"window", whole("from list_apps")},
          {"all_windows", flag("observe: every window, not the front one only")},
          {"max_depth", whole({}, {.minimum = 1})}};
}

JSON outlineSchema() {
  JSON::Object members = where();
  members["screenshot"] = flag();
  members["view"] = choice({"all", "controls", "text"}, "controls: only what can be acted on; text: the words, no ids");
  members["fold"] = flag("false: a page's menus, headers and side bars whole, not one line each");
  members["root"] = text("an element id: only what is under it, same ids (a heading: its section)");
  members["max_tokens"] = whole("cut at a whole line within it; cut says what was left",
                                {.minimum = static_cast<double>(ToolPolicy::standard().agentMinTokens)});
  members["since"] = text("a snapshot id: only what changed since");
  return arguments(std::move(members));
}

JSON findSchema() {
  JSON::Object members = where();
  members["text"] = text("part of the label or value, any case; text or role needed");
  members["exact"] = flag("the whole label or value");
  members["role"] = text("e.g. AXButton");
  members["wait"] = number("seconds", {.minimum = 0, .maximum = ToolPolicy::standard().agentWaitMax});
  members["gone"] = flag();
  return arguments(std::move(members));
}

JSON screenshotSchema() {
  JSON region =
      object("in an earlier shot's pixels",
             {{"x", number()}, {"y", number()}, {"width", number()}, {"height", number()}, {"screenshot_id", text()}},
             {"x", "y", "width", "height", "screenshot_id"});
  return arguments({{"window", whole("from list_apps")},
                    {"display", whole("from status")},
                    {"app", text("a bundle id: its front window")},
                    {"scale", number("e.g. 0.5 for fewer image tokens; points stay in this shot's pixels",
                                     {.minimum = ToolPolicy::standard().agentScreenshotMinScale, .maximum = 1})},
                    {"region", region}});
}

ToolDefinition reader(std::string name, std::string description, JSON schema = arguments({})) {
  return {std::move(name), std::move(description), true, false, std::move(schema)};
}

void addObservers(std::vector<ToolDefinition>& tools) {
  tools.push_back(reader("status",
                         "Permissions, frontmost app, displays, shell mode, and any prompt only the person answers; "
                         "read it when a call fails for no clear reason"));
  tools.push_back(reader("observe",
                         "Accessibility outline of an app's window, one line per element (e12 AXButton \"Save\"); an "
                         "action's element id is the snapshot plus it, e.g. s3.e12",
                         outlineSchema()));
  tools.push_back(reader("screenshot",
                         "PNG of the front window's display (or a display, window or app), scaled; returns "
                         "screenshot_id. region zooms into an earlier one at full resolution",
                         screenshotSchema()));
  tools.push_back(reader("find",
                         "Element ids whose label or value holds text or whose role matches; a matched heading brings "
                         "its section's text. wait waits for a match (gone: for none) while a page or sheet loads, "
                         "instead of screenshots",
                         findSchema()));
  tools.push_back(reader("read_menu",
                         "An app's menu items as paths for menu, with enabled and shortcut; a submenu's items when its "
                         "path is menu",
                         arguments({{"app", app()}, {"menu", list("only the items under this path")}})));
  tools.push_back(reader("list_apps",
                         "Running apps (bundle id, name, windows). With app: its windows' ids and titles (on_screen "
                         "false: another workspace, minimized or hidden)",
                         arguments({{"app", text("a bundle id: its windows")},
                                    {"scriptable", flag("instead, installed apps that take scripts")}})));
  tools.push_back(reader("read_clipboard", "Current clipboard text"));
}

void addActions(std::vector<ToolDefinition>& tools) {
  for (const PlimCore::ActionSpec& spec : PlimCore::actionSpecs()) {
    tools.push_back({toolName(spec.name), std::string(spec.summary), false, spec.risk != PlimCore::Risk::normal,
                     actionSchema(spec.name)});
  }
}

// Work on the screen and in the browsers.

ToolDefinition doer(std::string name, std::string description, JSON schema, bool destructive = false) {
  return {std::move(name), std::move(description), false, destructive, std::move(schema)};
}

ToolDefinition batch() {
  JSON step = arguments({{"tool", text()}, {"arguments", object()}}, {"tool"});
  JSON::Object steps = *list({}, step).object();
  steps["minItems"] = 1;
  steps["maxItems"] = ToolPolicy::standard().agentBatchMaxSteps;
  return doer("batch",
              "Run several actions in order in one call when you know the steps without looking between (click a "
              "field, type, return). Stops at the first failure; returns the last step's after",
              arguments({{"steps", steps}, {"observe", observeSchema()}}, {"steps"}), true);
}

ToolDefinition tabs() {
  return doer("tabs", "The plim browser's open tabs (app id, title, address); close closes one you are done with",
              arguments({{"close", text("e.g. plim.browser/m3")}}));
}

ToolDefinition chromeTab() {
  return doer("chrome_tab", "Read or click your tab's page in the person's own Chrome (plim extension)",
              arguments({{"app", text("e.g. plim.browser/m3")},
                         {"op", choice({"read", "click"})},
                         {"x", number("click: 0-1 across")},
                         {"y", number("click: 0-1 down")}},
                        {"app", "op"}));
}

// What the person gives and keeps.

JSON handOverKinds() {
  JSON::Array kinds;
  for (PlimCore::BlockKind kind : PlimCore::reportableBlocks) kinds.push_back(Base::textOf(kind));
  for (const char* kind : {"code", "approve", "passkey", "input"}) kinds.push_back(kind);
  return choice(std::move(kinds),
                "action: why says what; code: via; approve: shown; input: what, label (kept, you get its "
                "{{vault:name}})");
}

JSON personInputs() {
  JSON::Array kinds;
  for (const auto& [kind, name] : textsOf(PlimCore::PersonInput())) kinds.push_back(name);
  return choice(std::move(kinds));
}

ToolDefinition handOver() {
  return doer("hand_over",
              "Ask the person for what only they can do: sign in with no kept login, a captcha, a step like agreeing "
              "to terms, a passkey, a code, an approval, or a value the vault lacks. What they enter you never see. "
              "Never type a password or solve a captcha yourself",
              arguments({{"app", text("your tab or the app")},
                         {"kind", handOverKinds()},
                         {"element", text("code, input: the field; else the focused one")},
                         {"what", personInputs()},
                         {"label", text("what the field asks, as the page says")},
                         {"account", text("input password: its account, or its {{vault:name}}")},
                         {"keep_as", text("the vault name")},
                         {"via", choice({"app", "sms", "email", "device"})},
                         {"shown", text("the number to match")},
                         {"why", text("for the person's card, in their language")}},
                        {"app", "kind"}));
}

ToolDefinition files() {
  return reader("files",
                "What is in ~/plim/outbox (pull_file takes these without asking) and ~/plim/inbox, newest first; for "
                "remote agents");
}

ToolDefinition secrets() {
  return reader("secrets", "The names the person keeps in plim's vault, for {{vault:name}}; never the values");
}

ToolDefinition vaultHealth() {
  return reader("vault_health",
                "The vault's last check: items you may use whose password is breached, reused, weak or old, or that "
                "skip a site's 2FA; never a value. For when the person asks you to fix passwords");
}

ToolDefinition shellJob() {
  return doer("shell_job", "Wait for a shell command that came back running and get its output; stop stops it",
              arguments({{"job", text("e.g. sh1042")}, {"stop", flag()}}, {"job"}));
}

ToolDefinition signIn() {
  return doer("sign_in",
              "Sign in with a login from plim's vault: the person picks it and plim enters the account, "
              "Tab and password from the focused field; you never see them. Use it instead of typing {{vault:name}} "
              "into a sign-in form",
              arguments({{"app", text("the form's app, or your tab")},
                         {"element", text("the account field; else the focused one")},
                         {"refused", flag("the page said the password plim put in is wrong; nothing is entered")},
                         {"also", text("a login kept for another site that is this one's too")}},
                        {"app"}));
}

ToolDefinition reveal() {
  return doer("reveal",
              "Ask the person to show you a value hidden as {{secret:ID}} that your work needs and is not a secret, "
              "such as a name or id (hidden says why it was hidden)",
              arguments({{"secret", text()}, {"reason", text("why, for the person, in their language")}},
                        {"secret", "reason"}));
}

ToolDefinition comments() {
  return doer(
      "comments",
      "Comments the person pinned for you on the computer's screen or in an iOS app they build: their words, where "
      "they pointed, the element there and a picture. Read it when they say they left comments",
      arguments({{"wait",
                  number("seconds to wait for one", {.minimum = 0, .maximum = ToolPolicy::standard().commentWaitMax})},
                 {"all", flag("answered ones too")},
                 {"id", text("one comment with its pictures, e.g. c5")},
                 {"answer", text("with id, once dealt with: one line for the person, in their language")}}));
}

// Work that was kept.

ToolDefinition recipes() {
  JSON keep = object("a zsh script that just worked; no secrets (take values as arguments); never replaces one",
                     {{"name", text("e.g. mail-unread-count")},
                      {"about", text("what it does, its arguments")},
                      {"script", text("$1… are its arguments")}},
                     {"name", "about", "script"});
  return doer(
      "recipes",
      "Scripts agents kept on this computer because they worked, each with the shell line that runs it; name: its "
      "script; keep: keep one. Look here and in trails before working a task out on the screen",
      arguments({{"name", text()}, {"keep", keep}}));
}

ToolDefinition trails() {
  JSON check = object("what shows only when done",
                      {{"app", text()}, {"text", text()}, {"role", text()}, {"exact", flag()}}, {"app"});
  JSON keep =
      object({},
             {{"name", text("e.g. export-pdf")},
              {"about", text("what it does, its params")},
              {"steps", whole("how many of your last actions",
                              {.minimum = 1, .maximum = static_cast<double>(ToolPolicy::standard().trailMaxSteps)})},
              {"check", check},
              {"params", object("name: the text you used, given anew each run")},
              {"replace", flag()}},
             {"name", "about", "steps", "check"});
  return doer(
      "trails",
      "Screen work agents kept on this computer, checked by what showed after; name: its steps; run: run it; keep: "
      "keep your last steps once their result shows",
      arguments({{"name", text()},
                 {"run", flag("run the named trail; it stops where the screen differs")},
                 {"params", object("run: each param's text")},
                 {"keep", keep}}));
}

ToolDefinition reportNeed() {
  return doer("report_need",
              "Tell plim's developers what plim lacks, when a tool blocked you or is missing; changes nothing on the "
              "computer. Without doing, lists the open ones",
              arguments({{"doing", text("the task and step")},
                         {"blocked", text("the tool, its result, what you tried")},
                         {"need", text("what would have let you through")},
                         {"all", flag()},
                         {"close", object({}, {{"id", text()}, {"answer", text()}}, {"id", "answer"})}}));
}

}  // namespace

std::vector<ToolDefinition> all() {
  std::vector<ToolDefinition> tools;
  addObservers(tools);
  addActions(tools);
  for (ToolDefinition (*tool)() : {batch, tabs, chromeTab, handOver, files, secrets, vaultHealth, shellJob, signIn,
                                   reveal, comments, recipes, trails, reportNeed}) {
    tools.push_back(tool());
  }
  return tools;
}

std::vector<ToolDefinition> withoutBrowser() {
  std::vector<ToolDefinition> tools = all();
  constexpr auto missing = std::to_array<std::string_view>({"tabs", "attach_file", "chrome_tab"});
  std::erase_if(tools, [&](const ToolDefinition& tool) { return std::ranges::count(missing, tool.name) > 0; });
  auto open = std::ranges::find(tools, "open_url", &ToolDefinition::name);
  JSON::Object schema = *open->inputSchema.object();
  JSON::Object members = *schema["properties"].object();
  members["bundle_id"] = text();  // it tells of a tab of one's own
  schema["properties"] = std::move(members);
  open->inputSchema = std::move(schema);
  return tools;
}

std::vector<ToolDefinition> browserOnly() {
  constexpr auto names =
      std::to_array<std::string_view>({"status", "observe", "screenshot", "find", "click", "type", "key", "scroll",
                                       "drag", "hover", "open_url", "set_value", "batch", "tabs", "hand_over"});
  std::vector<ToolDefinition> tools = all();
  std::erase_if(tools, [&](const ToolDefinition& tool) { return std::ranges::find(names, tool.name) == names.end(); });
  return tools;
}

ToolDefinition vaultInput() {
  return doer(
      "vault_input",
      "Ask the person to type a secret on their phone, kept only in plim's separate input vault; you never see "
      "it. v:1 and op context (store ids, what is supported), request (create a value; needs expected and a "
      "request_id UUID you keep), status, cancel. Never retry an unknown result as a new request",
      arguments({{"v", JSON{{"type", "integer"}, {"enum", JSON::Array{1}}}},
                 {"op", choice({"context", "inspect", "request", "status", "cancel"})},
                 {"expected", object("{store_id, journal_id} from context; request, status and cancel all "
                                     "need it")},
                 {"request_id", text("a UUID you made and keep")},
                 {"change", object("{mode: create}")},
                 {"item", object("all five keys, no others: {name, kind: \"value\", collections: [shelf names], "
                                 "places: [], agents: \"all\" or \"local\" (a string, not a list; it must match "
                                 "what the owner granted)}")},
                 {"why", text("for the person's card, in their language")},
                 {"name", text()}},
                {"v", "op"}));
}

std::string toolName(ActionName action) {
  std::string name;
  for (char c : Base::textOf(action)) {
    bool capital = c >= 'A' && c <= 'Z';
    if (capital) name += '_';
    name += capital ? static_cast<char>(c - 'A' + 'a') : c;
  }
  return name;
}

std::optional<ActionName> action(std::string_view tool) {
  static const std::map<std::string, ActionName, std::less<>> names = [] {
    std::map<std::string, ActionName, std::less<>> names;
    for (const auto& [name, text] : textsOf(ActionName())) names.emplace(toolName(name), name);
    return names;
  }();
  auto found = names.find(tool);
  return found == names.end() ? std::nullopt : std::optional(found->second);
}

std::optional<Folded> folded(std::string_view tool, const JSON::Object& arguments) {
  if (tool == "recipes") {
    const JSON* keep = arguments.find("keep");
    if (keep && keep->object()) return Folded{"keep_recipe", *keep->object()};
  }
  if (tool == "comments" && arguments.contains("answer")) return Folded{"answer_comment", arguments};
  if (tool == "trails") {
    const JSON* run = arguments.find("run");
    const bool named = run && run->string() && !arguments.contains("name");  // {"run": "export-pdf"}
    if (named || (run && run->boolean() == true)) {
      JSON::Object rest = arguments;
      if (named) rest["name"] = *run;
      rest.erase("run");
      return Folded{"run_trail", std::move(rest)};
    }
  }
  return std::nullopt;
}

}  // namespace PlimMCP::ToolCatalog
