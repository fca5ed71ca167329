#include "PlimDevice/Reach/FramedConnection.h"

#include <gtest/gtest.h>

#include "Fakes/Eventually.h"
#include "PlimDevice/Reach/NetworkWatch.h"
#include "PlimLink/PortMapper.h"
#include "System/Net/Listener.h"

namespace {

using PlimLink::FramedConnection;
using PlimLink::LinkEvent;
using PlimProtocol::MessageKind;

TEST(FramedConnection, CarriesMessagesAndPicturesInOrder) {
  System::Listener listener("127.0.0.1", 0);
  Base::Mailbox<LinkEvent> events;
  FramedConnection near("127.0.0.1", listener.port(), [](const LinkEvent&) {});
  near.start();
  FramedConnection far(listener.accept(), [&](LinkEvent event) { events.put(std::move(event)); });
  const PlimProtocol::VideoFrame frame{.isKeyframe = true, .nalus = std::string(20'000'000, 'v')};
  near.sendControl(MessageKind::tick, "one");
  near.sendVideo(frame);
  near.sendControl(MessageKind::tick, "two");
  EXPECT_GT(near.backlogBytes(), 0);
  far.start();
  EXPECT_TRUE(events.take()->get<LinkEvent::Opened>());
  EXPECT_EQ(events.take()->get<LinkEvent::Control>()->payload, "one");
  EXPECT_EQ(events.take()->get<LinkEvent::Video>()->frame, frame);
  EXPECT_EQ(events.take()->get<LinkEvent::Control>()->payload, "two");
  EXPECT_TRUE(eventually([&] { return near.backlogBytes() == 0; }));
  near.close();
  EXPECT_EQ(events.take()->get<LinkEvent::Closed>()->reason, "cancelled");
}

TEST(FramedConnection, EndsWhenMoreIsAnnouncedThanItTakes) {
  System::Listener listener("127.0.0.1", 0);
  Base::Mailbox<LinkEvent> events;
  const std::unique_ptr<System::Stream> peer = System::connect("127.0.0.1", listener.port());
  FramedConnection link(listener.accept(), [&](LinkEvent event) { events.put(std::move(event)); });
  link.start();
  peer->write(std::string("\x0c\0\0\0\0\x0c\x02\0\0\x01", 10));
  EXPECT_TRUE(events.take()->get<LinkEvent::Opened>());
  EXPECT_TRUE(events.take()->get<LinkEvent::Control>());
  EXPECT_TRUE(events.take()->get<LinkEvent::Closed>());
}

TEST(NetworkWatch, SaysHowTheMachineIsConnected) {
  const std::string path = PlimLink::networkPath();
  EXPECT_EQ(path.starts_with("satisfied ["), !System::LocalAddresses::interfaces().empty()) << path;
  EXPECT_TRUE(PlimLink::mayUseLocalNetwork());
  const PlimLink::NetworkWatch watch([](const std::string& line) { ADD_FAILURE() << line; });
  const std::string routes = "Iface\tDestination\tGateway\neth0\t00000000\t0100A8C0\t0003\neth1\t0000A8C0\t00000000\n";
  EXPECT_EQ(PlimLink::PortMapper::gatewayIn(routes, "eth0"), "192.168.0.1");
  EXPECT_EQ(PlimLink::PortMapper::gatewayIn(routes, "eth1"), std::nullopt);
}

}  // namespace
