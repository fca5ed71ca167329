#include <gtest/gtest.h>

#include "Fakes/HostProgram.h"
#include "Fakes/RemoteAgent.h"
#include "Fakes/TestApp.h"
#include "PlimProtocol/Messages/PromptCards.h"
#include "PlimVault/Keychain/KeychainStore.h"

namespace {

using Base::JSON;
using PlimProtocol::MessageKind;

/// An agent elsewhere signs in to a program of this desktop with the login that the person picks on their phone.
TEST(PhoneSignIn, FillsInTheLoginThatWasPicked) {
  TestApp::install("/usr/bin/zenity");
  const Base::Path typed = Base::homeFolder() / "typed";
  TestApp dialog("sh", {"-c", "exec zenity --password --username --title 'Who are you' > " + typed.string()});
  dialog.window("Who are you");

  RemoteAgent agent({{}, {"ann", "ben", "cleo"}, false});
  HostProgram host(false, agent.door());
  host.logged("REMOTE door");
  std::string app;
  const JSON apps = agent.call("list_apps", JSON::Object());
  for (const JSON& each : *apps["apps"]->array()) {
    if (*each["pid"] == JSON(dialog.pid())) app = *each.textAt("bundle_id");
  }
  PlimVault::KeychainStore vault(std::make_shared<System::Keychain>(System::Keychain::standardFile()));
  for (const std::string name : {"ann", "ben", "cleo", "dora"}) {
    vault.keep("pass of " + name, {.name = name,
                                   .kind = PlimCore::VaultKind::login(name + "@a.com"),
                                   .places = {PlimCore::VaultPlace::app(app)}});
  }

  EXPECT_TRUE(eventually([&] {
    const JSON found = agent.call("find", {{"app", app}, {"role", "AXButton"}, {"text", "OK"}, {"wait", 10}});
    return found["matches"] && !found["matches"]->array()->empty();
  }));
  Phone phone;
  host.meet(phone);
  Base::Task person("person", [&] {
    const auto card = phone.nextJSON<PlimProtocol::PromptShown>(MessageKind::promptShown);
    ASSERT_TRUE(card);
    ASSERT_EQ(card->buttons.size(), 5u) << "dora is not the agent's";
    EXPECT_NE(card->buttons[3].find("ben@a.com"), std::string::npos) << card->buttons[3];
    phone.sendJSON(MessageKind::promptChoice, PlimProtocol::PromptChoice{card->id, 3, std::nullopt});
  });
  const JSON done = agent.call("sign_in", {{"app", app}});
  person.join();
  EXPECT_EQ(done.textAt("signed_in"), "ben") << done.encoded() << host.log();
  EXPECT_EQ(done.encoded().find("ben@a.com"), std::string::npos) << done.encoded();
  const JSON seen = agent.call("observe", {{"app", app}});
  EXPECT_EQ(seen.encoded().find("ben@a.com"), std::string::npos) << seen.encoded();
  agent.call("key", {{"app", app}, {"key", "return"}});
  EXPECT_TRUE(eventually([&] { return Base::readFile(typed) == "ben@a.com|pass of ben\n"; }))
      << Base::readFile(typed).value_or("nothing");
  EXPECT_EQ(host.log().find("pass of"), std::string::npos);
}

}  // namespace
