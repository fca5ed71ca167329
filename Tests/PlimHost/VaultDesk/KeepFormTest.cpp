#include "PlimHost/VaultDesk/KeepForm.h"

#include <gmock/gmock.h>

using namespace plim_host;
using PlimProtocol::KeepLogin;
using PlimProtocol::KeepPlace;
using PlimProtocol::KeepValue;
using PlimWords::Lang;
using testing::HasSubstr;
using Kind = KeepTyped::Kind;

namespace {

struct KeepFormTest : testing::Test {
  KeepValue kept(const KeepForm& form, const KeepTyped& typed) {
    value = {};
    form.keeping(typed).run([](const Outcome&) {});
    return value;
  }
  KeepValue value;
  const KeepForm::Keep keep = [this](const KeepValue& given, const Reply&) { value = given; };
};

TEST_F(KeepFormTest, TellsWhatCanBeKept) {
  const auto form = KeepForm::ofNew({.id = "add", .title = "Add"}, {"taken"}, Lang::en, keep);
  const std::pair<KeepTyped, bool> cases[] = {
      {{.name = " Work-Mail ", .value = " x "}, true},
      {{.name = "work", .value = ""}, false},
      {{.name = "-work", .value = "x"}, false},
      {{.name = std::string(65, 'a'), .value = "x"}, false},
      {{.kind = Kind::note, .name = "work", .note = "x"}, true},
      {{.kind = Kind::note, .name = "work", .value = "x"}, false},
      {{.kind = Kind::login, .name = "work", .account = "me", .value = "x", .sites = "a.com, b.com c.com"}, true},
      {{.kind = Kind::login, .name = "work", .account = " ", .value = "x"}, false},
      {{.kind = Kind::login, .name = "work", .account = "me", .value = "x", .sites = "a.com, http://"}, false},
      {{.kind = Kind::login, .name = "work", .account = "me", .value = "x", .oneTime = "no secret!"}, false}};
  for (const auto& [typed, isReady] : cases) {
    EXPECT_EQ(form->hints(typed).isReady, isReady) << typed.name << " " << typed.sites << " " << typed.oneTime;
  }
  const KeepValue value = kept(*form, cases[0].first);
  EXPECT_EQ(value.name, "work-mail");
  EXPECT_EQ(value.value, " x ");
  EXPECT_FALSE(value.replace);
  EXPECT_FALSE(form->keeping({.name = "new", .value = "x"}).question);
  EXPECT_TRUE(form->keeping({.name = "Taken", .value = "x"}).question);
  EXPECT_TRUE(kept(*form, {.name = "Taken", .value = "x"}).replace);
}

/// What the form does not show, or leaves as it is, comes back unchanged.
TEST_F(KeepFormTest, ChangesOnlyWhatWasTyped) {
  const auto site = [](const char* address, bool only) { return KeepPlace{KeepPlace::Site{address, only}}; };
  const KeepPlace app{KeepPlace::App{"org.example.app"}};
  const auto form =
      KeepForm::ofLogin("mail", {"me", {app, site("a.com", true), site("b.com", false)}, true}, Lang::en, keep);
  KeepTyped typed = form->first;
  EXPECT_EQ(typed.thisHostOnly, std::nullopt);
  EXPECT_TRUE(form->hints(typed).isReady) << "the password stays";
  typed.sites += " c.com";
  KeepValue value = kept(*form, typed);
  EXPECT_EQ(value.login->places, (std::vector{site("a.com", true), site("b.com", false), site("c.com", false), app}));
  EXPECT_EQ(value.edit, true);
  EXPECT_EQ(value.oneTime, std::nullopt);

  typed.thisHostOnly = true;
  typed.dropsOneTime = true;
  value = kept(*form, typed);
  EXPECT_EQ(value.login->places[1], site("b.com", true));
  EXPECT_EQ(value.oneTime, "");

  const auto note = KeepForm::ofNote("door", "4711", Lang::en, keep);
  EXPECT_EQ(kept(*note, note->first), KeepValue()) << "nothing changed";
  typed = note->first;
  typed.note = "4712";
  EXPECT_EQ(kept(*note, typed).value, "4712");
}

}  // namespace
