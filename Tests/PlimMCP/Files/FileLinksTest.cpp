#include "PlimMCP/Files/FileLinks.h"

#include <gtest/gtest.h>

#include "Fakes/FakeClock.h"
#include "Fakes/FakeRunner.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Filter/RuleFilter.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/Files/FileShelf.h"
#include "System/Crypto/Digest.h"

namespace PlimMCP {
namespace {

using PlimCore::Action;

struct Shelf : FileShelf {
  std::map<std::string, std::string> files = {{"~/a b", "old"}};

  std::string read(const std::string& path) override { return files.at(path); }
  double changed(const std::string& path) override { return path.ends_with(".mine") ? 1 : 2; }
  std::unique_ptr<ShelfUpload> write(const std::string& path) override {
    if (files.contains(path)) throw std::runtime_error(path + " is already there; pick another name");
    struct Incoming : ShelfUpload {
      Incoming(Shelf& shelf, std::string path) : shelf(shelf), path(std::move(path)) {}
      void append(std::string_view more) override {
        if (more == "too much") throw std::runtime_error("The disk is full.");
        bytes += more;
      }
      void keep() override { shelf.files[path] = bytes; }
      Shelf& shelf;
      const std::string path;
      std::string bytes;
    };
    return std::make_unique<Incoming>(*this, path);
  }
  std::vector<ShelfFile> list(const std::string& folder) override {
    if (folder == "~/plim/inbox") throw std::runtime_error("no");
    return {{folder + "/x", 3, 86400}, {folder + "/older", 3, 0}};
  }
};

struct NoTools : ToolRunner {
  ToolResult run(const std::string&, const JSON::Object&, const Caller&) override { return {}; }
};

struct FileLinksTest : testing::Test {
  FileLinksTest() { addFileLinks(door, links); }

  HTTPResponse ask(const std::string& method, const std::string& path, const std::string& body = "") {
    HTTPRequest request{method, path, {}, body};
    if (body.empty()) return door.respond(request);
    HTTPDoor::Receiver receiver = door.receiver(request);
    if (auto* refusal = std::get_if<HTTPResponse>(&receiver)) return *refusal;
    auto& upload = std::get<std::unique_ptr<Upload>>(receiver);
    std::optional<HTTPResponse> refusal = upload->take(body);
    return refusal ? *refusal : upload->end();
  }

  FakeClock clock;
  PlimCore::Policy policy;
  Shelf shelf;
  std::string arrived;
  bool isStopped = false, isLetIn = true;
  const Caller caller{.credential = "c", .base = "https://mac.example", .holds = [this] { return isLetIn; }};
  FileLinks links{
      shelf,
      clock,
      policy,
      {.arrived = [this](const std::string& path, size_t bytes) { arrived = path + " " + std::to_string(bytes); },
       .areStopped = [this] { return isStopped; },
       .mayBeAgents = [](double at) { return at == 2; }}};
  NoTools tools;
  Sessions sessions;
  MCPServer server{"1", {}, tools, sessions};
  ToolDoor door{server};
};

TEST_F(FileLinksTest, GivesAFileOnce) {
  const std::string link = links.make(FileLinks::Way::pull, "~/a b", caller, System::sha256("old"));
  EXPECT_EQ(ask("PUT", link).status, 405);
  EXPECT_EQ(ask("GET", "/files/other").status, 404);
  EXPECT_EQ(ask("GET", link).body, "old") << "and the connection broke";
  {
    HTTPResponse file = ask("GET", link);
    EXPECT_EQ(file.body, "old");
    EXPECT_EQ(file.headers["Content-Disposition"], "attachment; filename*=UTF-8''a%20b");
    EXPECT_EQ(ask("GET", link).status, 404) << "one at a time";
    file.receipt->sent();
  }
  EXPECT_EQ(ask("GET", link).status, 404);
}

TEST_F(FileLinksTest, TakesAFileOnce) {
  const std::string link = links.make(FileLinks::Way::push, "~/new", caller);
  EXPECT_EQ(ask("POST", link, "data").status, 405);
  EXPECT_EQ(ask("PUT", link, "data").status, 201);
  EXPECT_EQ(shelf.files["~/new"], "data");
  EXPECT_EQ(arrived, "~/new 4");
  EXPECT_EQ(ask("PUT", link, "data").status, 404);
  HTTPResponse refused = ask("PUT", links.make(FileLinks::Way::push, "~/new", caller), "other");
  EXPECT_EQ(refused.status, 409);
  EXPECT_NE(refused.body.find("~/new is already there"), std::string::npos);
  EXPECT_EQ(shelf.files["~/new"], "data");
}

TEST_F(FileLinksTest, LetsLinksRunOutButNotWhileAFileComes) {
  const std::string pull = links.make(FileLinks::Way::pull, "~/a b", caller, System::sha256("old")),
                    push = links.make(FileLinks::Way::push, "~/new", caller);
  clock.advance(299);
  HTTPDoor::Receiver slow = door.receiver({"PUT", push, {}, ""});
  clock.advance(1);
  EXPECT_EQ(ask("GET", pull).status, 404);
  EXPECT_EQ(std::get<std::unique_ptr<Upload>>(slow)->end().status, 201);
  EXPECT_EQ(door.maxFileBody(), 67108864u);
}

TEST_F(FileLinksTest, TakeOneFileAtATimeAndAgainWhenItBreaksOff) {
  const std::string push = links.make(FileLinks::Way::push, "~/new", caller);
  {
    HTTPDoor::Receiver first = door.receiver({"PUT", push, {}, ""});
    ASSERT_TRUE(std::holds_alternative<std::unique_ptr<Upload>>(first));
    EXPECT_EQ(ask("PUT", push, "other").status, 404);
  }
  EXPECT_FALSE(shelf.files.contains("~/new"));
  EXPECT_EQ(ask("PUT", push, "again").status, 201);
  EXPECT_EQ(shelf.files["~/new"], "again");
  EXPECT_EQ(ask("PUT", links.make(FileLinks::Way::push, "~/full", caller), "too much").status, 409);
  EXPECT_FALSE(shelf.files.contains("~/full"));
}

TEST_F(FileLinksTest, ServeWhileTheirAgentMayAct) {
  const std::string pull = links.make(FileLinks::Way::pull, "~/a b", caller, System::sha256("old")),
                    push = links.make(FileLinks::Way::push, "~/new", caller);
  isStopped = true;
  EXPECT_EQ(ask("GET", pull).status, 403);
  isStopped = false;
  EXPECT_EQ(ask("GET", pull).status, 200);
  {
    HTTPDoor::Receiver late = door.receiver({"PUT", push, {}, ""});
    isStopped = true;
    EXPECT_EQ(std::get<std::unique_ptr<Upload>>(late)->end().status, 403);
  }
  isStopped = false;
  HTTPDoor::Receiver late = door.receiver({"PUT", push, {}, ""});
  isLetIn = false;
  EXPECT_EQ(std::get<std::unique_ptr<Upload>>(late)->end().status, 404);
  EXPECT_FALSE(shelf.files.contains("~/new"));
  EXPECT_EQ(ask("GET", pull).status, 404);
}

/// Answers of tools pass the filter on their way to the agent.
TEST_F(FileLinksTest, MakesLinksThatNoFilterTakesForSecrets) {
  auto filter = PlimCore::RuleFilter::standard(policy);
  for (int i = 0; i < 300; i++) {
    const std::string url =
        "https://mac.example" + links.make(FileLinks::Way::pull, "~/a b", caller, System::sha256("old"));
    ASSERT_EQ(filter->hide(url, PlimCore::TextSource::result), url);
  }
}

TEST_F(FileLinksTest, AnswersTheTools) {
  ToolResult result =
      fileLink(Action{Action::PullFile{"~/a b"}}, caller, &links, PlimCore::LeavingFile{System::sha256("old")}).value();
  const std::string url = *result.structured["url"]->string();
  EXPECT_EQ(ask("GET", url.substr(caller.base->size())).body, "old");
  EXPECT_TRUE(fileLink(Action{Action::PushFile{"~/new"}}, caller, nullptr)->isError);
  EXPECT_EQ(fileLink(Action{Action::SetClipboard{"x"}}, caller, &links), std::nullopt);
  policy.fileListMax = 1;
  EXPECT_EQ(links.listing().encoded(),
            R"({"inbox":{"folder":"~/plim/inbox","problem":"no"},"outbox":{"files":[{"bytes":3,)"
            R"("modified":"1970-01-02T00:00:00Z","path":"~/plim/outbox/x"}],"folder":"~/plim/outbox","more":1}})");
}

TEST_F(FileLinksTest, ServeRemoteAgents) {
  FakeRunner fake;
  fake.services.files = &links;
  fake.services.door = PlimCore::AgentDoor::remote;
  fake.caller.base = "https://mac.example";
  const std::string answer = fake.say("push_file", R"({"path":"~/plim/inbox/new"})");
  EXPECT_NE(answer.find(R"("url":"https://mac.example/files/)"), std::string::npos) << answer;
  EXPECT_NE(fake.say("files", "{}").find("~/plim/outbox/x"), std::string::npos);
}

/// An agent writes a file there with the person's own programs as well.
TEST_F(FileLinksTest, AskWhereAFileLetsOutWhatAgentsDoNotSee) {
  FakeRunner fake;
  fake.session.filter.know("Tide-q7w2x9", "{{vault:key}}");
  fake.services.files = &links;
  fake.services.door = PlimCore::AgentDoor::remote;
  fake.caller.base = "https://mac.example";
  struct Case {
    const char *name, *holds;
    int cards;
  };
  for (const Case& c : std::initializer_list<Case>{{"list.txt", "milk and bread", 0},
                                                   {"keys.txt", "key: Tide-q7w2x9", 1},
                                                   {"mine.docx", "PK\x03\xff", 1},
                                                   {"photo.mine", "\x89PNG\xff", 0}}) {
    const std::string path = std::string("~/plim/outbox/") + c.name;
    shelf.files[path] = c.holds;
    const int before = fake.session.person.cards;
    const std::string answer = fake.say("pull_file", JSON{{"path", path}}.encoded());
    EXPECT_EQ(fake.session.person.cards - before, c.cards) << c.name;
    EXPECT_NE(answer.find("/files/"), std::string::npos) << answer;
  }
}

TEST_F(FileLinksTest, GiveTheFileThatWasAgreedTo) {
  const std::string link = links.make(FileLinks::Way::pull, "~/a b", caller, System::sha256("old"));
  shelf.files["~/a b"] = "a secret";
  const HTTPResponse answer = ask("GET", link);
  EXPECT_EQ(answer.status, 409);
  EXPECT_EQ(answer.body.find("a secret"), std::string::npos) << answer.body;
}

}  // namespace
}  // namespace PlimMCP
