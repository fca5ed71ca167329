#include "PlimLink/RelayClient.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Text/Text.h"
#include "Base/Threads/Mailbox.h"
#include "Fakes/Eventually.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimLink/TCPStream.h"
#include "System/Net/Listener.h"

using namespace PlimLink;

namespace {

using Lines = std::vector<std::string>;

/// The relay's side of one connection, as raw text.
struct RelayClientTest : testing::Test {
  RelayClientTest() {
    policy.mcpRelayHost = "127.0.0.1";
    policy.mcpRelayPort = relay.port();
    policy.doorRetryFirstDelay = 0.01;
  }

  void start() {
    client.emplace(RelayClient::Services{.policy = policy,
                                         .key = "key",
                                         .sign = [](const std::string& bytes) { return "signed " + bytes; },
                                         .port = [this] { return door.port(); },
                                         .log = [](const std::string&) {},
                                         .state = [this](const auto& why) { states.put(why.value_or("in")); }});
    task = Base::Task("relay client", [this] { client->run(); });
  }
  std::string state() { return states.take().value(); }
  /// What comes on a connection up to a line break.
  static std::string line(System::Stream& stream) {
    std::string line;
    for (char byte; stream.read({&byte, 1}) == 1 && byte != '\n'; line += byte) {
    }
    return line;
  }
  std::unique_ptr<System::Stream> accepted(const std::string& says) {
    auto stream = relay.accept(System::Limit::in(20));
    stream->write(says);
    return stream;
  }

  System::Listener relay{"127.0.0.1", 0}, door{"127.0.0.1", 0};
  PlimCore::Policy policy;
  Base::Mailbox<std::string> states;
  std::optional<RelayClient> client;
  Base::Task task;
};

constexpr const char* greeting = "plim-door 1 bm9uY2U=\n";  // "nonce"

TEST_F(RelayClientTest, TellsWhyTheLineIsDown) {
  policy.mcpRelayPing = 0.05;
  policy.mcpRelayQuiet = 1;
  start();
  for (const auto& [says, why] : std::vector<std::pair<std::string, std::string>>{
           {"ok early\n", "the relay did not greet"},
           {"noise\nplim-door 2 bm9uY2U=\n" + std::string(greeting) + "no \n", "refused: "},
           {greeting + std::string("no such host\n"), "refused: such host"},
           {greeting + std::string("ok \nping\n"), "no answer to hello"},
           {std::string(5000, 'x'), "a line longer than 4096 bytes"}}) {
    const auto stream = accepted(says);
    EXPECT_EQ(state(), why);
  }
  const auto stream = accepted(greeting + std::string("ok me.test\n"));
  EXPECT_EQ(line(*stream), "hello a2V5 c2lnbmVkIHBsaW0tcmVsYXlub25jZQ==");
  EXPECT_EQ(state(), "in");
  stream->write("ping\n");
  for (const char* each : {"pong", "ping"}) EXPECT_EQ(line(*stream), each);
  EXPECT_EQ(state(), "nothing heard for 1 s");
}

TEST_F(RelayClientTest, LeadsAgentsToTheDoorAndLosesNoByte) {
  start();
  const auto control = accepted(greeting + std::string("ok me.test\n"));
  line(*control);
  const std::string ticket = "0123456789abcdef0123456789ABCDEF";
  control->write("open short\nopen " + ticket + "\n");
  const auto agent = accepted(greeting + std::string("early"));
  EXPECT_EQ(line(*agent), "take " + ticket);
  const auto inside = door.accept(System::Limit::in(20));
  agent->write(" bird\n");
  EXPECT_EQ(line(*inside), "early bird");

  control->close();  // whoever came in stays
  const std::string much(200'000, 'y');
  Base::Task answer("answer", [&] {
    inside->write(much + "\n");
    inside->finish();
  });
  EXPECT_EQ(line(*agent), much);
  char byte;
  EXPECT_EQ(agent->read({&byte, 1}), 0u) << "the end comes behind all of it";
  agent->close();
  EXPECT_EQ(inside->read({&byte, 1}), 0u);
}

TEST_F(RelayClientTest, ATicketWaitsUntilASilentAgentHasGone) {
  start();
  const auto control = accepted(greeting + std::string("ok me.test\n"));
  line(*control);
  std::vector<std::unique_ptr<System::Stream>> silent, inside;
  constexpr int many = 128, wait = 512;
  std::string tickets;
  for (int number = 0; number <= many + wait; number++) tickets += fmt::format("open {:032x}\n", number);
  control->write(tickets);
  for (int number = 0; number < many; number++) {
    silent.push_back(accepted(greeting));
    inside.push_back(door.accept(System::Limit::in(20)));
  }
  EXPECT_THROW(relay.accept(System::Limit::in(0.2)), System::NetTimeout);
  inside[5]->close();
  for (auto& each : silent) each->finish();
  const auto last = accepted(greeting);
  EXPECT_EQ(line(*last), fmt::format("take {:032x}", many + 1)) << "one too many came, and the oldest left";
  door.accept(System::Limit::in(20));
}

}  // namespace
