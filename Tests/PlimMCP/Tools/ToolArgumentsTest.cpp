#include "PlimMCP/Tools/ToolArguments.h"

#include <gtest/gtest.h>

#include "PlimMCP/Tools/ToolCatalog.h"

using namespace PlimMCP;
using PlimCore::Action;

namespace {

/// The decoded action as JSON, with the screenshot of its points, or why it was refused.
std::string decoded(std::string_view tool, std::string_view arguments) {
  try {
    DecodedAction found = ToolArguments::decode(*ToolCatalog::action(tool), *JSON::parse(arguments).object());
    std::string text = Base::toJSON(found.action).encoded();
    return found.screenshot ? text + " in " + *found.screenshot : text;
  } catch (const ArgumentError& error) {
    return error.what();
  }
}

struct Case {
  std::string_view tool, arguments, answer;
};
void expect(std::initializer_list<Case> cases) {
  for (const Case& c : cases) EXPECT_EQ(decoded(c.tool, c.arguments), c.answer) << c.tool << " " << c.arguments;
}

constexpr std::string_view nameRule =
    "name is 1 to 64 lower-case letters, digits, - _ or ., starting with a letter or digit";

}  // namespace

TEST(ToolArguments, TellWhatIsWrongWithAnArgument) {
  expect(
      {{"type", "{}", "text is required and is text; the call sent no arguments"},
       {"type", R"({"txt":"a","app":"b"})", "text is required and is text; the call sent app, txt"},
       {"type", R"({"text":5})", "text is text, not a number"},
       {"type", R"({"text":null})", "text is text, not null"},
       {"type", R"({"text":false})", "text is text, not true or false"},
       {"type", R"({"text":"a","target":{"element":"s3.e1"}})",
        "type takes no target: it goes to what has the keyboard. Nothing was sent; click the place first, or use "
        "set_value"},
       {"key", R"({"key":"a","element":"s3.e1"})",
        "key takes no element: it goes to what has the keyboard. Nothing was sent; click the place first, or use "
        "set_value"},
       {"key", R"({"key":"down","count":3})",
        "key takes no count: it presses once. Nothing was sent; call it as often as it is to be pressed, also in a "
        "batch"},
       {"click", R"({"element":"s3.e1","modifiers":["ctrl"]})",
        "click takes no modifiers: it holds no keys down. Nothing was pressed"},
       {"click", R"({"element":"s3.e1","count":2.5})", "count is a whole number"},
       {"click", R"({"element":"s3.e1","count":1e300})", "count is a whole number"},
       {"click", R"({"element":"s3.e1","count":"2"})", "count is a number"},
       {"scroll", R"({"element":"s3.e1","dy":"2"})", "dy is a number"},
       {"scroll", R"({"element":"s3.e1","direction":"down"})",
        "scroll needs dy or dx, in points; the call sent direction, element"},
       {"open_url", R"({"url":"example.com"})", "url needs a scheme, like https://"},
       {"menu", R"({"path":["File",1]})", "path is a list of menu titles"},
       {"menu", R"({"path":[]})", "path is a list of menu titles"},
       {"desktop", R"({"action":"up"})",
        "action is one of missionControl, appExpose, nextSpace, previousSpace, apps, showDesktop"},
       {"set_value", R"({"element":"e3","value":"a"})", R"(element is an id from observe, like s3.e17, or "focused")"},
       {"shell", R"({"command":"rm -r /a\u0000/b"})", "command holds a null character"},
       {"shell", R"({"command":" \n"})", "command is empty"},
       {"pull_file", R"({"path":"notes.txt"})", "path starts with / or ~/"},
       {"attach_file", R"({"paths":["/a","b"]})", "each path starts with / or ~/"},
       {"attach_file", R"({"paths":["/a"],"element":"s1.e2"})",
        "element is a plim browser id from observe, like b4.e12"}});
}

TEST(ToolArguments, FindTheTargetInEachFormThatAgentsUse) {
  constexpr std::string_view missing = R"(target is required: {"element": "s3.e17"}, or {"x", "y", "screenshot_id"})";
  std::string element = decoded("hover", R"({"target":{"element":"s3.e17"}})");
  EXPECT_NE(element.find("s3.e17"), std::string::npos);
  expect({{"hover", R"({"target":"s3.e17"})", element},
          {"hover", R"({"element":"s3.e17"})", element},
          {"hover", R"({"target":{"element":"s3.e17"},"element":"s1.e1"})", element},
          {"hover", "{}", missing},
          {"hover", R"({"x":1,"y":2,"screenshot_id":"p1"})", missing},
          {"drag", R"({"from":"s3.e1","element":"s3.e2"})",
           R"(to is required: {"element": "s3.e17"}, or {"x", "y", "screenshot_id"})"},
          {"hover", R"({"target":{}})", "target needs element, or x and y with screenshot_id"},
          {"hover", R"({"target":{"x":1,"y":2}})", "target needs the screenshot_id its x and y came from"},
          {"hover", R"({"target":"17"})", "target.element is an id from observe, like s3.e17"},
          {"drag", R"({"from":{"x":1,"y":2,"screenshot_id":"p1"},"to":{"x":1,"y":2,"screenshot_id":"p2"}})",
           "both points must come from one screenshot"}});
  std::string dragged = decoded("drag", R"({"from":"s3.e1","to":{"x":1,"y":2,"screenshot_id":"p2"}})");
  EXPECT_TRUE(dragged.ends_with(" in p2")) << dragged;
}

TEST(ToolArguments, ReadKeysAsPeopleWriteThem) {
  auto key = [](std::string_view arguments) {
    auto found = ToolArguments::decode(PlimCore::ActionName::key, *JSON::parse(arguments).object());
    return found.action.as<Action::Key>()->combo;
  };
  using Combo = PlimCore::KeyCombo;
  EXPECT_EQ(key(R"({"key":"cmd+s"})"), (Combo{"s", {"cmd"}}));
  EXPECT_EQ(key(R"({"key":"Cmd+Shift+A"})"), (Combo{"a", {"cmd", "shift"}}));
  EXPECT_EQ(key(R"({"key":"A"})"), (Combo{"a", {"shift"}}));
  EXPECT_EQ(key(R"({"key":"a","modifiers":["Option",3]})"), (Combo{"a", {"option"}}));
  EXPECT_EQ(key(R"({"key":"cmd+"})"), (Combo{"cmd", {}}));
  EXPECT_EQ(key(R"({"key":"+"})"), (Combo{"+", {}}.spelled()));
  EXPECT_EQ(key(R"({"key":"cmd++"})"), (Combo{"+", {"cmd"}}.spelled()));
  EXPECT_EQ(decoded("key", R"({"key":""})"), "key is empty");
}

TEST(ToolArguments, ReadAddressesAsBrowsersDo) {
  const auto found =
      ToolArguments::decode(PlimCore::ActionName::openUrl, *JSON::parse(R"({"url":" file:///a b/c\n"})").object());
  EXPECT_EQ(found.action.as<Action::OpenURL>()->url, "file:///a%20b/c");
}

TEST(ToolArguments, OpenAnAddressInTheTabThatIsNamedAsElsewhere) {
  for (const char* key : {"app", "bundle_id"}) {
    const auto found = ToolArguments::decode(PlimCore::ActionName::openUrl,
                                             {{"url", "https://example.com"}, {key, "plim.browser/m1"}});
    EXPECT_EQ(found.action.as<Action::OpenURL>()->bundleID, "plim.browser/m1");
  }
}

TEST(ToolArguments, ReadWindowCommands) {
  expect({{"window", R"({"window":-1,"command":"focus"})", "window is a window id"},
          {"window", R"({"window":4294967296,"command":"focus"})", "window is a window id"},
          {"window", R"({"window":7,"command":"Move"})", "Move is not a window command"},
          {"window", R"({"window":7,"command":"move","x":1})", "this command needs y"},
          {"window", R"({"window":7,"command":"move","x":"a","y":1})", "x is a number"}});
  auto moved = ToolArguments::decode(PlimCore::ActionName::window,
                                     *JSON::parse(R"({"window":7,"command":"move","x":1,"y":2})").object());
  EXPECT_EQ(moved.action, (Action{Action::Window{7, {PlimCore::WindowCommand::Move{1, 2}}}}));
}

TEST(ToolArguments, KeepSecretsOnlyByReference) {
  constexpr std::string_view secretRule =
      "secret is one {{secret:ID}} from a result, and nothing else; a key file on the computer goes as file";
  expect({{"keep_secret", R"({"name":"Dns","secret":"{{secret:a1}}"})", nameRule},
          {"keep_secret", R"({"name":"dns","secret":" {{secret:a1}}"})", secretRule},
          {"keep_secret", R"({"name":"dns","secret":"{{vault:dns}}"})", secretRule},
          {"keep_secret", R"({"name":"dns","secret":"{{secret:a1}}","file":"x"})", "pass secret or file, not both"},
          {"keep_secret", R"({"name":"dns","file":"x"})", "file starts with / or ~/"},
          {"keep_secret", R"({"name":"dns","secret":"{{secret:a1}}","remove":true})",
           "remove goes with file: the file to delete once kept"},
          {"answer_prompt", R"({"button":"OK","password":"hunter2"})",
           "password is only {{vault:name}} or {{secret:ID}}, never the value itself"},
          {"make_password", R"({"name":"git","account":"  "})",
           "account is the account you sign up as; leave it out for a value"},
          {"make_password", R"({"name":"git","account":"ann"})",
           "a sign-up's password needs site too: a login goes in only on its sites"}});
  auto made = ToolArguments::decode(PlimCore::ActionName::makePassword, {{"name", "git"}});
  EXPECT_EQ(made.action, (Action{Action::MakePassword{"git", 0, true, {}, {}, {}}}));
}

TEST(ToolArguments, GroupAndSwitchKeptNames) {
  expect({{"group_secrets", R"({"groups":["a"]})",
           R"(groups maps a group's name to item names, e.g. {"tavu": ["tavu-key-a"]})"},
          {"group_secrets", R"({"groups":{" ":["a"]}})", R"(" " is not a group's name)"},
          {"group_secrets", R"({"groups":{"tavu":[]}})", "groups.tavu is a list of item names"},
          {"group_secrets", R"({"leaving":{"tavu":["A"]}})", "leaving.tavu holds item names, as secrets lists them"},
          {"take_secrets", R"({"names":[]})", "names is a list of kept names, as `names` in secrets lists them"},
          {"set_key_names", R"({"key":5})", "on is true or false"},
          {"set_plain", R"({"names":["a"],"on":"false"})", "on is true or false"}});
  auto action = [](PlimCore::ActionName name, std::string_view arguments) {
    return ToolArguments::decode(name, *JSON::parse(arguments).object()).action;
  };
  EXPECT_EQ(action(PlimCore::ActionName::groupSecrets, R"({"groups":{"tavu  x":["b","a","b"],"tavu x":["c"]}})"),
            (Action{Action::GroupSecrets{{{"tavu x", {"b", "a", "c"}}}, {}}}));
  EXPECT_EQ(action(PlimCore::ActionName::giveBackSecrets, R"({"names":["b","a","b"]})"),
            (Action{Action::GiveBackSecrets{{"a", "b"}}}));
  EXPECT_EQ(action(PlimCore::ActionName::setPlain, R"({"names":["b"]})"), (Action{Action::SetPlain{{"b"}, true}}));
}
