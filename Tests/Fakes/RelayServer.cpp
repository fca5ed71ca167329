#include "Fakes/RelayServer.h"

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "System/Crypto/P256.h"

RelayServer::RelayServer(std::string name, const std::string& address, uint16_t port, uint16_t agentPort)
    : name_(std::move(name)), hosts_(address, port), agents_(address, agentPort) {
  hostTask_ = accepting(hosts_, [this](std::shared_ptr<System::Stream> host) { greet(std::move(host)); });
  agentTask_ = accepting(agents_, [this](std::shared_ptr<System::Stream> agent) { announce(std::move(agent)); });
}

RelayServer::~RelayServer() {
  hosts_.close();
  agents_.close();
}

bool RelayServer::isIn() const {
  std::lock_guard hold(lock_);
  return host_ != nullptr;
}

std::string RelayServer::carried() const {
  std::lock_guard hold(lock_);
  return carried_;
}

std::string RelayServer::line(System::Stream& stream) {
  std::string line;
  for (char byte; stream.read({&byte, 1}) == 1; line += byte) {
    if (byte == '\n') return line;
  }
  return {};
}

void RelayServer::cut() {
  std::lock_guard hold(lock_);
  if (host_) host_->close();
}

void RelayServer::greet(std::shared_ptr<System::Stream> host) {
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

void RelayServer::announce(std::shared_ptr<System::Stream> agent) {
  const std::string ticket = Base::hex(Base::randomBytes(16));
  std::lock_guard hold(lock_);
  if (!host_) return;
  waiting_[ticket] = std::move(agent);
  host_->write("open " + ticket + "\n");
}

void RelayServer::join(const std::string& ticket, System::Stream& host) {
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

void RelayServer::carry(System::Stream& from, System::Stream& to) {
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
