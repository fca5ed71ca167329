#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <mutex>

#include "Base/JSON/JSON.h"
#include "Base/Text/Coding.h"
#include "Fakes/WebServer.h"
#include "System/Processes/Child.h"

namespace {

using testing::HasSubstr;
using testing::StartsWith;

struct PlimTest : testing::Test {
  std::mutex lock;  // the door answers on a thread of its own
  WebServer::Answer next{200, ""};
  WebServer door{[this](const WebServer::Request&) {
    std::lock_guard hold(lock);
    return next;
  }};
  System::Environment environment = System::ownEnvironment();

  PlimTest() {
    environment["PLIM_DOOR"] = door.address() + "/mcp";
    environment["PLIM_TOKEN"] = "pass";
  }
  void answers(std::string text, int status = 200) {
    std::lock_guard hold(lock);
    next = {status, std::move(text)};
  }
  System::Finished plim(const std::vector<std::string>& words) {
    const Base::Path tests = std::filesystem::canonical("/proc/self/exe").parent_path();
    return System::run(tests.parent_path() / "bin/plim", words, {.environment = environment});
  }
};

TEST_F(PlimTest, CallsAToolAndWritesItsPicturesForTheOwnerAlone) {
  const std::string picture = R"({"type":"image","data":")" + Base::base64("png") + "\"}";
  answers(R"({"result":{"content":[{"type":"text","text":"{\"ok\":1}"},)" + picture + "," + picture +
          R"(],"isError":true}})");
  const System::Finished run = plim({"find", "text=메일"});
  EXPECT_EQ(run.exit.status, 1) << run.errors;
  const Base::JSON printed = Base::JSON::parse(run.output);
  const Base::JSON::Array files = *printed["png_files"]->array();
  ASSERT_EQ(files.size(), 2u);
  for (const Base::JSON& file : files) {
    struct stat about;
    ASSERT_EQ(stat(file.string()->c_str(), &about), 0);
    EXPECT_EQ(about.st_mode & 0777, 0600u);
    EXPECT_EQ(Base::readFile(*file.string()), "png");
  }
  ASSERT_EQ(door.requests().size(), 1u);
  const WebServer::Request request = door.requests()[0];
  EXPECT_EQ(request.method + " " + request.path, "POST /mcp");
  EXPECT_EQ(request.headers.at("authorization"), "Bearer pass");
  EXPECT_EQ(request.headers.at("content-type"), "application/json");
  EXPECT_EQ(request.body,
            R"({"id":1,"jsonrpc":"2.0","method":"tools/call","params":{"arguments":{"text":"메일"},"name":"find"}})");
}

TEST_F(PlimTest, TakesWordsThatAreNoTextAndAFolderThatIsNotThere) {
  answers(R"({"result":{"content":[{"type":"text","text":"{}"},{"type":"image","data":"YQ=="}],"isError":false}})");
  environment["TMPDIR"] = "/no/such/folder";
  const System::Finished run = plim({"find", "text=a\xFF"});
  EXPECT_EQ(run.exit.status, 0) << run.errors;
  EXPECT_THAT(run.output, HasSubstr("\"/tmp/plim-"));
  EXPECT_THAT(door.requests()[0].body, HasSubstr("\"a\uFFFD\""));
  std::filesystem::remove(Base::JSON::parse(run.output)["png_files"]->array()->at(0).string()->c_str());
}

TEST_F(PlimTest, SaysWhyTheDoorCannotBeUsed) {
  answers(std::string(400, 'x'), 401);
  System::Finished run = plim({"status"});
  EXPECT_EQ(run.exit.status, 3);
  EXPECT_EQ(run.errors, "plim: the door answered 401: " + std::string(300, 'x') + "\n");
  environment["PLIM_DOOR"] = "http://127.0.0.1:1/mcp";
  run = plim({"status"});
  EXPECT_EQ(run.exit.status, 3);
  EXPECT_THAT(run.errors, StartsWith("plim: "));
  environment.erase("PLIM_TOKEN");
  run = plim({"status"});
  EXPECT_EQ(run.exit.status, 3);
  EXPECT_EQ(run.errors, "plim: no door here; plim runs inside a command an agent ran through plim's shell tool\n");
  EXPECT_EQ(run.output, "");
}

TEST_F(PlimTest, HelpsWithoutADoor) {
  environment.erase("PLIM_DOOR");
  const struct {
    std::vector<std::string> words;
    int exit;
    std::string output, errors;
  } cases[] = {
      {{}, 0, "plim <tool> ", ""},
      {{"tools"}, 0, "status  ", ""},
      {{"help", "click"}, 0, "(required)", ""},
      {{"history"}, 0, "no calls in the last 24 h\n", ""},
      {{"history", "help"}, 2, "", "plim: plim history [runs|tools|calls]"},
      {{"click", "x"}, 2, "", "plim: x: arguments are name=value"},
  };
  for (const auto& each : cases) {
    const System::Finished run = plim(each.words);
    EXPECT_EQ(run.exit.status, each.exit) << run.errors;
    EXPECT_THAT(run.output, HasSubstr(each.output));
    EXPECT_THAT(run.errors, StartsWith(each.errors));
    EXPECT_EQ(run.errors.empty(), each.exit == 0);
  }
}

}  // namespace
