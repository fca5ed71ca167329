#include "PlimFill/Import/ImportFile.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimFill/Passkeys/WebPasskeySign.h"

namespace PlimFill {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::ThrowsMessage;
using Skip = ImportRead::Skip;

TEST(ImportFile, SplitsRows) {
  EXPECT_THAT(ImportFile::rows("\xEF\xBB\xBF"
                               "a,\"b,\"\"c\r\n\"x,d\"e\"\r\n\n\"\"\n,\rf"),
              ElementsAre(ElementsAre("a", "b,\"c\r\nx", "d\"e\""), ElementsAre("", ""), ElementsAre("f")));
  EXPECT_THAT(ImportFile::rows(""), IsEmpty());
  EXPECT_THAT(ImportFile::rows("\"open\n"), ElementsAre(ElementsAre("open\n")));
}

TEST(ImportFile, ReadsLoginsAndNotes) {
  const char* file =
      "Name,Login_URI,user name,Password,Password,OTPAuth,Notes,Type,colour\n"
      " Shop ,\"a.com, b.com c.com\",me , pw ,other,otpauth://x,,login,red\n"
      "\n"
      "Card,,,1,,,,CARD\n"
      "Nothing,a.com,me\n"
      "Note,,,,,,\" two\nlines \",SecureNote\n";
  const ImportRead read = ImportFile::read(file, {});
  EXPECT_THAT(read.entries,
              ElementsAre(ImportedEntry{"Shop", "me", " pw ", {"a.com", "b.com", "c.com"}, "otpauth://x", "", 1},
                          ImportedEntry{"Note", "", "", {}, "", "two\nlines", 4}));
  EXPECT_THAT(read.skipped, ElementsAre(Skip{2, Skip::OfKind{"card"}, ""}, Skip{3, Skip::Empty{}, ""}));
  EXPECT_THAT(read.columns, ElementsAre("Password", "colour")) << "somebody may miss them";
  EXPECT_EQ(read.source, (decltype(read.source){ImportRead::File{}}));
}

TEST(ImportFile, RefusesOthers) {
  PlimCore::Policy policy;
  policy.vaultImportFileMax = 2'097'152;
  policy.vaultItemsMax = 2;
  const std::pair<std::string, std::string> cases[] = {
      {std::string(2'097'153, 'x'), "파일이 2 MB보다 커요"},
      {"password\n\xFF", "UTF-8 글자 파일이 아니에요. 비밀번호 관리자에서 내보낸 CSV 파일을 골라 주세요"},
      {"title,url,username\na,b,c", "비밀번호나 메모 열이 없어요. 비밀번호 관리자에서 내보낸 CSV 파일인지 봐 주세요"},
      {"password\n1\n2\n3", "항목이 2개보다 많아요"},
  };
  for (const auto& [file, text] : cases) {
    try {
      ImportFile::read(file, policy);
      ADD_FAILURE() << text;
    } catch (const ImportFile::Refusal& refusal) {
      EXPECT_EQ(say(refusal.why, PlimWords::Lang::ko), text);
    }
  }
  EXPECT_THAT(ImportFile::read("note", policy).entries, IsEmpty());
}

TEST(WebPasskeySign, SignsForProtectedPagesAlone) {
  WebPasskeySign sign{"shop", {"id"}, "https://Example.COM:8443", {"\xFB\xFF"}, {}};
  EXPECT_EQ(sign.clientData(),
            R"({"type":"webauthn.get","challenge":"-_8","origin":"https://example.com:8443","crossOrigin":false})");
  EXPECT_EQ(Base::toJSON(sign).encoded(),
            R"({"challenge":"+/8=","credential":"aWQ=","name":"shop","origin":"https://Example.COM:8443"})");
  for (const char* origin : {"example.com", "http://example.com", ""}) {
    sign.origin = origin;
    EXPECT_EQ(sign.clientData(), std::nullopt) << origin;
  }
}

}  // namespace
}  // namespace PlimFill
