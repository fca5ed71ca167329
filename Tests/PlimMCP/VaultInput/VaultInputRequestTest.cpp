#include "PlimMCP/VaultInput/VaultInputRequest.h"

#include <gtest/gtest.h>

#include "PlimMCP/VaultInput/VaultInputGrant.h"

namespace PlimMCP {
namespace {

using Base::JSON;

/// The texts with the words that many cases share written out.
JSON written(std::string text) {
  for (const auto& [word, means] : {std::pair("CONTEXT", R"("expected":{"store_id":" s ","journal_id":"j"})"),
                                    {"ID", R"("request_id":"6F9619FF-8B86-D011-B42D-00C04FC964FF")"},
                                    {"VALUE", R"("name":"token","kind":"value","collections":[],"places":[])"}}) {
    const size_t at = text.find(word);
    if (at != text.npos) text.replace(at, std::string_view(word).size(), means);
  }
  return JSON::parse(text);
}

std::string read(const std::string& text) {
  try {
    const VaultInputRequest request = VaultInputRequest::parse(written(text));
    EXPECT_EQ(Base::fromJSON<VaultInputRequest>(Base::toJSON(request)), request) << text;
    return Base::toJSON(request)["operation"]->encoded();
  } catch (const VaultInputError& error) {
    return error.what();
  }
}

TEST(VaultInputRequestTest, TakesOnlyWhatItKnows) {
  const std::string context = R"({"journalID":"j","storeID":" s "})", id = "6f9619ff-8b86-d011-b42d-00c04fc964ff";
  const std::string start = R"({"v":1,"op":"request",CONTEXT,ID,"why":"w","change":{"mode":"create"},"item":)";
  const std::string made = R"({"request":{"_0":)" + context + R"(,"change":{"create":{"_0":)";
  const std::string bad = "bad_arguments";
  const auto login = [&](const std::string& account, const std::string& places) {
    return start + R"({"name":"l","kind":"login","collections":[],"agents":"all","places":[)" + places +
           R"(],"account_ref":")" + account + R"("}})";
  };
  const std::string site = R"({"site":"https://a.com","match":"site"})";
  for (const auto& [text, expected] : std::vector<std::pair<std::string, std::string>>{
           {R"({"v":1.0,"op":"context"})", R"({"context":{}})"},
           {R"({"v":2,"op":"context"})", bad},
           {R"({"v":"1","op":"context"})", bad},
           {R"({"v":1,"op":"context",CONTEXT})", bad},
           {R"([])", bad},
           {R"({"v":1,"op":"status",CONTEXT,ID})", R"({"status":{"_0":)" + context + R"(,"id":")" + id + R"("}})"},
           {R"({"v":1,"op":"status",CONTEXT,ID,"why":"w"})", bad},
           {R"({"v":1,"op":"cancel",CONTEXT,"request_id":"6F9619FF8B86D011B42D00C04FC964FF"})", bad},
           {R"({"v":1,"op":"cancel","expected":{"store_id":" ","journal_id":"j"},ID})", bad},
           {R"({"v":1,"op":"forget",CONTEXT,ID})", bad},
           {R"({"v":1,"op":"inspect",CONTEXT,"name":"Token"})", bad},
           {R"({"v":1,"op":"inspect",CONTEXT,"name":"token"})",
            R"({"inspect":{"_0":)" + context + R"(,"name":"token"}})"},
           {start + R"({VALUE,"agents":"all"}})",
            made + R"({"agents":"all","collections":[],"kind":"value","name":"token","places":[]}}},"id":")" + id +
                R"(","why":"w"}})"},
           {start + R"({VALUE,"agents":"none"}})", bad},
           {start + R"({VALUE,"agents":"all","account_ref":"{{vault:a}}"}})", bad},
           {start + R"({VALUE}})", bad},
           {login("{{vault:a}}", site),
            made + R"({"agents":"all","collections":[],"kind":"login","name":"l","places":[{"match":"site","site":)" +
                R"("https://a.com"}]},"accountRef":"{{vault:a}}"}},"id":")" + id + R"(","why":"w"}})"},
           {login("{{vault:a}}", ""), bad},
           {login(" {{vault:a}}", site), bad},
           {login("{{account:a}}", site), bad},
           {login("{{vault:a}}{{vault:b}}", site), bad},
           {R"({"v":1,"op":"request",CONTEXT,ID,"why":"\n","change":{"mode":"create"},"item":{VALUE,"agents":"all"}})",
            bad},
           {R"({"v":1,"op":"request",CONTEXT,ID,"why":")" + std::string(10'001, 'w') +
                R"(","change":{"mode":"create"},"item":{VALUE,"agents":"all"}})",
            bad},
           {R"({"v":1,"op":"request",CONTEXT,ID,"why":"w","change":{"mode":"replace","revision":"r"},"item":)"
            R"({"name":"a"}})",
            R"({"request":{"_0":)" + context + R"(,"change":{"replace":{"name":"a","revision":"r"}},"id":")" + id +
                R"(","why":"w"}})"},
       }) {
    EXPECT_EQ(read(text), expected) << text;
  }
}

TEST(VaultInputScopeTest, IsTheSameHoweverItIsWritten) {
  const auto read = [](const std::string& lists) -> std::string {
    try {
      const JSON json = JSON::parse(R"({"name":"a","kind":"value","agents":"local",)" + lists + "}");
      const auto scope = Base::fromJSON<VaultInputScope>(json);
      EXPECT_EQ(Base::fromJSON<VaultInputScope>(Base::toJSON(scope)), scope);
      std::string text;
      for (const std::string& each : scope.collections) text += each + ";";
      for (const PlimCore::VaultPlace& each : scope.places) text += VaultInputScope::sortKey(each) + ";";
      return text;
    } catch (const Base::JSONError&) {
      return "bad";
    }
  };
  const auto places = [&](const std::string& list) { return read(R"("collections":[],"places":[)" + list + "]"); };
  EXPECT_EQ(read(R"("collections":["Work","My Home"],"places":[])"), "My Home;Work;");
  for (const char* each : {R"("a","a")", R"(" a")", R"("a  b")", R"("")", "1"}) {
    EXPECT_EQ(read(R"("places":[],"collections":[)" + std::string(each) + "]"), "bad") << each;
  }
  EXPECT_EQ(places(R"({"site":"https://a.com","match":"site"},{"site":"https://a.com","match":"host"},{"app":"x.y"})"),
            "app:x.y;site:https://a.com:host;site:https://a.com:site;");
  for (const char* each : {R"({"app":"x"})", R"({"app":"x.y","match":"site"})", R"({"app":1})",
                           R"({"site":"a.com","match":"site"})", R"({"site":"https://a.com/","match":"site"})",
                           R"({"site":"https://a.com:443","match":"site"})", R"({"app":"x.y"},{"app":"x.y"})"}) {
    EXPECT_EQ(places(each), "bad") << each;
  }
}

TEST(VaultInputGrantTest, IsReadAsStrictlyAsARequest) {
  const auto reads = [](const std::string& text) {
    try {
      const auto grant = Base::fromJSON<VaultInputGrant>(written(text));
      return Base::fromJSON<VaultInputGrant>(Base::toJSON(grant)) == grant;
    } catch (const Base::JSONError&) {
      return false;
    }
  };
  const std::string login = R"({"name":"l","kind":"login","collections":[],"places":[],"agents":"all"})";
  EXPECT_TRUE(reads(R"({"v":1,"store_id":"s","mode":"create","item":{VALUE,"agents":"all"}})"));
  EXPECT_TRUE(reads(R"({"v":1,"store_id":"s","mode":"replace","item":)" + login + "}"));
  EXPECT_FALSE(reads(R"({"v":1,"store_id":"s","mode":"create","item":)" + login + "}"));
  EXPECT_FALSE(reads(R"({"v":2,"store_id":"s","mode":"create","item":{VALUE,"agents":"all"}})"));
  EXPECT_FALSE(reads(R"({"v":1,"store_id":" ","mode":"create","item":{VALUE,"agents":"all"}})"));
  EXPECT_FALSE(reads(R"({"v":1,"store_id":"s","mode":"update","item":{VALUE,"agents":"all"}})"));
}

}  // namespace
}  // namespace PlimMCP
