#include "plim-host/MenuBar/WelcomeShow.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Threads/Mailbox.h"
#include "Fakes/Eventually.h"
#include "Fakes/FakeSession.h"

using namespace plim_host;
using PlimCore::Action;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

struct WelcomeShowTest : testing::Test {
  WelcomeShowTest() {
    session.policy.welcomePage = "https://welcome.test/here?old=1";
    session.clock.hurries = true;
  }

  std::string address() {
    show.begin();
    const std::string page = opened.take().value();
    EXPECT_THAT(page, StartsWith("https://welcome.test/here?t="));
    return "plim://show?t=" + page.substr(page.find('=') + 1);
  }
  std::string typed() const {
    std::string text;
    for (const FakeSink::Performed& each : session.sink.performed()) {
      if (auto* type = each.action.as<Action::Type>()) text += type->text;
      if (auto* key = each.action.as<Action::Key>())
        text += key->combo.key == "return" ? "\n" : "<" + key->combo.key + ">";
    }
    return text;
  }

  FakeSession session;
  Base::Mailbox<std::string> opened, log;
  std::optional<std::string> editor = "notes";
  WelcomeShow show{{.policy = session.policy,
                    .core = session.core,
                    .clock = session.clock,
                    .editor = [this] { return editor; },
                    .browse = [this](const std::string& address) { opened.put(address); },
                    .door = [] { return std::optional<std::string>("https://door.test/mcp"); },
                    .log = [this](const std::string& line) { log.put(line); },
                    .lang = PlimWords::Lang::en}};
};

TEST_F(WelcomeShowTest, WritesTheNoteOnceForEachToken) {
  const std::string old = address(), right = address();
  for (const char* other : {"https://show?t=1", "plim://hide?t=1", "nonsense"}) show.opened(other);
  for (const std::string& wrong : {old, std::string("plim://show"), std::string("plim://show?t=")}) {
    show.opened(wrong);
    EXPECT_THAT(log.take().value(), HasSubstr("refused"));
  }
  show.opened(right);
  EXPECT_EQ(opened.take(), "https://welcome.test/here?step=claude&door=https%3A%2F%2Fdoor.test%2Fmcp");
  EXPECT_THAT(typed(), StartsWith("<n>Hello! plim wrote this note by itself.\n\nIf you were"));
  EXPECT_EQ(session.sink.performed().back().road, "notes");

  show.opened(right);
  EXPECT_THAT(log.take().value(), HasSubstr("refused"));
  const std::string late = address();
  session.clock.advance(session.policy.welcomeShowLife + 1);
  show.opened(late);
  EXPECT_THAT(log.take().value(), HasSubstr("refused"));
  EXPECT_EQ(log.takeNow(), std::nullopt);
}

TEST_F(WelcomeShowTest, BringsTheNotesBackWhenAnotherProgramComesForward) {
  int covered = 2;
  session.sink.onPerform = [&](const Action& action) {
    if (action.as<Action::Type>() && covered-- > 0) throw PlimCore::FocusChanged("notes", "mail", 0);
  };
  show.opened(address());
  EXPECT_THAT(opened.take().value(), testing::Not(HasSubstr("shown=no")));
  EXPECT_EQ(log.take(), "welcome show type: mail in front, not notes; asking it forward");
}

TEST_F(WelcomeShowTest, EndsUnfinishedWhenAStepIsNotAllowed) {
  session.core.stopAgents(true);
  show.opened(address());
  EXPECT_THAT(opened.take().value(), HasSubstr("step=claude&shown=no"));
  EXPECT_TRUE(session.sink.performed().empty()) << "nothing is written into whatever is open";

  session.core.stopAgents(false);
  editor.reset();
  show.opened(address());
  EXPECT_THAT(opened.take().value(), HasSubstr("shown=no"));
}

}  // namespace
