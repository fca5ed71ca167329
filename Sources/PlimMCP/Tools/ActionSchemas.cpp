#include <algorithm>

#include "Base/JSON/Record.h"
#include "PlimMCP/Tools/Schema.h"
#include "PlimMCP/Tools/ToolArguments.h"
#include "PlimMCP/Tools/ToolCatalog.h"

namespace PlimMCP::ToolCatalog {
namespace {

using PlimCore::ActionName;
using Schema::choice;
using Schema::flag;
using Schema::list;
using Schema::number;
using Schema::text;
using Schema::whole;

constexpr std::string_view takesSecrets = "{{secret:ID}} and {{vault:name}} work here";
constexpr std::string_view commandText =
    "one with ; & | $ ` ( ) < > is never on the allow list. {{secret:ID}} and {{vault:name}} work here, not in single "
    "quotes";
constexpr std::string_view urlApp =
    "plim.browser opens a tab of your own, named in after.bundle_id (plim.browser/m3): pass it as app, or here to "
    "reuse the tab";

/// The arguments that belong to one action.
struct Own {
  JSON::Object members;
  JSON::Array required;
};

JSON target() {
  JSON::Object schema =
      *Schema::object({}, {{"element", text()}, {"x", number()}, {"y", number()}, {"screenshot_id", text()}}).object();
  schema["anyOf"] = JSON::Array{JSON{{"required", JSON::Array{"element"}}},
                                JSON{{"required", JSON::Array{"x", "y", "screenshot_id"}}}};
  return schema;
}

JSON group() { return text("group, e.g. tavu"); }

JSON groups() {
  JSON::Object schema = *Schema::object("{group: [names]}").object();
  schema["additionalProperties"] = list();
  return schema;
}

Own window() {
  return {{{"window", whole("from list_apps")},
           {"command", choice({"focus", "close", "minimize", "zoom", "fullscreen", "move", "resize"})},
           {"x", number()},
           {"y", number()},
           {"width", number()},
           {"height", number("points")}},
          {"window", "command"}};
}

Own keepSecret() {
  return {{{"secret", text("a {{secret:ID}}; or file")},
           {"file", text("a file here, from / or ~/, kept unseen")},
           {"remove", flag("delete file once kept")},
           {"name", text("e.g. cloudflare-dns")},
           {"collection", group()},
           {"replace", flag("needed over a kept name")}},
          {"name"}};
}

Own makePassword() {
  return {{{"name", text("e.g. github")},
           {"length", whole("default 20; what the site allows")},
           {"symbols", flag("default true")},
           {"account", text("sign-up: the account, kept as a login")},
           {"site", text("e.g. https://github.com; it goes in only there")},
           {"collection", group()},
           {"replace", flag("a change of a kept name: type its current {{vault:name}} first")},
           {"previous", flag("with name alone: put the one before back, as when the site refused the new one")}},
          {"name"}};
}

Own setValue() {
  return {{{"element", text(R"(an id, or "focused")")},
           {"app", text("your tab, with focused")},
           {"value", text("of a pop-up button a choice; " + std::string(takesSecrets))},
           {"replace", flag("needed over a long or multi-line value")}},
          {"element", "value"}};
}

JSON desktopActions() {
  JSON::Array names;
  for (const auto& [action, name] : textsOf(PlimCore::DesktopAction())) names.push_back(name);
  return choice(std::move(names));
}

Own ownOf(ActionName action) {
  switch (action) {
    case ActionName::click:
      return {{{"target", target()},
               {"button", choice({"left", "right", "middle"})},
               {"count", whole({}, {.minimum = 1, .maximum = 3})}},
              {"target"}};
    case ActionName::type:
      return {{{"text",
                text("\\n is Return. " + std::string(takesSecrets) + "; alone, one replaces what the field holds")}},
              {"text"}};
    case ActionName::key:
      return {{{"key", text("a key or chord, e.g. ctrl+s, ctrl+plus")},
               {"modifiers", list({}, choice({"ctrl", "shift", "option", "cmd", "fn"}))}},
              {"key"}};
    case ActionName::scroll:
      return {{{"target", target()}, {"dx", number()}, {"dy", number("points; positive scrolls down")}}, {"target"}};
    case ActionName::drag:
      return {{{"from", target()}, {"to", target()}}, {"from", "to"}};
    case ActionName::hover:
      return {{{"target", target()}}, {"target"}};
    case ActionName::openApp:
    case ActionName::focusApp:
    case ActionName::quitApp:
      return {{{"bundle_id", text()}}, {"bundle_id"}};
    case ActionName::openUrl:
      return {{{"url", text()}, {"bundle_id", text(urlApp)}}, {"url"}};
    case ActionName::menu:
      return {{{"path", list(R"(e.g. ["File", "Save…"])")}}, {"path"}};
    case ActionName::setClipboard:
      return {{{"text", text(takesSecrets)}}, {"text"}};
    case ActionName::shell:
      return {{{"command", text(commandText)}}, {"command"}};
    case ActionName::desktop:
      return {{{"action", desktopActions()}}, {"action"}};
    case ActionName::setValue:
      return setValue();
    case ActionName::window:
      return window();
    case ActionName::pullFile:
      return {{{"path", text("from / or ~/")}}, {"path"}};
    case ActionName::keepSecret:
      return keepSecret();
    case ActionName::makePassword:
      return makePassword();
    case ActionName::groupSecrets:
      return {{{"groups", groups()}, {"leaving", Schema::object("{group: [names]} to take out")}}, {}};
    case ActionName::forgetSecret:
      return {{{"name", text("a name in secrets")}}, {"name"}};
    case ActionName::takeSecrets:
    case ActionName::giveBackSecrets:
      return {{{"names", list("names from secrets")}}, {"names"}};
    case ActionName::setKeyNames:
      return {{{"key", text("the key's id or its agent's name")}, {"on", flag()}}, {"key", "on"}};
    case ActionName::setPlain:
      return {{{"names", list("names from secrets")}, {"on", flag("default true")}}, {"names"}};
    case ActionName::pushFile:
      return {{{"path", text("from / or ~/, not there yet")}}, {"path"}};
    case ActionName::attachFile:
      return {{{"paths", list("from / or ~/")}, {"element", text("file field; else the open chooser")}}, {"paths"}};
    case ActionName::answerPrompt:
      return {{{"button", text("as status lists it")}, {"password", text("only a {{vault:name}}; none: button alone")}},
              {"button"}};
  }
  return {};
}

bool isOneOf(ActionName action, std::initializer_list<ActionName> names) {
  return std::ranges::find(names, action) != names.end();
}

}  // namespace

JSON observeSchema() {
  JSON::Array texts;
  for (const auto& [each, text] : textsOf(Observe())) texts.push_back(text);
  return Schema::choice(std::move(texts));
}

JSON actionSchema(ActionName action) {
  using enum ActionName;
  Own own = ownOf(action);
  own.members["observe"] = observeSchema();
  own.members["summary"] = text();
  if (isOneOf(action, {click, scroll, drag, hover})) own.members["look"] = flag();
  if (std::ranges::find(PlimCore::mayGoToFrontmost(), action) != PlimCore::mayGoToFrontmost().end()) {
    own.members["app"] = text();
  }
  if (isOneOf(action, {type, key, menu})) own.required.push_back("app");
  JSON::Object schema = *Schema::arguments(std::move(own.members)).object();
  schema["required"] = std::move(own.required);
  return schema;
}

}  // namespace PlimMCP::ToolCatalog
