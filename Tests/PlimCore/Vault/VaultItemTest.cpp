#include <gtest/gtest.h>

#include "PlimCore/Shared/SignInPlace.h"
#include "PlimCore/Vault/VaultItem.h"

namespace PlimCore {
namespace {

VaultItem read(std::string_view json) { return Base::fromJSON<VaultItem>(Base::JSON::parse(json)); }
std::string write(const VaultItem& item) { return Base::toJSON(item).encoded(); }

TEST(WebOrigin, ReadsWhatPeopleType) {
  struct Case {
    const char* address;
    const char* text;  ///< empty where it is no web address
  };
  const Case cases[] = {
      {"  Shop.Example.COM. \n", "https://shop.example.com"},
      {"http://example.com:80/path?q=1", "http://example.com"},
      {"https://example.com:443", "https://example.com"},
      {"http://example.com:443", "http://example.com:443"},
      {"example.com:8443", "https://example.com:8443"},
      {"https://user@한국.example", "https://xn--3e0b707e.example"},
      {"http://[::1]:8080/", "http://[::1]:8080"},
      {"ftp://example.com", ""},
      {"exa mple.com", ""},
      {"my_host.example", ""},
      {"a%20b.example", ""},
      {"https://", ""},
      {"https://.", ""},
      {" ", ""},
  };
  for (const Case& each : cases) {
    std::optional<WebOrigin> origin = WebOrigin::of(each.address);
    EXPECT_EQ(origin ? origin->text() : "", each.text) << each.address;
  }
}

TEST(SignInPlace, ShowsTheSchemeOnlyWhereItMatters) {
  EXPECT_EQ(SignInPlace::page(*WebOrigin::of("example.com")).text(), "example.com");
  EXPECT_EQ(SignInPlace::page(*WebOrigin::of("example.com:8443")).text(), "https://example.com:8443");
  EXPECT_EQ(SignInPlace::page(*WebOrigin::of("http://example.com")).text(), "http://example.com");
  EXPECT_EQ(SignInPlace::app("org.example.Mail").text(), "org.example.Mail");
}

TEST(VaultPlace, KnowsBundleIDs) {
  for (const char* good : {"org.example", "org.example.My-App_2", "가.나"}) EXPECT_TRUE(VaultPlace::isBundleID(good));
  for (const char* bad : {"", "org", ".org", "org.", "org..example", "org.ex ample", "org.a/b"}) {
    EXPECT_FALSE(VaultPlace::isBundleID(bad)) << bad;
  }
  EXPECT_TRUE(VaultPlace::isBundleID("a." + std::string(253, 'b')));
  EXPECT_FALSE(VaultPlace::isBundleID("a." + std::string(254, 'b')));
}

TEST(VaultItem, WritesOnlyWhatIsSet) {
  VaultItem item = read(R"({"name":"api"})");
  EXPECT_TRUE(item.kind.isValue() && item.hasPassword && item.agents == VaultAgents::all);
  EXPECT_EQ(write(item), R"({"kind":"value","name":"api"})");

  const char* whole =
      R"({"account":"ann","agents":"local","collection":"Work","collections":["Work","Home"],"formerly":["old"],)"
      R"("hold":true,"kind":"login","name":"mail","oneTime":true,)"
      R"("passkeys":[{"account":"ann","credential":"AQI=","handle":"Aw==","rp":"example.com"}],"password":false,)"
      R"("places":[{"match":"host","site":"https://example.com"},{"app":"org.example.Mail"}],"plain":true,)"
      R"("refused":{"at":5,"by":"agent","site":"example.com"}})";
  EXPECT_EQ(write(read(whole)), whole);

  const char* passkey =
      R"({"account":"ann","credential":"AQI=","handle":"Aw==","kind":"passkey","name":"key","rp":"example.com"})";
  EXPECT_EQ(write(read(passkey)), passkey);
  EXPECT_EQ(read(passkey).signing().size(), 1u);
}

TEST(VaultItem, ReadsOldAndForeignData) {
  EXPECT_EQ(write(read(R"({"name":"a","kind":"wallet"})")), R"({"kind":"wallet","name":"a"})");
  EXPECT_EQ(read(R"({"name":"a","agents":"remote"})").agents, VaultAgents::none);
  EXPECT_FALSE(read(R"({"name":"a","plain":"yes"})").plain);
  EXPECT_EQ(read(R"({"name":"a","collection":"  My \n  things "})").collections, std::vector<std::string>{"My things"});
  EXPECT_EQ(read(R"({"name":"a","collection":"x","collections":["y"," y ",""]})").collections,
            std::vector<std::string>{"y"});
  EXPECT_EQ(read(R"({"name":"a","collection":"x","collections":7})").collections, std::vector<std::string>{"x"});
  EXPECT_EQ(read(R"({"name":"a","places":[{"site":"ftp://x"},{"app":"one"},{"site":"x.org"},5]})").places,
            std::vector{VaultPlace::site(*WebOrigin::of("x.org"), VaultSite::Match::site)});
  EXPECT_FALSE(read(R"({"name":"a","refused":{"site":"x"}})").refused);
  for (const char* bad : {R"({"name":"a","hold":"yes"})", R"({"name":"a","kind":"login"})", R"({"kind":"value"})",
                          R"({"name":"a","places":{}})", R"({"name":"a","kind":"passkey","account":"b"})"}) {
    EXPECT_THROW(read(bad), Base::JSONError) << bad;
  }
}

TEST(VaultItem, SaysWhoMayUseIt) {
  VaultItem login;
  login.kind = VaultKind::login("ann");
  login.agents = VaultAgents::local;
  EXPECT_TRUE(login.forAgents(AgentDoor::local));
  EXPECT_FALSE(login.forAgents(AgentDoor::remote));
  EXPECT_TRUE(login.hiddenByScope(AgentDoor::remote));
  login.hasPassword = false;  // only passkeys are left
  EXPECT_FALSE(login.forAgents(AgentDoor::local) || login.hiddenByScope(AgentDoor::remote) || login.fills());
  VaultItem note;
  note.kind = VaultKind::note();
  EXPECT_FALSE(note.forAgents(AgentDoor::local) || note.hiddenByScope(AgentDoor::local));
}

}  // namespace
}  // namespace PlimCore
