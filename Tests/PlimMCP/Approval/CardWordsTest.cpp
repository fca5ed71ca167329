#include "PlimMCP/Approval/CardWords.h"

#include <gtest/gtest.h>

#include "Fakes/PlainFilter.h"
#include "PlimCore/Admission/Approvals.h"

namespace PlimMCP {
namespace {

using PlimCore::Action;
using PlimCore::Actor;
using PlimCore::AgentDoor;
using PlimWords::Lang;

const Actor local = Actor::agent(AgentDoor::local, "Claude");

std::string said(const PhoneCard& card, Lang lang) { return say(card.text, lang); }

struct Case {
  Action action;
  const char* korean;
  const char* english;
  const char* englishNote = "";
};

/// What the person reads about every kind of step.
const Case cases[] = {
    {{Action::Shell{"ls -la"}},
     "에이전트가 이 명령을 실행하려고 해요.\nls -la",
     "The agent wants to run this command.\nls -la"},
    {{Action::Shell{"curl {{vault:key}}"}},
     "에이전트가 이 명령을 실행하려고 해요.\ncurl {{vault:key}}",
     "The agent wants to run this command.\ncurl {{vault:key}}",
     "Hidden values are put in on the computer just before it runs. Neither the agent nor this phone sees them. A "
     "command "
     "that uses a hidden value is asked every time. The agent reads what the command writes: decline one that could "
     "write the value in other letters."},
    {{Action::KeepSecret{"{{secret:1}}", "key", "work"}},
     "에이전트가 화면에서 가린 값을 비밀 금고에 key(으)로 넣으려고 해요. 모음은 work이에요.",
     "The agent wants to keep a value hidden on screen in the vault as key. Its group is work.",
     "The value stays in this computer's keychain, and agents use it by name only. You're asked again each time it's "
     "used."},
    {{Action::KeepFile{"/a/b", "key", true, {}}},
     "에이전트가 이 컴퓨터의 파일 내용을 비밀 금고에 key(으)로 넣으려고 해요.\n/a/b",
     "The agent wants to keep a file's content from this computer in the vault as key.\n/a/b",
     "This computer reads the file into its keychain, and the agent never sees it. Then the file is deleted."},
    {{Action::MakePassword{"key", 20, true, "ann", "https://a.com/x", {}}},
     "에이전트가 a.com에 쓸 새 암호를 만들어 비밀 금고에 key(으)로 넣으려고 해요.",
     "The agent wants to make a new password for a.com and keep it in the vault as key.",
     "This computer makes the password, and the agent never sees it. If the name is kept already, its current password "
     "stays "
     "as an earlier one."},
    {{Action::MakePassword{.name = "key", .length = 20, .symbols = true, .previous = true}},
     "에이전트가 비밀 금고의 key을(를) 바로 전 암호로 되돌리려고 해요.",
     "The agent wants to put the password before back for key in the vault.",
     "This is needed when a site refused the new password. The present one stays as an earlier one, and the agent sees "
     "neither."},
    {{Action::MakePassword{"key", 20, true, {}, {}, {}}},
     "에이전트가 새 암호를 만들어 비밀 금고에 key(으)로 넣으려고 해요.",
     "The agent wants to make a new password and keep it in the vault as key.",
     "This computer makes the password, and the agent never sees it. If the name is kept already, its current password "
     "stays "
     "as an earlier one."},
    {{Action::GroupSecrets{{{"b", {"x", "y"}}, {"a", {"x"}}}, {{"old", {"z"}}}}},
     "에이전트가 비밀 금고 항목 3개의 모음을 바꾸려고 해요.\na (1): x\nb (2): x, y\n−old (1): z",
     "The agent wants to move 3 vault items into groups.\na (1): x\nb (2): x, y\n−old (1): z",
     "The values stay as they are, and items can be moved to another group any time."},
    {{Action::ForgetSecret{"key"}},
     "에이전트가 비밀 금고에서 key을(를) 지우려고 해요.",
     "The agent wants to delete key from the vault.",
     "The value is deleted too, for good. Only an item the agent's key put in or took can be deleted."},
    {{Action::TakeSecrets{{{"x", {"a", "b"}}, {"y", {}}}}},
     "에이전트가 비밀 금고 항목 2개를 이 에이전트 키의 것으로 맡으려고 해요.\nx (a, b)\ny",
     "The agent wants this agent's key to take over 2 vault items.\nx (a, b)\ny",
     "Only these names open, not their whole groups. The key can then use them (each use asks again), replace and "
     "delete them. It never sees a value. Cut them off again any time in the key's settings."},
    {{Action::SetKeyNames{"k1", "Claude", true}},
     "에이전트가 에이전트 키 Claude (k1)의 ‘모든 이름 보기’를 켜려고 해요.",
     "The agent wants to switch on see-every-name for the agent key Claude (k1).",
     "With it on, the key sees the name, kind, group and keeping time of every item an agent may use. It sees no "
     "value, "
     "account or place, and what it may use stays the same. Switch it off any time in the keys list."},
    {{Action::SetKeyNames{"k1", "Claude", false}},
     "에이전트가 에이전트 키 Claude (k1)의 ‘모든 이름 보기’를 끄려고 해요.",
     "The agent wants to switch off see-every-name for the agent key Claude (k1).",
     "With it off, the key sees only the names of the items it may use."},
    {{Action::SetPlain{{"x", "y"}, true}},
     "에이전트가 비밀 금고의 2개 값이 비밀이 아니라고 하려고 해요.\nx, y",
     "The agent wants to say 2 vault values are no secret.\nx, y",
     "If you allow it, the vault stops hiding these values on screen and in command output, and agents read them as "
     "they "
     "are. Decline if one is a secret. You can hide them again from the vault any time."},
    {{Action::SetPlain{{"x"}, false}},
     "에이전트가 비밀 금고의 1개 값을 다시 가리려고 해요.\nx",
     "The agent wants to hide 1 vault values again.\nx",
     "The values stay as they are, and the vault hides them everywhere again."},
    {{Action::AnswerPrompt{"OK", "{{vault:login}}"}},
     "에이전트가 보안 창에 비밀 금고의 login을(를) 넣고 ‘OK’을(를) 누르려고 해요.",
     "The agent wants to put login from the vault into a security prompt and press ‘OK’.",
     "If you allow it, plim puts the value into that open prompt's password field and presses the button. Neither the "
     "agent nor this phone sees the value. Deny it if you do not know the prompt."},
    {{Action::AnswerPrompt{"OK", "{{secret:1}}"}},
     "에이전트가 보안 창의 ‘OK’을(를) 누르려고 해요.",
     "The agent wants to press ‘OK’ on a security prompt.",
     "If you allow it, plim presses that open prompt's button. Deny it if you do not know the prompt."},
    {{Action::Type{"{{vault:a}} {{account:b}} {{secret:1}}"}},
     "에이전트가 비밀 금고의 a, {{account:b}}을(를) 사이트가 아닌 페이지에서 지금 선택된 칸에 넣으려고 해요.",
     "The agent wants to put a, {{account:b}} from the vault into the selected field of a page of no site.",
     "Hidden values are put in on the computer just before it runs. Neither the agent nor this phone sees them."},
    {{Action::SetClipboard{"{{secret:1}}"}},
     "에이전트가 가려진 값을 다른 프로그램도 읽을 수 있는 클립보드에 넣으려고 해요.",
     "The agent wants to put a hidden value on the clipboard, where other programs can read it.",
     "Hidden values are put in on the computer just before it runs. Neither the agent nor this phone sees them."},
    {{Action::SetValue{"s1.e2", "{{secret:1}}"}},
     "에이전트가 가려진 값을 사이트가 아닌 페이지에서 에이전트가 고른 칸에 넣으려고 해요.",
     "The agent wants to put a hidden value into a field it chose in a page of no site.",
     "Hidden values are put in on the computer just before it runs. Neither the agent nor this phone sees them."},
    {{Action::QuitApp{"org.editor"}},
     "에이전트가 org.editor 앱을 종료하려고 해요.",
     "The agent wants to quit the app org.editor."},
    {{Action::PullFile{"/a"}},
     "에이전트가 이 컴퓨터의 파일을 가져가려고 해요.\n/a",
     "The agent wants to take a file from this computer.\n/a"},
    {{Action::PushFile{"/a"}},
     "에이전트가 이 컴퓨터에 파일을 놓으려고 해요.\n/a",
     "The agent wants to put a file on this computer.\n/a"},
    {{Action::AttachFile{{"/a", "/b"}, {}}},
     "에이전트가 이 컴퓨터의 파일을 사이트가 아닌 페이지에 올리려고 해요.\n/a\n/b",
     "The agent wants to upload a file from this computer to a page of no site.\n/a\n/b",
     "If you allow it, plim puts this file in that page's file field itself. The agent never reads the file."},
    {{Action::GiveBackSecrets{{"x"}}},
     "에이전트가 giveBackSecrets을(를) 하려고 해요.",
     "The agent wants to giveBackSecrets."},
    {{Action::Click{{PlimCore::Target::Point{1, 2}}, PlimCore::MouseButton::left, 1}},
     "에이전트가 click을(를) 하려고 해요.",
     "The agent wants to click."},
};

TEST(CardWords, SayWhatEachKindOfStepDoes) {
  for (const Case& each : cases) {
    PhoneCard card = CardWords::card(1, {each.action, local});
    EXPECT_EQ(said(card, Lang::ko), each.korean);
    EXPECT_EQ(said(card, Lang::en), each.english);
    EXPECT_EQ(card.note ? say(*card.note, Lang::en) : "", each.englishNote) << each.english;
  }
}

TEST(CardWords, NameTheAgentAndItsReasons) {
  CardStep step{{Action::QuitApp{"a%@b"}}, Actor::agent(AgentDoor::remote), "it %@ hangs"};
  EXPECT_EQ(said(CardWords::card(1, step), Lang::en),
            "The remote agent wants to quit the app a%@b.\nThe remote agent says: it %@ hangs");
  step.actor = Actor::human("phone");
  EXPECT_EQ(said(CardWords::card(1, step), Lang::ko),
            "에이전트가 a%@b 앱을 종료하려고 해요.\n에이전트 설명: it %@ hangs");
}

/// Whoever writes a shell's profile runs commands.
TEST(CardWords, WarnOfFilesThatRunByThemselves) {
  auto warns = [](const char* path) {
    const std::string text = said(CardWords::card(1, {{Action::PushFile{path}}, local}), Lang::en);
    return text.find("This computer may run a file in such a place by itself") != text.npos;
  };
  for (const char* path : {"~/.bashrc", "/home/ann/.config/fish/config.fish", "~/bin/ls", "~/a/../.profile"}) {
    EXPECT_TRUE(warns(path)) << path;
  }
  for (const char* path : {"~/Documents/letter.odt", "~/./notes.txt"}) EXPECT_FALSE(warns(path)) << path;
}

TEST(CardWords, ShowACommandInTheOrderInWhichItRuns) {
  const auto shown = [](const std::string& command) { return CardWords::straight(command); };
  EXPECT_EQ(shown("ls" + std::string(60, '\n') + "  rm x"), "ls\n\n  rm x") << "nothing is out of sight";
  EXPECT_EQ(shown("ls" + std::string(400, '\t') + "; rm x"), "ls" + std::string(8, '\t') + "; rm x");
  std::string blanks;
  for (int i = 0; i < 500; i++) blanks += "\u3000\n\u2028";
  EXPECT_LT(shown("ls" + blanks + "; rm x").size(), 220u);
  const std::string script = "if a; then\r\n\tb\n\nfi";
  EXPECT_EQ(shown(script), "if a; then\n\tb\n\nfi");
  const CardStep step{{Action::Shell{"echo \u202Eab\u2066 가"}}, local, "tidy\u202D"};
  PhoneCard card = CardWords::card(1, step);
  CardWords::straighten(card);
  EXPECT_EQ(said(card, Lang::en),
            "The agent wants to run this command.\nThe agent says: tidy\\u{202d}\necho \\u{202e}ab\\u{2066} 가");
  EXPECT_EQ(card.command, "echo \\u{202e}ab\\u{2066} 가");
}

TEST(CardWords, TellWhichKeysGoWhere) {
  const auto at = PlimCore::SignInPlace::app("org.editor");
  CardStep step{{Action::Key{{"q", {"cmd", "shift"}}}}, local, {}, at};
  EXPECT_EQ(said(CardWords::card(1, step), Lang::en), "The agent wants to quit the app org.editor.\ncmd+shift+q");
  step.action = {Action::Menu{{"File", "Quit"}}};
  EXPECT_EQ(said(CardWords::card(1, step), Lang::en), "The agent wants to quit the app org.editor.\nFile > Quit");
  step.action = {Action::Window{7, {PlimCore::WindowCommand::Close()}}};
  EXPECT_EQ(said(CardWords::card(1, step), Lang::en), "The agent wants to quit the app org.editor.");
}

TEST(CardWords, OfferWhatTheStepAllows) {
  struct Offer {
    Action action;
    size_t buttons;
    bool byRule;
    std::vector<int64_t> vault;
  };
  const Offer offers[] = {
      {{Action::Shell{"ls -la"}}, 3, true, {}},
      {{Action::Shell{"ls | wc"}}, 2, true, {}},
      {{Action::Shell{"echo $HOME"}}, 2, true, {}},
      {{Action::Shell{"echo {{secret:1}}"}}, 2, true, {}},
      {{Action::Shell{"ls \u202ea"}}, 2, true, {}},
      {{Action::Type{"{{totp:a}}"}}, 2, true, {1}},
      {{Action::MakePassword{"a", 20, true, {}, {}, {}}}, 2, true, {1}},
      {{Action::ForgetSecret{"a"}}, 2, false, {}},
  };
  for (const Offer& each : offers) {
    PhoneCard card = CardWords::card(1, {each.action, local});
    EXPECT_EQ(card.buttons.size(), each.buttons) << said(card, Lang::en);
    EXPECT_EQ(card.answers.size(), each.buttons);
    EXPECT_EQ(card.auto_.has_value(), each.byRule);
    EXPECT_EQ(card.vault, each.vault);
  }
}

TEST(CardWords, WarnOfValuesThatLeaveTheirPlace) {
  CardStep step{{Action::Shell{"echo {{vault:a}}"}}, local};
  step.leaving = {{"a", {"a.com", "b.com"}, false}, {"b", {}, true}};
  PhoneCard card = CardWords::card(1, step);
  EXPECT_EQ(
      said(card, Lang::en),
      "The agent wants to run this command.\necho {{vault:a}}\n"
      "a is kept for a.com, b.com, and this puts it into a shell command. If you allow it, it goes in this once.\n"
      "b is kept off limits to agents, and this uses it. If you allow it, it goes in this once.");
  EXPECT_FALSE(card.auto_) << "no rule gives away what is off limits";
  step.leaving.pop_back();
  EXPECT_EQ(CardWords::card(1, step).auto_->need, PlimCore::CardNeed::valueOut);
}

/// Where only secrets are asked about, `echo {{vault:a}} | rev` gave the agent the value.
TEST(CardWords, TellWhichStepsLetAHiddenValueOut) {
  const auto need = [](Action action, std::optional<PlimCore::SignInPlace> at = {}) {
    return CardWords::card(1, {std::move(action), local, {}, std::move(at)}).auto_->need;
  };
  using PlimCore::CardNeed;
  EXPECT_EQ(need({Action::Shell{"echo {{vault:a}} | rev"}}), CardNeed::valueOut);
  EXPECT_EQ(need({Action::Shell{"ls"}}), CardNeed::yes);
  const auto site = PlimCore::SignInPlace::page(*PlimCore::WebOrigin::of("a.com"));
  EXPECT_EQ(need({Action::Type{"{{secret:1}}"}}, site), CardNeed::valueOut);
  EXPECT_EQ(need({Action::Type{"{{secret:1}}"}}, PlimCore::SignInPlace::app("org.editor")), CardNeed::yes);
}

TEST(AgentCardText, IsOneShortLineWithoutSecrets) {
  PlainFilter filter(std::map<std::string, std::string>{{"hunter2", "{{secret:1}}"}});
  auto said = [&](std::string_view text) { return AgentCardText::said(text, filter, 20).value_or("none"); };
  EXPECT_EQ(said(" \n \r\n"), "none");
  EXPECT_EQ(said("a\nb\r\n\nc  d "), "a b c  d");
  EXPECT_EQ(said("with hunter2"), "with {{secret:1}}");
  EXPECT_EQ(said("가나다라마바사아자차가나다라마바사아자차"), "가나다라마바사아자차가나다라마바사아자차");
  EXPECT_EQ(said("가나다라마바사아자차가나다라마바사아자차가"), "가나다라마바사아자차가나다라마바사아자차…");
}

}  // namespace

/// The agent had the value written; the person reads what will run with it.
TEST(CardWords, ShowWhatACommandsReferencesStandFor) {
  struct Filter : PlainFilter {
    std::optional<std::string> seenAs(const PlimCore::SecretRef& ref) const override {
      return ref.text == "1a" ? std::optional<std::string>("touch${IFS}FILE") : std::nullopt;
    }
  } filter;
  auto valueOn = [&](const Action& action) {
    PhoneCard card = CardWords::card(1, {action, local});
    const std::string text = said(card, Lang::en);
    CardWords::showSeen(card, action, filter);
    EXPECT_EQ(said(card, Lang::en), text) << "what the log and pushes have";
    return card.value;
  };
  EXPECT_EQ(valueOn({Action::Shell{"mysqldump shop | sh -c {{secret:1a}}"}}), "{{secret:1a}} = touch${IFS}FILE");
  EXPECT_EQ(valueOn({Action::Shell{"login {{vault:shop}}"}}), std::nullopt);
  EXPECT_EQ(valueOn({Action::Type{"{{secret:1a}}"}}), std::nullopt);
}

}  // namespace PlimMCP
