#include "PlimFill/Import/ExchangeFile.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Text/Coding.h"
#include "PlimVault/Keys/CryptoPasskeyKeys.h"

namespace PlimFill {
namespace {

using Base::JSON;
using testing::ElementsAre;

struct ExchangeFileTest : testing::Test {
  const PlimVault::CryptoPasskeyKeys keys;
  const std::string key = keys.make().key;
  const std::string kept = Base::base64URL(keys.pkcs8(key));
};

TEST_F(ExchangeFileTest, ReadsTheExchangeFormat) {
  const JSON credentials = JSON::Array{
      JSON{{"type", "basic-auth"},
           {"username", JSON{{"fieldType", "string"}, {"value", "me"}}},
           {"password", JSON{{"fieldType", "concealed-string"}, {"value", "pw"}}}},
      JSON{{"type", "totp"}, {"secret", "ME"}, {"digits", 8}, {"period", 60}, {"algorithm", "sha256"}},
      JSON{{"type", "note"}, {"content", JSON{{"value", "a note"}}}},
      JSON{{"type", "passkey"},
           {"credentialId", "aWQ"},
           {"rpId", "a.com"},
           {"username", "me"},
           {"userHandle", "dXM"},
           {"key", kept}},
      JSON{{"type", "passkey"}, {"rpId", "b.com"}, {"key", "AAAA"}},
      JSON{{"type", "wifi"}},
  };
  const JSON item{
      {"title", "A"}, {"scope", JSON{{"urls", JSON::Array{"https://a.com"}}}}, {"credentials", credentials}};
  const JSON file{{"exporterDisplayName", "Other"}, {"accounts", JSON::Array{JSON{{"items", JSON::Array{item}}}}}};
  const auto read = ExchangeFile::read(file.encoded());
  ASSERT_TRUE(read);
  EXPECT_EQ(read->from, "Other");
  EXPECT_THAT(read->items,
              ElementsAre(ExchangedItem{
                  .title = "A",
                  .sites = {"https://a.com"},
                  .logins = {{"me", "pw"}},
                  .codes = {{"a", PlimCore::OneTimeSecret::Algorithm::sha256, 8, 60, "", ""}},
                  .notes = {"a note"},
                  .passkeys = {{{"a.com", "me", {"id"}, {"us"}}, key}, {{"b.com", "", {}, {}}, std::nullopt}},
                  .others = {"wifi"}}));
}

TEST_F(ExchangeFileTest, ReadsBitwardensFiles) {
  const JSON login{{"username", "me"},
                   {"password", "pw"},
                   {"totp", "otpauth://totp/x?secret=ME&digits=7"},
                   {"uris", JSON::Array{JSON{{"uri", "https://a.com"}}}},
                   {"fido2Credentials", JSON::Array{JSON{{"credentialId", "6964-6964"},
                                                         {"rpId", "a.com"},
                                                         {"userName", "me"},
                                                         {"userHandle", "dXM"},
                                                         {"keyValue", kept}}}}};
  const JSON items = JSON::Array{JSON{{"type", 1},
                                      {"name", "A"},
                                      {"notes", "a note"},
                                      {"fields", JSON::Array{JSON{{"name", "PIN"}, {"value", "4711"}, {"type", 1}}}},
                                      {"passwordHistory", JSON::Array{JSON{{"password", "old"}}}},
                                      {"login", login}},
                                 JSON{{"type", 3}, {"name", "Card"}}};
  const auto read = ExchangeFile::read(JSON{{"encrypted", false}, {"items", items}}.encoded());
  ASSERT_TRUE(read);
  EXPECT_THAT(read->items,
              ElementsAre(ExchangedItem{.title = "A",
                                        .sites = {"https://a.com"},
                                        .logins = {{"me", "pw"}},
                                        .codes = {{"a", PlimCore::OneTimeSecret::Algorithm::sha1, 7, 30, "me", ""}},
                                        .notes = {"a note", "PIN: 4711"},
                                        .passkeys = {{{"a.com", "me", {"idid"}, {"us"}}, key}},
                                        .fields = {"passwordHistory"}},
                          ExchangedItem{.title = "Card", .others = {"card"}}));
  EXPECT_FALSE(ExchangeFile::read(JSON{{"encrypted", true}, {"items", items}}.encoded()));
}

TEST(ExchangeFile, LeavesOtherFilesAlone) {
  for (const char* file : {"", "name,password\n", "[]", "{}", "7"}) EXPECT_FALSE(ExchangeFile::read(file)) << file;
}

}  // namespace
}  // namespace PlimFill
