#include "PlimLink/DoorClient.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/Eventually.h"
#include "Fakes/RendezvousServer.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimLink/HeldLine.h"
#include "PlimLink/RendezvousPoster.h"

using namespace PlimLink;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

/// A host with its key at the rendezvous service.
struct RendezvousTest : testing::Test {
  const System::HTTPS::Client web;
  RendezvousServer service;
  const RendezvousPoster poster =
      RendezvousPoster::make(System::openPKCS12(System::newIdentity("host", 1, "p"), "p"), service.address(), web)
          .value();
};

TEST_F(RendezvousTest, BelievesWhatTheHostSigned) {
  const PlimProtocol::HostWhereabouts here{{"203.0.113.5"}, 4433, 7};
  poster.post(here);
  EXPECT_EQ(service.whereabouts(poster.host()), here);
  EXPECT_THAT([&] { poster.post(here); },
              ThrowsMessage<RendezvousPoster::Refused>("refused (403): not the host's, or old"));
  EXPECT_THAT([&] { poster.turn({7, 60}); }, ThrowsMessage<RendezvousPoster::Refused>("refused (503): no relay"));
  service.relay = {{"turn:127.0.0.1:9"}, "me", "secret", 60};
  EXPECT_EQ(poster.turn({7, 60}), service.relay);
}

TEST_F(RendezvousTest, TellsThatTheClockMayBeWrong) {
  const WebServer late([](const auto&) {
    return WebServer::Answer{403, "old", {{"Date", "Fri, 01 Jan 2021 00:00:00 GMT"}}};
  });
  const auto identity = System::openPKCS12(System::newIdentity("host", 1, "p"), "p");
  EXPECT_THAT([&] { RendezvousPoster::make(identity, late.address(), web)->post({}); },
              ThrowsMessage<RendezvousPoster::Refused>("refused (403): old; this computer's clock may be wrong"));
}

TEST_F(RendezvousTest, AnswersAtItsDoor) {
  const PlimCore::Policy& policy = PlimCore::Policy::standard();
  Base::Task door("door", [&] {
    DoorClient{.url = poster.service().doorURL(poster.host()),
               .policy = policy,
               .prove = [&](const std::string& bytes) { return poster.prove(bytes); },
               .punch = [](const std::string& request) { return "punched " + request; },
               .review = [](const std::string& letter) { return "read " + letter; },
               .log = [](const std::string&) {}}
        .run();
  });
  ASSERT_TRUE(eventually([&] { return service.isOpen(poster.host()); }));
  EXPECT_EQ(service.ask(poster.host(), "punch", "me"), "punched me");
  EXPECT_EQ(service.ask(poster.host(), "review", "this"), "read this");
}

TEST(HeldLine, WaitsLongerWhileItDoesNotComeUp) {
  std::vector<double> waits;
  std::vector<std::string> log;
  int holds = 0;
  std::stop_source stop;
  const auto stopping = Base::stoppingWith(stop.get_token());
  HeldLine::run("door", {5, 300},
                {[&](const std::string& line) { log.push_back(line); },
                 [&](double seconds) {
                   waits.push_back(seconds);
                   if (waits.size() == 5) stop.request_stop();
                 }},
                [&] {
                  return HeldLine::Ended{++holds == 4, "gone"};
                });
  EXPECT_THAT(waits, ElementsAre(5, 10, 20, 5, 10));
  EXPECT_EQ(log[3], "door: gone; again in 5 s");
}

}  // namespace
