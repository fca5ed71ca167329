#include <gmock/gmock.h>

#include <filesystem>

#include "Fakes/TestDesktop.h"
#include "PlimCore/Person/PromptDesk.h"
#include "PlimHost/Reader/AXPin.h"
#include "PlimHost/Reader/ElementActs.h"
#include "PlimHost/Reader/Focus.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/Prompts.h"
#include "PlimHost/Reader/SecretFrames.h"

using namespace plim_host;

namespace {

struct PlacesTest : TestDesktop {
  /// A dialog as the desktop shows it for a password.
  static TestApp prompt(std::vector<std::string> arguments) {
    std::filesystem::path program = std::filesystem::path(System::ownEnvironment()["HOME"]) / "ssh-askpass";
    std::error_code exists;
    std::filesystem::copy_file("/usr/bin/zenity", program, exists);
    return TestApp(program, std::move(arguments));
  }

  /// As if an agent's command had started all programs.
  AXReader::Services theirs() const {
    AXReader::Services services = reader.services();
    services.isAgents = [](pid_t) { return true; };
    return services;
  }
};

}  // namespace

TEST_F(PlacesTest, AnswersThePromptsOfThePersonAlone) {
  EXPECT_EQ(failure([&] { answer(reader, "OK", std::nullopt); }), "no prompt only the person answers is open");
  TestApp password = prompt({"--password"});
  bringToFront(password);
  std::vector<PlimCore::PersonPrompt> open;
  EXPECT_TRUE(eventually([&] { return (open = prompts(reader)).size() == 1 && open[0].buttons.size() == 2; }));
  EXPECT_TRUE(open[0].field);

  // Agents reach nothing in it.
  const bool isPlain =
      find(read(password).root, "AXTextField", "") != nullptr;  // GTK 4 hides that it is one while empty
  std::string field = id(password, isPlain ? "AXTextField" : "AXSecureTextField");
  EXPECT_TRUE(failure([&] { reader.live(field); }).find("a prompt only the person answers") != std::string::npos);
  EXPECT_TRUE(failure([&] { setValue(reader, "focused", "x"); }).find("a prompt only the person answers") !=
              std::string::npos);

  EXPECT_EQ(failure([&] { answer(reader, "ok", "x"); }),
            "no open prompt has the button \"ok\" and a password field; status lists them");
  PlimCore::PersonPrompt other = open[0];
  other.text += "!";
  EXPECT_FALSE(press(reader, "OK", std::nullopt, other));
  TestApp question = prompt({"--question", "--text=Sure?", "--ok-label=OK"});
  EXPECT_TRUE(eventually([&] {
    open = prompts(reader);
    return open.size() == 2 && !open[0].buttons.empty() && !open[1].buttons.empty();
  }));
  EXPECT_EQ(failure([&] { answer(reader, "OK", std::nullopt); }), "2 open prompts fit; answer them at the computer");
  answer(reader, "OK", "s3cret");
  EXPECT_EQ(password.process().wait(System::Limit::in(20)), (System::Exit{0}));
}

/// As ssh does after a wrong passphrase.
TEST_F(PlacesTest, APromptThatAsksTheSameAgainIsAnotherOne) {
  std::vector<PlimCore::PersonPrompt> open;
  const auto opens = [&](size_t count) {
    return eventually([&] {
      open = prompts(reader);
      return open.size() == count && std::ranges::all_of(open, [](const auto& it) { return it.buttons.size() == 2; });
    });
  };
  PlimCore::PromptDesk desk;
  TestApp first = prompt({"--password"});
  ASSERT_TRUE(opens(1));
  ASSERT_EQ(desk.read(open).size(), 1u);
  const int64_t ok = std::ranges::find(open[0].buttons, "OK") - open[0].buttons.begin();
  const auto pressed = desk.choose(1, ok);
  ASSERT_TRUE(pressed);

  TestApp second = prompt({"--password"});
  ASSERT_TRUE(opens(2));
  EXPECT_TRUE(press(reader, pressed->label, "wrong", pressed->prompt));
  EXPECT_EQ(first.process().wait(System::Limit::in(20)), (System::Exit{0}));
  ASSERT_TRUE(opens(1));
  const auto effects = desk.read(open);
  ASSERT_EQ(effects.size(), 1u);
  EXPECT_EQ(std::get<PlimCore::PromptDesk::Show>(effects[0]).card.buttons, open[0].buttons);
  EXPECT_TRUE(second.process().running());
}

TEST_F(PlacesTest, GivesNoValueToAPromptThatAnAgentPutUp) {
  TestApp password = prompt({"--password"});
  bringToFront(password);
  AXReader own(theirs());
  EXPECT_TRUE(eventually([&] { return prompts(own).size() == 1 && prompts(own)[0].buttons.size() == 2; }));
  EXPECT_TRUE(prompts(own)[0].isAgents);
  EXPECT_FALSE(prompts(reader)[0].isAgents);
  EXPECT_THAT(failure([&] { answer(own, "OK", "s3cret"); }), testing::HasSubstr("was started by a command"));
  EXPECT_TRUE(password.process().running());
}

TEST_F(PlacesTest, TellsWhatLiesUnderAPoint) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  auto frame = *reader.properties(id(app, "AXButton", "Ask"))->frame;
  AXPin::Found found = AXPin::at(reader, frame.center(), true);
  EXPECT_EQ(found.appName, "QtFields");
  EXPECT_EQ(found.window, "Qt Fields");
  ASSERT_TRUE(found.element);
  EXPECT_EQ(found.element->role, "AXButton");
  EXPECT_EQ(found.element->label, "Ask");
  EXPECT_EQ(found.element->path, (std::vector<std::string>{"AXWindow \"Qt Fields\"", "AXGroup"}));
  EXPECT_EQ(found.element->frame, (PlimCore::PinRect{frame.x, frame.y, frame.width, frame.height}));
  EXPECT_TRUE(AXPin::at(reader, frame.center(), false).element->path.empty());
  EXPECT_EQ(AXPin::at(reader, {5000, 5000}, true), AXPin::Found());
}

TEST_F(PlacesTest, FindsWhereSecretsShow) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  Desktop::Rectangle screen = windows->displays().front().frame;
  EXPECT_EQ(coversOf(reader, screen), Covers());
  std::string name = id(app, "AXTextField", "Name");
  setValue(reader, name, "한글 hunter2 tail");
  auto field = *reader.properties(name)->frame;
  const std::vector<Covers::Frame> frames = coversOf(reader, screen).secrets;
  ASSERT_EQ(frames.size(), 1u);
  EXPECT_GT(frames[0].x, field.x + 10) << "only the secret part";
  EXPECT_LT(frames[0].width, field.width / 2);
  Desktop::Rectangle elsewhere = {screen.right() - 5, screen.bottom() - 5, 5, 5};
  EXPECT_EQ(coversOf(reader, elsewhere), Covers());
  kill(app.pid(), SIGSTOP);
  const Desktop::Rectangle window = app.window().frame;
  const Covers covers = coversOf(reader, screen);
  EXPECT_THAT(covers.unchecked,
              testing::ElementsAre(PlimCore::AXNode::Rect{window.x, window.y, window.width, window.height}))
      << "nobody knows what else shows there";
  EXPECT_TRUE(covers.secrets.empty());
  kill(app.pid(), SIGCONT);
}

TEST_F(PlacesTest, TellsNothingOfWhatThePersonTypesIntoAPrompt) {
  TestApp entry = prompt({"--entry"});
  bringToFront(entry);
  const std::string field = id(entry, "AXTextField");
  keys({"t", "y", "p", "e", "d"});
  ASSERT_TRUE(eventually([&] { return value(field) == "typed"; }));
  EXPECT_EQ(settledFocus(reader, std::nullopt, std::nullopt)->element.value().value, std::nullopt);
  EXPECT_EQ(glance(reader, field)->target.value().value, std::nullopt);
  const auto frame = *reader.properties(field)->frame;
  EXPECT_THAT(coversOf(reader, windows->displays().front().frame).persons,
              testing::Contains(PlimCore::AXNode::Rect{frame.x, frame.y, frame.width, frame.height}));
}

TEST_F(PlacesTest, KnowsThePageOfAField) {
  TestApp browser =
      TestApp::chromium("data:text/html,<title>Shop</title><label>Mail <input id=mail autofocus></label>");
  bringToFront(browser);
  EXPECT_TRUE(eventually([&] { return find(readIfPossible({}).root, "AXTextField", "Mail") != nullptr; }));
  EXPECT_EQ(log.size(), 1u) << "asked once for its pages";
  EXPECT_TRUE(eventually([&] { return reader.read({}).otherWindows.empty(); }))
      << "what the browser hides is no window: " << testing::PrintToString(reader.read({}).otherWindows);
  std::string mail = id(browser, "AXTextField", "Mail");
  EXPECT_FALSE(place(reader, mail)) << "a page without an address is no place, and neither is its browser";
  std::string bar = id(browser, "AXTextField", "Address and search bar");
  EXPECT_EQ(place(reader, bar), PlimCore::SignInPlace::app("org.chromium.Chromium"));
  EXPECT_TRUE(eventually([&] { return focusedField(reader, "org.chromium.Chromium")->label == "Mail"; }));
  EXPECT_TRUE(focusedField(reader, std::nullopt)->page->starts_with("data:text/html"));

  AXReader own(theirs());
  FocusedField field = *focusedField(own, "org.chromium.Chromium");
  field.page = "https://bank.example";
  EXPECT_FALSE(field.place()) << "a browser that an agent started can take any server for the bank's";
  field.isAgents = false;
  EXPECT_TRUE(field.place());

  policy.agentAXMaxNodes = 30;
  reader.read({.search = "hunter2"});
  EXPECT_EQ(log.back(), "ax: page search \"{{secret:1}}\": 0 found");
}
