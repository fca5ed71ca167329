#include "PlimLink/RelayClient.h"

#include <fmt/format.h>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Settings/LinkPolicy.h"
#include "PlimLink/HeldLine.h"
#include "PlimLink/TCPStream.h"
#include "PlimProtocol/Reach/RelayLine.h"

namespace PlimLink {

using PlimProtocol::RelayLine;
using System::Limit;

namespace {

constexpr size_t longestLine = 4096;
/// At the same time. Somebody may hold many connections open to keep others out; the door takes fewer, and closes the
/// oldest silent ones for those who come. Until then their tickets wait.
constexpr size_t mostAgents = 128, mostWaiting = 512;
/// An agent whose connection ends within so many seconds of the relay's line did not end it.
constexpr double secondsTogether = 1;
/// So long the door does not hear of it: what agents ask for takes no longer.
constexpr double longestRequest = 60;

const Base::Clock& clock() { return Base::bootClock(); }

/// The next line that says something; missing once the relay has ended.
std::optional<RelayLine> next(TCPStream& relay, const Limit& limit) {
  while (const std::optional<std::string> text = relay.line(longestLine, limit)) {
    if (std::optional<RelayLine> line = RelayLine::read(*text)) return line;
  }
  return std::nullopt;
}

/// A new connection with the relay's greeting.
struct Greeted {
  Greeted(const PlimCore::LinkPolicy& policy, const char* otherwise)
      : relay(policy.mcpRelayHost, policy.mcpRelayPort, policy.mcpRelayQuiet) {
    const std::optional<RelayLine> first = next(relay, Limit::in(policy.mcpRelayQuiet, clock()));
    const auto* greeting = first ? std::get_if<RelayLine::Greeting>(&first->value) : nullptr;
    if (!greeting) throw System::NetError(otherwise);
    nonce = greeting->nonce;
  }

  TCPStream relay;
  std::string nonce;
};

}  // namespace

/// One life of the line, from the connection to its end.
class RelayClient::Line {
 public:
  explicit Line(RelayClient& client) : client_(client), it_(client.services_) {}

  HeldLine::Ended hold() {
    bool wasIn = false;
    std::string why;
    try {
      Greeted greeted(it_.policy, "the relay did not greet");
      enter(greeted);
      wasIn = true;
      it_.state(std::nullopt);
      why = listen(greeted.relay);
    } catch (const std::exception& problem) {
      why = problem.what();
    }
    if (wasIn) client_.lost_ = clock().now();
    it_.state(why);
    return {wasIn, why};
  }

 private:
  void enter(Greeted& greeted) const {
    const Limit limit = Limit::in(it_.policy.mcpRelayQuiet, clock());
    greeted.relay.send(RelayLine::hello(it_.key, it_.sign(PlimProtocol::MCPRelay::signedBytes(greeted.nonce))), limit);
    const std::optional<RelayLine> answer = next(greeted.relay, limit);
    if (const auto* no = answer ? std::get_if<RelayLine::No>(&answer->value) : nullptr) {
      throw System::NetError("refused: " + no->reason);
    }
    const auto* ok = answer ? std::get_if<RelayLine::OK>(&answer->value) : nullptr;
    if (!ok) throw System::NetError("no answer to hello");
    it_.log("mcp relay: in as " + ok->name + " through " + it_.policy.mcpRelayHost);
  }

  /// Until the line ends; gives the reason.
  std::string listen(TCPStream& relay) {
    double heard = clock().now(), ping = heard + it_.policy.mcpRelayPing;
    while (true) {
      try {
        const std::optional<RelayLine> line = next(relay, {&clock(), ping});
        if (!line) return "the relay closed the line";
        heard = clock().now();
        take(*line, relay);
      } catch (const System::NetTimeout&) {
        const double quiet = it_.policy.mcpRelayQuiet;
        if (clock().now() - heard > quiet) return fmt::format("nothing heard for {} s", static_cast<int64_t>(quiet));
        send(relay, RelayLine::pingLine);
        ping = clock().now() + it_.policy.mcpRelayPing;
      }
    }
  }

  void take(const RelayLine& line, TCPStream& relay) {
    if (std::get_if<RelayLine::Ping>(&line.value)) return send(relay, RelayLine::pongLine);
    if (const auto* open = std::get_if<RelayLine::Open>(&line.value)) client_.lead(open->ticket);
  }

  void send(TCPStream& relay, std::string_view line) const {
    relay.send(line, Limit::in(it_.policy.mcpRelayQuiet, clock()));
  }

  RelayClient& client_;
  const Services& it_;
};

void RelayClient::run() {
  const PlimCore::LinkPolicy& policy = services_.policy;
  HeldLine::run("mcp relay", {policy.doorRetryFirstDelay, policy.doorRetryMaxDelay},
                {services_.log, [](double seconds) { Base::pause(clock(), seconds); }},
                [this] { return Line(*this).hold(); });
}

/// A request that its agent closes is taken back. The loss of the relay closes all of them at once, and ends none.
void RelayClient::keepEnd(const Base::Answer<bool>& doorEnded) const {
  const double now = clock().now();
  if (doorEnded.wait(clock(), now + secondsTogether)) return;
  if (lost_ >= now - secondsTogether) doorEnded.wait(clock(), now + longestRequest);
}

void RelayClient::lead(const std::string& ticket) {
  Base::Monitor::Hold hold(monitor_);
  if (led_ < mostAgents) {
    led_++;
    agents_.start([this, ticket] {
      for (std::optional<std::string> next = ticket; next; next = nextWaiting()) join(*next);
    });
    return;
  }
  waiting_.push_back(ticket);
  if (waiting_.size() <= mostWaiting) return;
  waiting_.pop_front();  // who waits longest has most likely given up, or never meant to speak
  services_.log("mcp relay: too many agent lines; the oldest that waits is not taken");
}

std::optional<std::string> RelayClient::nextWaiting() {
  Base::Monitor::Hold hold(monitor_);
  if (waiting_.empty()) {
    led_--;
    return std::nullopt;
  }
  std::string ticket = std::move(waiting_.front());
  waiting_.pop_front();
  return ticket;
}

void RelayClient::join(const std::string& ticket) const {
  try {
    Greeted agent(services_.policy, "no greeting");
    agent.relay.send(RelayLine::take(ticket));
    TCPStream door("127.0.0.1", services_.port(), services_.policy.mcpRelayQuiet);
    TCPStream::join(agent.relay, door, [this](const auto& doorEnded) { keepEnd(doorEnded); });
  } catch (const std::exception& problem) {
    services_.log("mcp relay: agent line " + ticket.substr(0, 8) + ": " + problem.what());
  }
}

}  // namespace PlimLink
