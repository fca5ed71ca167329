#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "Base/Text/Text.h"
#include "Base/Threads/Task.h"
#include "PlimProtocol/Reach/RelayLine.h"
#include "System/Net/Listener.h"

/// The relay for one host: agents connect to a port of it, and the host comes and takes each of them. It believes only
/// a host that proves its key.
class RelayServer {
 public:
  /// `name` is what it calls the host.
  explicit RelayServer(std::string name = "door.test", const std::string& address = "127.0.0.1", uint16_t port = 0,
                       uint16_t agentPort = 0);
  ~RelayServer();

  uint16_t port() const { return hosts_.port(); }
  uint16_t agentPort() const { return agents_.port(); }

  bool isIn() const;
  /// How often a host has come in.
  int times() const { return times_; }
  /// All that went through it, both ways.
  std::string carried() const;
  /// The next line of a connection; empty at its end.
  static std::string line(System::Stream& stream);

  /// Ends the host's line; agents stay connected.
  void cut();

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

  void greet(std::shared_ptr<System::Stream> host);

  void announce(std::shared_ptr<System::Stream> agent);

  void join(const std::string& ticket, System::Stream& host);

  void carry(System::Stream& from, System::Stream& to);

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
