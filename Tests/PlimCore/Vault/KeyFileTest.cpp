#include "PlimCore/Vault/KeyFile.h"

#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"

namespace PlimCore {
namespace {

using namespace std::string_literals;

TEST(KeyFile, KeepsTextAsItIs) {
  const Policy policy;
  EXPECT_EQ(KeyFile::text("  key\n", policy), "  key\n");
  EXPECT_EQ(KeyFile::text(std::string(16384, 'a'), policy).size(), 16384u);
  struct Case {
    std::string bytes;
    const char* why;
  };
  const Case cases[] = {
      {"", "the file is empty"},
      {" \n\u00a0", "the file is empty"},
      {std::string(16385, 'a'), "the file is over 16384 bytes, larger than a key file"},
      {"a\0b"s, "the file is not text (a binary key such as .p12 cannot be kept as a value)"},
      {"\x30\x82\xff", "the file is not text (a binary key such as .p12 cannot be kept as a value)"},
  };
  for (const Case& each : cases) {
    try {
      KeyFile::text(each.bytes, policy);
      ADD_FAILURE() << each.why;
    } catch (const KeyFile::NotKept& error) {
      EXPECT_STREQ(error.what(), each.why);
    }
  }
}

TEST(KeyFile, KnowsPrivateKeys) {
  auto line = [](const std::string& kind) { return "-----BEGIN " + kind + "-----\n"; };
  for (const char* kind : {"PRIVATE KEY", "RSA PRIVATE KEY", "ENCRYPTED PRIVATE KEY", "OPENSSH PRIVATE KEY"}) {
    EXPECT_TRUE(KeyFile::isKey("# mine\n" + line(kind))) << kind;
  }
  for (const char* kind : {"CERTIFICATE", "PUBLIC KEY", "my PRIVATE KEY"}) {
    EXPECT_FALSE(KeyFile::isKey(line(kind))) << kind;
  }
  EXPECT_TRUE(KeyFile::isKey(" {\"private_key\": \"x\"}\n"));
  for (const char* other :
       {"{\"private_key\":\"\"}", "{\"private_key\":1}", "[{\"private_key\":\"x\"}]", "{", "PRIVATE KEY"}) {
    EXPECT_FALSE(KeyFile::isKey(other)) << other;
  }
}

}  // namespace
}  // namespace PlimCore
