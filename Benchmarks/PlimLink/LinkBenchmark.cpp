#include <benchmark/benchmark.h>

#include <algorithm>
#include <semaphore>
#include <thread>

#include "PlimCore/Settings/Policy.h"
#include "PlimLink/PathHost.h"
#include "PlimLink/QUICLink.h"

using namespace PlimLink;
using PlimProtocol::MessageKind;

namespace {

System::KeyAndCertificates identity() { return System::openPKCS12(System::newIdentity("bench", 1, "bench"), "bench"); }

/// A device on this machine with a link to a host that answers each message with the same, through the path layer as in
/// a host that devices reach from outside.
struct Linked {
  Linked() {
    link->sendControl(MessageKind::hello, "");
    came.acquire();
  }

  std::counting_semaphore<> came{0};  ///< messages and pictures that the device got
  std::shared_ptr<QUICLink> host;
  std::unique_ptr<System::QUIC::Port> listener = QUICLink::serve({.address = "127.0.0.1", .identity = identity()},
                                                                 [this](const auto& link, const LinkEvent& event) {
                                                                   host = link;
                                                                   if (auto* message = event.get<LinkEvent::Control>())
                                                                     link->sendControl(message->kind, message->payload);
                                                                 });
  PathHost paths{0, listener->port(), {PlimCore::Policy::standard(), [](const std::string&) {}}};
  System::QUIC::Port device{{.address = "127.0.0.1", .protocols = {QUICLink::alpn}, .greet = {}}};
  std::shared_ptr<QUICLink> link =
      QUICLink::connect(device, "127.0.0.1", paths.port(), std::nullopt, [this](const auto&, const LinkEvent& event) {
        if (event.get<LinkEvent::Control>() || event.get<LinkEvent::Video>()) came.release();
      });
};

/// A message and its answer.
void answer(benchmark::State& state) {
  Linked both;
  const std::string payload(100, 'x');
  for (auto _ : state) {
    both.link->sendControl(MessageKind::ping, payload);
    both.came.acquire();
  }
}
BENCHMARK(answer)->UseRealTime()->Unit(benchmark::kMicrosecond);

/// From handing a picture over until it is put together on the device, at 60 pictures a second: what the link adds to
/// their age. The time between them does not count.
void picture(benchmark::State& state) {
  Linked both;
  const PlimProtocol::VideoFrame frame{.isKeyframe = true,
                                       .nalus = std::string(static_cast<size_t>(state.range(0)), 'v')};
  std::vector<double> times;
  for (auto _ : state) {
    const auto began = std::chrono::steady_clock::now();
    both.host->sendVideo(frame);
    both.came.acquire();
    const std::chrono::duration<double> took = std::chrono::steady_clock::now() - began;
    state.SetIterationTime(took.count());
    times.push_back(took.count() * 1000);
    std::this_thread::sleep_until(began + std::chrono::microseconds(16'667));
  }
  std::ranges::sort(times);
  state.counters["95%_ms"] = times[times.size() * 95 / 100];
}
BENCHMARK(picture)->Arg(20'000)->Arg(100'000)->Arg(400'000)->UseManualTime()->Iterations(300)->Unit(
    benchmark::kMillisecond);

}  // namespace
