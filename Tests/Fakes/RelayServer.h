#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Task.h"
#include "PlimProtocol/Reach/RelayLine.h"
#include "System/Crypto/P256.h"
#include "System/Net/Listener.h"

/// The relay for one host: agents connect to a port of it, and the host comes and takes each of them. It believes only
/// a host that proves its key.
class RelayServer {
 public:
  /// `name` is what it calls the host.
  explicit RelayServer(std::string name = "door.test", const std::string& address = "127.0.0.1", uint16_t port = 0,
                       uint16_t agentPort = 0)
      : name_(std::move(name)), hosts_(address, port), agents_(address, agentPort) {
    hostTask_ = accepting(hosts_, [this](std::shared_ptr<System::Stream> host) { greet(std::move(host)); });
    agentTask_ = accepting(agents_, [this](std::shared_ptr<System::Stream> agent) { announce(std::move(agent)); });
  }
  ~RelayServer() {
    hosts_.close();
    agents_.close();
  }

  uint16_t port() const { return hosts_.port(); }
  uint16_t agentPort() const { return agents_.port(); }

  bool isIn() const {
    std::lock_guard hold(lock_);
    return host_ != nullptr;
  }
  /// How often a host has come in.
  int times() const { return times_; }
  /// All that went through it, both ways.
  std::string carried() const {
    std::lock_guard hold(lock_);
    return carried_;
  }
  /// The next line of a connection; empty at its end.
  static std::string line(System::Stream& stream) {
    std::string line;
    for (char byte; stream.read({&byte, 1}) == 1; line += byte) {
      if (byte == '\n') return line;
    }
    return {};
  }

  /// Ends the host's line; agents stay connected.
  void cut() {
    std::lock_guard hold(lock_);
    if (host_) host_->close();
  }

 private:
  using Line = PlimProtocol::RelayLine;

  template <class Take>
  Base::Task accepting(System::Listener& listener, Take take) {
    return Base::Task("relay", [this, &listener, take] {
      try {
        while (true) {
          std::shared_ptr<System::Stream> peer = listener.accept();
          connections_.start([=] {
            try {
              take(peer);
            } catch (const System::NetError&) {
            }
          });
        }
      } catch (const System::NetError&) {
      }
    });
  }

  void greet(std::shared_ptr<System::Stream> host) {
    const std::string nonce = Base::randomBytes(16);
    host->write("plim-door 1 " + Base::base64(nonce) + "\n");
    const std::string said = line(*host);
    const std::vector<std::string_view> words = Base::words(said);
    if (words.size() == 2 && words[0] == "take") return join(std::string(words[1]), *host);
    const std::string proved = PlimProtocol::MCPRelay::signedBytes(nonce);
    if (words.size() != 3 || words[0] != "hello" ||
        !System::signedBy(Base::fromBase64(words[1]).value_or(""), Base::fromBase64(words[2]).value_or(""), proved)) {
      return host->write("no who are you\n");
    }
    {
      std::lock_guard hold(lock_);
      host_ = host;
    }
    times_++;
    host->write("ok " + name_ + "\n");
    while (!(line(*host)).empty()) host->write("pong\n");
    std::lock_guard hold(lock_);
    if (host_ == host) host_ = nullptr;
  }

  void announce(std::shared_ptr<System::Stream> agent) {
    const std::string ticket = Base::hex(Base::randomBytes(16));
    std::lock_guard hold(lock_);
    if (!host_) return;
    waiting_[ticket] = std::move(agent);
    host_->write("open " + ticket + "\n");
  }

  void join(const std::string& ticket, System::Stream& host) {
    std::shared_ptr<System::Stream> agent;
    {
      std::lock_guard hold(lock_);
      agent = waiting_[ticket];
      waiting_.erase(ticket);
    }
    if (!agent) return;
    Base::Task answers("relay", [&] { carry(host, *agent); });
    carry(*agent, host);
  }

  void carry(System::Stream& from, System::Stream& to) {
    char bytes[16384];
    try {
      while (const size_t count = from.read(bytes)) {
        to.write({bytes, count});
        std::lock_guard hold(lock_);
        carried_.append(bytes, count);
      }
    } catch (const System::NetError&) {
    }
    to.close();
    from.close();
  }

  const std::string name_;
  System::Listener hosts_, agents_;
  mutable std::mutex lock_;
  std::shared_ptr<System::Stream> host_;                            // guarded by lock_, as all below
  std::map<std::string, std::shared_ptr<System::Stream>> waiting_;  ///< agents, by their tickets
  std::string carried_;
  std::atomic<int> times_ = 0;
  Base::Tasks connections_{"relay"};
  Base::Task hostTask_, agentTask_;  // end first
};
