#include "PlimHost/Door/MCPListener.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/TestIdentity.h"
#include "PlimCore/Files/PlimFolder.h"
#include "System/HTTPS/Client.h"

using namespace plim_host;

namespace {

TEST(MCPListener, MakesATokenOnceAndTakesThePersonsOwn) {
  MCPListener::Token made = MCPListener::token("a-token");
  EXPECT_THAT(made.token, testing::MatchesRegex("[0-9a-f]{64}"));
  EXPECT_EQ(Base::readFile(made.file), made.token);
  EXPECT_EQ(std::filesystem::status(made.file).permissions(), std::filesystem::perms(0600));
  EXPECT_EQ(MCPListener::token("a-token").token, made.token);

  Base::writeFile(made.file, "  my own\t\r\n\n");
  EXPECT_EQ(MCPListener::token("a-token").token, "my own");
}

/// A power cut can leave such a file, and no caller can send that.
TEST(MCPListener, MakesANewTokenInPlaceOfADamagedOne) {
  const Base::Path file = PlimCore::PlimFolder::path() / "damaged-token";
  for (const std::string& left : {std::string(64, '\0'), "0123456789abcdef" + std::string(48, '\0'), std::string(),
                                  std::string(" \n"), std::string("t\xff")}) {
    Base::writeFile(file, left);
    const std::string made = MCPListener::token("damaged-token").token;
    EXPECT_THAT(made, testing::MatchesRegex("[0-9a-f]{64}"));
    EXPECT_EQ(Base::readFile(file), made);
  }
}

struct SignInDoor : PlimMCP::HTTPDoor {
  PlimMCP::HTTPResponse respond(const PlimMCP::HTTPRequest& request) const override {
    PlimMCP::HTTPResponse response = PlimMCP::HTTPResponse::text(request.path == "/refused" ? 401 : 200, "answer");
    if (request.path == "/mcp/note") response.note = "a note";
    return response;
  }
  bool hasSignIn() const override { return true; }
};

TEST(MCPListener, ServesAndTellsWhatIsNoPlainCall) {
  TestIdentity files;
  std::vector<std::string> lines;  // one request at a time
  auto log = [&](const std::string& line) { lines.push_back(line); };
  auto door = std::make_shared<SignInDoor>();
  auto plain = MCPListener::serve(0, door, log), encrypted = MCPListener::serveTLS(files.identity(), door, log);
  std::string http = "http://127.0.0.1:" + std::to_string(plain->port());
  std::string https = "https://127.0.0.1:" + std::to_string(encrypted->port());

  System::HTTPS::Client client(files.certificate());
  for (const std::string& url : {http + "/mcp", https + "/mcp/note", https + "/refused", http + "/other"}) {
    EXPECT_EQ(client.send({.url = url}).body, "answer");
  }
  EXPECT_THAT(lines, testing::ElementsAre("a note", "remote door: GET /refused -> 401, no token, plim",
                                          "remote door: GET /other -> 200, no token, plim"));
  EXPECT_THROW(MCPListener::serve(plain->port(), door, log), System::NetError);
}

}  // namespace
