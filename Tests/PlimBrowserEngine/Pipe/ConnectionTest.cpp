#include "PlimBrowserEngine/Pipe/Connection.h"

#include <gtest/gtest.h>

#include <atomic>

#include "Fakes/Eventually.h"
#include "System/Processes/Child.h"

using PlimBrowserEngine::Connection;

/// What hears of events goes before the calls that others have under way.
TEST(ConnectionTest, TellsNothingOnceItHasEnded) {
  System::Pipe commands = System::Pipe::make(), answers = System::Pipe::make();
  std::atomic<int> events = 0;
  std::atomic<bool> hasHeard = false;
  const auto connection = std::make_shared<Connection>(
      std::move(answers.reading), std::move(commands.writing), [&](const Connection::Event&) {
        events++;
        hasHeard = eventually([] { return Base::currentStop().stop_requested(); });
      });
  auto tell = [&] { Base::writeAll(answers.writing, std::string_view("{\"method\":\"Page.loaded\"}\0", 25), "pipe"); };
  tell();
  EXPECT_TRUE(eventually([&] { return events == 1; }));
  const auto another = connection;
  connection->end();
  EXPECT_TRUE(hasHeard) << "it waits for whoever is being told";
  tell();
  EXPECT_FALSE(another->open());
  EXPECT_THROW(another->call("Page.reload", {}, "", 5), PlimCore::AgentError);
  EXPECT_EQ(events, 1);
}
