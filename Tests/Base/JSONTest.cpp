#include "Base/JSON/JSON.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Base/JSON/Record.h"
#include "Base/Text/Text.h"

using namespace Base;

TEST(JSON, WritesWhatItReads) {
  struct Case {
    std::string_view in, out;
  };
  for (const Case& c : std::initializer_list<Case>{
           {" 5.0 ", "5"},
           {"-0", "0"},
           {"2.5", "2.5"},
           {"999999999999999", "999999999999999"},
           {"1000000000000000", "1e+15"},
           {"123456789012345678901234567890", "1.2345678901234568e+29"},
           {R"({"b":1,"a":"image\/png"})", R"({"a":"image/png","b":1})"},
           {R"("\u0001\n\ud83d\ude00\"")", "\"\\u0001\\n😀\\\"\""},
           {"[true,false,null,[],{}]", "[true,false,null,[],{}]"},
           {R"({"a":1,"a":2})", R"({"a":2})"},
       }) {
    EXPECT_EQ(JSON::parse(c.in).encoded(), c.out);
  }
  EXPECT_EQ(JSON(JSON::Array{std::nan(""), INFINITY}).encoded(), "[null,null]");
}

TEST(JSON, RefusesWhatIsNone) {
  for (std::string wrong :
       {"",         " ",           "{",     "[1,]", "{\"a\"}", "01",         "1.",          "+1",
        "nul",      "nulll",       "'a'",   "\"a",  "[1] 2",   "1 2",        "\"a\" \"b\"", "true x",
        "\"\xFF\"", "\"\\ud800\"", "1e999", "-",    "[1 2]",   "{\"a\":1,}", "\"a\nb\""}) {
    EXPECT_THROW(JSON::parse(wrong), JSONError) << wrong;
  }
}

TEST(JSON, BoundsItsDepth) {
  auto nested = [](int levels) {
    return std::string(static_cast<size_t>(levels), '[') + std::string(static_cast<size_t>(levels), ']');
  };
  EXPECT_EQ(JSON::parse(nested(512)).encoded(), nested(512));
  EXPECT_THROW(JSON::parse(nested(513)), JSONError);
  EXPECT_THROW(JSON::parse(std::string(4 << 20, '[')), JSONError);
}

TEST(JSON, ReadsManyMembersInAnyOrder) {
  std::string text = "{";
  for (int key = 199999; key >= 100000; key--) text += "\"" + std::to_string(key) + "\":0,";
  JSON many = JSON::parse(text + R"("150000":1,"150000":2})");
  EXPECT_EQ(many.object()->size(), 100000u);
  EXPECT_EQ(many["150000"]->number(), 2) << "the last of a key counts";
}

TEST(JSON, ComparesByContent) {
  EXPECT_EQ(JSON(0), JSON(-0.0));
  EXPECT_FALSE(JSON(std::nan("")) == JSON(std::nan("")));
  EXPECT_FALSE(JSON(1) == JSON("1"));
  EXPECT_FALSE(JSON(1) == JSON(true));
  EXPECT_EQ(JSON("한"), JSON("\u1112\u1161\u11AB"));
  EXPECT_EQ(JSON::parse(R"({"a":1,"b":[2]})"), (JSON{{"b", JSON::Array{2}}, {"a", 1}}));
}

TEST(JSON, MapsTextsButNotThoseUnderKeptKeys) {
  JSON value = JSON::parse(R"({"id":"a","name":"b","list":["c"],"inner":{"id":"d","x":"e"},"deep":{"id":["f"]}})");
  EXPECT_EQ(value.mappingStrings({"id"}, [](const std::string& text) { return upper(text); }).encoded(),
            R"({"deep":{"id":["F"]},"id":"a","inner":{"id":"d","x":"E"},"list":["C"],"name":"B"})");
}

namespace {

enum class Door { local, remote };
constexpr auto textsOf(Door) { return texts<Door>({{Door::local, "mcp"}, {Door::remote, "remote"}}); }

struct Step {
  std::string what;
  std::optional<int> ms;
  std::vector<Door> doors;
  uint64_t id = 0;
  Date at;
  Data bytes;
  bool operator==(const Step&) const = default;
};
BASE_JSON(Step);
BASE_FIELDS(Step) {
  field("what", it.what);
  field("ms", it.ms);
  field("doors", it.doors, mayBeMissing);
  field("id", it.id);
  field("at", it.at);
  field("bytes", it.bytes);
}

struct Click {
  int count = 0;
  bool operator==(const Click&) const = default;
};
BASE_JSON(Click);
BASE_FIELDS(Click) { field("_0", it.count); }
struct Close {
  bool operator==(const Close&) const = default;
};
struct Action {
  std::variant<Click, Close> value;
  bool operator==(const Action&) const = default;
};
BASE_JSON(Action);
BASE_CASES(Action, "click", "close")

template <class T>
std::string failure(std::string_view json) {
  try {
    fromJSON<T>(JSON::parse(json));
  } catch (const JSONError& error) {
    return error.what();
  }
  return "read";
}

}  // namespace

TEST(Record, ReadsBackWhatItWrites) {
  Step step{"wait", std::nullopt, {Door::local, Door::remote}, 18446744073709551615u, Date{978307201.5}, {"\x01\x02"}};
  std::string text = toJSON(step).encoded({.exactWholes = true});
  EXPECT_EQ(text, R"({"at":1.5,"bytes":"AQI=","doors":["mcp","remote"],"id":18446744073709551615,"what":"wait"})");
  EXPECT_EQ(fromJSON<Step>(JSON::parse(text)), step);
  EXPECT_EQ(toJSON(Action{Close()}).encoded(), R"({"close":{}})");
  EXPECT_EQ(fromJSON<Action>(JSON::parse(R"({"click":{"_0":2}})")), Action{Click{2}});
}

TEST(Record, SaysWhereItCouldNotBeRead) {
  EXPECT_EQ(failure<Step>(R"({"what":"w","doors":["mcp","local"]})"),
            "doors: 1: \"local\" is not one of the known values");
  EXPECT_EQ(failure<Step>(R"({"ms":1})"), "\"what\" is missing");
  EXPECT_EQ(failure<Step>(R"({"what":"w","ms":2147483648})"), "ms: the number 2147483648 does not fit");
  EXPECT_EQ(failure<Step>(R"({"what":"w","ms":1.5})"), "ms: the number 1.5 does not fit");
  EXPECT_EQ(failure<Step>(R"({"what":1})"), "what: expected text, found a number");
  EXPECT_EQ(failure<Action>(R"({"click":{"_0":1},"close":{}})"), "Invalid number of keys found, expected one.");
  EXPECT_EQ(failure<Action>(R"({"open":{}})"), "Invalid number of keys found, expected one.");
  EXPECT_EQ(failure<Action>(R"({"close":true})"), "close: expected an object, found true or false");
}
