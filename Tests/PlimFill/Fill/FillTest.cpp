#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Text/Coding.h"
#include "PlimCore/Filter/RuleFilter.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimFill/Fill/AutoFillList.h"
#include "PlimFill/Fill/ChromeMessages.h"
#include "PlimFill/Fill/FillDesk.h"
#include "PlimFill/Passkeys/PasskeyHome.h"
#include "PlimVault/Keys/CryptoPasskeyKeys.h"
#include "PlimVault/Keys/DeviceCodes.h"
#include "System/Crypto/Digest.h"
#include "System/Crypto/P256.h"

namespace PlimFill {
namespace {

using PlimCore::KeptSecret;
using PlimCore::VaultItem;
using PlimCore::VaultValue;
using testing::ElementsAre;
using testing::StartsWith;

/// A signature in DER as its two numbers, 32 bytes each.
std::string numbersOf(std::string_view der) {
  std::string numbers;
  der.remove_prefix(2);
  for (int i = 0; i < 2; i++) {
    const auto size = static_cast<size_t>(der[1]);
    std::string number = std::string(32, '\0').append(der.substr(2, size));
    numbers += number.substr(number.size() - 32);
    der.remove_prefix(2 + size);
  }
  return numbers;
}

/// A vault with some of everything, and the real filter and keys over it.
struct FillTest : testing::Test {
  FillTest() {
    add("shop", "me", {"shop.example.com"}, {"pw"}, [](VaultItem& item) { item.collections = {"Work", "Home"}; });
    add("plain", "", {"http://example.com"}, {"nameless"});
    add("codes", "me", {"codes.com"}, {"", "JBSWY3DPEHPK3PXP"}, [](VaultItem& item) {
      item.hasPassword = false;
      item.hasOneTime = true;
    });
    add("app", "Bank", {}, {"pw"});
    VaultItem note = KeptSecret::value("item2").item;
    note.kind = PlimCore::VaultKind::note();
    store->keep("a text", note);
    store->keep("a value", KeptSecret::value("item10").item);
  }

  void add(const std::string& name, const std::string& account, const std::vector<std::string>& sites,
           const VaultValue& value, const std::function<void(VaultItem&)>& change = {}) {
    VaultItem item = KeptSecret::value(name).item;
    item.kind = PlimCore::VaultKind::login(account);
    for (const std::string& each : sites) {
      item.places.push_back(
          PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of(each), PlimCore::VaultSite::Match::site));
    }
    if (change) change(item);
    store->keep(value.stored(), item);
  }
  static std::vector<std::string> names(const std::vector<FillEntry>& entries) {
    std::vector<std::string> names;
    for (const FillEntry& each : entries) names.push_back(each.name);
    return names;
  }
  FillList list(const FillList::Asked& asked) {
    return FillList::of(store->items(), asked, {}, PlimCore::PublicSuffixes::standard());
  }
  /// The reply to an ask in its JSON form, as that.
  std::string answer(const std::string& ask) {
    const FillReply reply = desk.answer(Base::fromJSON<FillAsk>(Base::JSON::parse(ask)));
    const std::string json = Base::toJSON(reply).encoded();
    EXPECT_EQ(Base::fromJSON<FillReply>(Base::JSON::parse(json)), reply);
    return json;
  }

  const std::shared_ptr<PlimCore::MemoryStore> store = std::make_shared<PlimCore::MemoryStore>();
  PlimCore::Policy policy;
  PlimCore::RuleFilter filter{
      policy, {}, {.store = store, .seen = std::make_shared<PlimCore::SeenSecrets>(3), .code = PlimVault::codeNow}};
  const PlimVault::CryptoPasskeyKeys keys;
  const FillDesk desk{*store, filter, filter, keys};
};

TEST_F(FillTest, ListsWhatFitsAndTheRest) {
  const FillList passwords = list({.sites = {"no site!", "http://login.example.com"}});
  EXPECT_THAT(names(passwords.fit), ElementsAre("plain", "shop"));
  EXPECT_TRUE(passwords.fit[1].downgraded);
  EXPECT_THAT(names(passwords.rest), ElementsAre("app"));
  EXPECT_EQ(passwords.page, "http://login.example.com");
  EXPECT_EQ(passwords.host(), "login.example.com");
  EXPECT_THAT(names(list({.codes = true}).rest), ElementsAre("codes"));
  const FillList texts = FillList::texts(store->items());
  EXPECT_THAT(names(texts.rest), ElementsAre("item2", "item10"));
  EXPECT_TRUE(texts.rest[0].note);

  const FillList all = list({});
  EXPECT_THAT(names(all.rest), ElementsAre("app", "plain", "shop"));
  EXPECT_THAT(names(all.matching(" BÁNK ")), ElementsAre("app"));
  EXPECT_THAT(names(all.matching("shop.ex")), ElementsAre("shop"));
  EXPECT_THAT(names(all.matching("work")), ElementsAre("shop"));
  ASSERT_EQ(all.sections().size(), 2u);
  EXPECT_EQ(all.sections()[0].collection, "Work");
}

/// As an import brings it that knew no account.
TEST_F(FillTest, OffersAPasswordWithoutAnAccountAtItsSite) {
  PlimCore::VaultItem item = PlimCore::KeptSecret::value("router").item;
  item.places = {
      PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of("https://router.test"), PlimCore::VaultSite::Match::site)};
  store->keep("pw", item);
  EXPECT_THAT(names(list({.sites = {"https://router.test"}}).fit), ElementsAre("router"));
  EXPECT_THAT(names(list({.sites = {"https://other.test"}}).fit), ElementsAre());
  EXPECT_THAT(names(list({.sites = {"https://router.test"}, .codes = true}).fit), ElementsAre());
  EXPECT_THAT(answer(R"({"password":{"_0":"router"}})"), testing::HasSubstr(R"("account":"","password":"pw")"));
}

TEST_F(FillTest, TellsTheDesktopWhatToSuggest) {
  using AutoFillList::Identity;
  EXPECT_THAT(AutoFillList::identities(store->items()),
              ElementsAre(Identity{Identity::Kind::oneTimeCode, "codes.com", "codes", "codes"},
                          Identity{Identity::Kind::password, "example.com", "plain", "plain"},
                          Identity{Identity::Kind::password, "shop.example.com", "me", "shop"}));
}

TEST_F(FillTest, HandsValuesToThePerson) {
  EXPECT_EQ(answer(R"({"password":{"_0":"shop"}})"), R"({"password":{"account":"me","password":"pw"}})");
  EXPECT_EQ(answer(R"({"password":{"_0":"plain"}})"), R"({"password":{"account":"","password":"nameless"}})");
  EXPECT_EQ(answer(R"({"text":{"_0":"item2"},"other":1})"), R"({"text":{"_0":"a text"}})");
  EXPECT_EQ(answer(R"({"code":{"_0":"codes"}})").size(), std::string(R"({"code":{"_0":"123456"}})").size());
  EXPECT_THAT(answer(R"({"text":{"_0":"no name!"}})"), StartsWith(R"({"refused":)"));
  EXPECT_THAT(answer(R"({"password":{"_0":"none"}})"), StartsWith(R"({"refused":{"_0":"the vault has no )"));
  EXPECT_EQ(answer(R"({"entry":{"_0":"none"}})"), R"({"entry":{}})");
  EXPECT_THAT(answer(R"({"entry":{"_0":"shop"}})"), testing::HasSubstr(R"("places":["shop.example.com"])"));

  EXPECT_EQ(answer(R"({"addSite":{"_0":"shop","site":"no site"}})"), R"({"refused":{"_0":"not a site: no site"}})");
  EXPECT_EQ(answer(R"({"addSite":{"_0":"shop","site":"other.com"}})"), R"({"added":{}})");
  EXPECT_EQ(store->items().back().item.places.size(), 2u);
}

TEST_F(FillTest, ReadsOnlyWholeAsks) {
  const auto read = [](const char* ask) { return Base::fromJSON<FillAsk>(Base::JSON::parse(ask)); };
  EXPECT_FALSE(read(R"({"texts":{"x":1}})").needsOwner());
  EXPECT_TRUE(read(R"({"text":{"_0":"a"}})").needsOwner());
  for (const char* ask : {"{}", "[]", R"({"texts":true})", R"({"texts":null})", R"({"Text":{"_0":"a"}})",
                          R"({"text":{"_0":"a"},"code":{"_0":"a"}})", R"({"list":{"sites":[],"codes":true}})",
                          R"({"assert":{"_0":"a","credential":"YQ","clientDataHash":"YQ=="}})"}) {
    EXPECT_THROW(read(ask), Base::JSONError) << ask;
  }
}

/// As the browser's extension does it, from the page's question to a signature that the site can check.
TEST_F(FillTest, SignsAPageIn) {
  const std::string made = answer(R"({"register":{"_0":{"site":"example.com","user":"me","userHandle":"aA=="}}})");
  EXPECT_THAT(made, testing::HasSubstr(R"("name":"shop")"));
  const ChromeAsk ask{"get", "https://login.example.com", "Example.com", "-_8", {}};
  const FillReply listed = desk.answer(ask.listAsk().value());
  const FillList& list = std::get<FillReply::List>(listed.value).list;
  ASSERT_EQ(list.passkeys.size(), 1u);
  const ChromeAnswer answer = ChromeAnswer::of(desk.answer(ask.signAsk(list).value()));
  EXPECT_EQ(answer.refused, std::nullopt);
  EXPECT_EQ(Base::fromBase64URL(answer.clientData.value()),
            R"({"type":"webauthn.get","challenge":"-_8","origin":"https://login.example.com","crossOrigin":false})");

  // The site has the public key, which ends what it was told when the passkey was made.
  const FillReply registered = Base::fromJSON<FillReply>(Base::JSON::parse(made));
  const std::string& object = std::get<FillReply::Registration>(registered.value).registration.attestationObject.bytes;
  const std::string key = "\x04" + object.substr(object.size() - 67, 32) + object.substr(object.size() - 32);
  const std::string signed_ =
      *Base::fromBase64URL(*answer.authenticatorData) + System::sha256(*Base::fromBase64URL(*answer.clientData));
  EXPECT_TRUE(System::signedBy(key, numbersOf(*Base::fromBase64URL(*answer.signature)), signed_));
}

TEST_F(FillTest, SignsForNoOtherPage) {
  PasskeyHome::keep(*store, {"example.com", "me", {"id"}, {"h"}}, keys.make().key);
  const auto web = [&](const std::string& origin, const std::string& user) {
    return answer(R"({"web":{"_0":{"name":"shop","credential":"aWQ=","origin":")" + origin +
                  R"(","challenge":"","user":")" + user + R"("}}})");
  };
  EXPECT_THAT(web("https://a.example.com", "me"), StartsWith(R"({"assertion":)"));
  EXPECT_EQ(web("http://example.com", "me"),
            R"({"refused":{"_0":"not a page a passkey signs for: http://example.com"}})");
  EXPECT_EQ(web("https://Other.com", "me"), R"({"refused":{"_0":"shop's passkey is for example.com, not other.com"}})");
  EXPECT_EQ(web("https://example.com", "Me"), R"({"refused":{"_0":"shop's passkey is me's, not Me's"}})");

  const ChromeAsk good{"get", "https://example.com", "example.com", "YQ", {"aWQ"}};
  EXPECT_TRUE(good.listAsk());
  const auto with = [&](auto change) {
    ChromeAsk ask = good;
    change(ask);
    return ask.listAsk().has_value();
  };
  EXPECT_FALSE(with([](ChromeAsk& ask) { ask.kind = "create"; }));
  EXPECT_FALSE(with([](ChromeAsk& ask) { ask.origin = "example.com"; }));
  EXPECT_FALSE(with([](ChromeAsk& ask) { ask.origin = "https://badexample.com"; }));
  EXPECT_FALSE(with([](ChromeAsk& ask) { ask.rpId = ""; }));
  EXPECT_FALSE(with([](ChromeAsk& ask) { ask.challenge = "YQ=="; }));
  EXPECT_FALSE(with([](ChromeAsk& ask) { ask.allow.push_back("a b"); }));
  EXPECT_EQ(ChromeAnswer::of({FillReply::Added{}}).refused, "the vault answered something else");
  EXPECT_EQ(Base::toJSON(ChromeAnswer::nothing()).encoded(), R"({"none":true})");
}

TEST(NativeMessage, HasItsLengthInFront) {
  EXPECT_EQ(NativeMessage::frame("ab"), std::string("\x02\0\0\0ab", 6));
  EXPECT_EQ(NativeMessage::length(std::string("\x10\0\0\0", 4)), 16);
  EXPECT_EQ(NativeMessage::length("\xFF\xFF\xFF\xFF"), 4'294'967'295);
  EXPECT_EQ(NativeMessage::length("abc"), std::nullopt);
  EXPECT_EQ(NativeMessage::handsLine(R"({ "plimDo": 1})"), R"({ "plimDo": 1})");
  for (const char* message : {"42", "{}", "no JSON"}) {
    EXPECT_EQ(NativeMessage::handsLine(message), std::string(R"({"plimPointer":)") + message + "}");
  }
}

}  // namespace
}  // namespace PlimFill
