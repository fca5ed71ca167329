#include "PlimMCP/Calls/CallFile.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "Base/Random.h"
#include "PlimMCP/Calls/CallKeeper.h"

using namespace PlimMCP;
using PlimCore::AgentCall;

namespace {

struct CallFileTest : testing::Test {
  Base::Path folder = Base::homeFolder() / Base::randomUUID();
  CallFile file{folder / "plim" / "calls.jsonl"};

  ~CallFileTest() override { std::filesystem::remove_all(folder); }

  static AgentCall call(double at) { return {.at = at, .tool = "open_url", .code = "ok", .site = "a/b"}; }
  std::string text() const { return Base::readFile(file.path()).value(); }
  std::vector<double> times() const {
    std::vector<double> times;
    for (const AgentCall& call : file.read()) times.push_back(call.at);
    return times;
  }
};

}  // namespace

TEST_F(CallFileTest, KeepsEachCallOnALine) {
  EXPECT_TRUE(file.read().empty());
  EXPECT_EQ(file.trim(0, 30, 10), 0);
  file.add({call(1.5), call(2)});
  EXPECT_EQ(file.read(), (std::vector{call(1.5), call(2)}));
  struct stat about;
  ASSERT_EQ(stat(file.path().c_str(), &about), 0);
  EXPECT_EQ(about.st_mode & 0777, 0600);
  EXPECT_NE(text().find(R"("site":"a\/b")"), std::string::npos) << text();
  EXPECT_TRUE(text().ends_with("}\n"));
}

TEST_F(CallFileTest, LosesNoCallToATornLine) {
  file.add({call(1)});
  Base::writeFile(file.path(), text() + "\n" + R"({"at":2,"tool":"cl)");
  file.add({call(3)});
  EXPECT_EQ(times(), (std::vector<double>{1, 3}));
}

TEST_F(CallFileTest, IsFilledWithoutHoldingCallsUp) {
  std::vector<std::string> log;
  auto note = [&](const std::string& line) { log.push_back(line); };
  file.add({call(1)});
  {
    CallKeeper keeper(file, {.now = 10 * 86400, .days = 1}, note);
    for (int i = 0; i < 200; i++) keeper.add(call(i));
  }
  ASSERT_EQ(times().size(), 200);
  EXPECT_EQ(times()[199], 199);
  EXPECT_EQ(log, std::vector<std::string>{"calls.jsonl: 1 calls older than 1 days let go"});

  std::filesystem::remove(file.path());
  std::filesystem::create_directory(file.path());
  { CallKeeper(file, {}, note).add(call(1)); }
  ASSERT_FALSE(log.empty());
  EXPECT_TRUE(log.back().starts_with("calls.jsonl: not kept until the next call: ")) << log.back();

  auto mend = [&](const std::string& line) {
    if (line.find("not kept") != line.npos) std::filesystem::remove(file.path());
  };
  { CallKeeper(file, {}, mend).add(call(7)); }
  EXPECT_EQ(times(), std::vector<double>{7}) << "what could not be written once is not lost";
}

TEST_F(CallFileTest, TrimsToWhatIsWorthKeeping) {
  for (double at : {5.0, 3.0, 4.0}) file.add({call(at)});
  Base::appendLine(file.path(), "torn");
  std::string before = text();
  EXPECT_EQ(file.trim(86403, 1, 3), 0);
  EXPECT_EQ(text(), before);
  EXPECT_EQ(file.trim(86403.001, 1, 3), 1);
  EXPECT_EQ(times(), (std::vector<double>{4, 5}));
  EXPECT_EQ(text().find("torn"), std::string::npos);
  EXPECT_EQ(file.trim(5, 1, 0), 2);
  EXPECT_EQ(text(), "");
}
