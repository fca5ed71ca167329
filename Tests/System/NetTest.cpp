#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include "Fakes/FakeClock.h"
#include "Fakes/TestIdentity.h"
#include "System/Crypto/Certificates.h"
#include "System/Net/Listener.h"
#include "System/Net/SocketOwner.h"
#include "System/Processes/Child.h"

using namespace System;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

/// Both ends of a plain connection.
struct Pair {
  Listener listener{"127.0.0.1", 0};
  std::unique_ptr<Stream> client = connect("127.0.0.1", listener.port());
  std::unique_ptr<Stream> server = listener.accept();
};

std::string readAll(Stream& stream) {
  std::string all;
  char buffer[10000];
  while (size_t count = stream.read(buffer)) all.append(buffer, count);
  return all;
}

TEST(Net, CarriesBytesBothWays) {
  Pair pair;
  std::string much(5'000'000, 'x');  // far more than the system keeps for a reader
  Base::Task writer("writer", [&] {
    pair.client->write(much);
    pair.client->finish();
  });
  EXPECT_EQ(readAll(*pair.server), much);
  pair.server->write("answer");
  pair.server->close();
  EXPECT_EQ(readAll(*pair.client), "answer");
  EXPECT_EQ(pair.server->peer().host, "127.0.0.1");
  EXPECT_EQ(pair.client->peer(), (Address{"127.0.0.1", pair.listener.port()}));
}

TEST(Net, TakesNobodyElsesPrograms) {
  if (getuid() != 0) GTEST_SKIP() << "only root can be somebody else";
  Listener listener("127.0.0.1", 0);
  listener.onlyOwn();
  std::unique_ptr<Stream> taken;
  Base::Task accepting("accept", [&] { taken = listener.accept(); });
  const std::string port = std::to_string(listener.port());
  const std::string call = "exec 3<>/dev/tcp/127.0.0.1/" + port + "; wc -c <&3";
  const Finished other =
      run("setpriv", {"--reuid=65534", "--regid=65534", "--clear-groups", "/bin/bash", "-c", call}, {.seconds = 30});
  EXPECT_EQ(other.output, "0\n") << other.errors;
  const std::unique_ptr<Stream> own = connect("127.0.0.1", listener.port());
  accepting.join();
  EXPECT_EQ(ownerOfSocket("127.0.0.1", taken->peer().port, listener.port()), getuid());
  EXPECT_EQ(ownerOfSocket("127.0.0.1", listener.port(), 0), getuid());
  EXPECT_EQ(ownerOfSocket("127.0.0.1", 1, 0), std::nullopt);
  EXPECT_EQ(processBehind(taken->descriptor()), getpid());
  for (pid_t likely : {0, getpid(), 1}) EXPECT_EQ(listenersOn(listener.port(), likely), std::set{getpid()});
  EXPECT_EQ(listenersOn(1), std::nullopt);
}

TEST(Net, ReadsWithoutWaiting) {
  Pair pair;
  char buffer[3];
  EXPECT_EQ(pair.server->readNow(buffer), std::nullopt);
  pair.client->write("four");
  pollfd watched{pair.server->descriptor(), POLLIN, 0};
  ASSERT_EQ(poll(&watched, 1, 20000), 1);
  EXPECT_EQ(pair.server->readNow(buffer), 3u);
  EXPECT_EQ(pair.server->readNow(buffer), 1u);
}

TEST(Net, ClosingWakesBothSides) {
  Pair pair;
  char buffer[10];
  Base::Task closer("closer", [&] { pair.server->close(); });
  EXPECT_THROW(pair.server->read(buffer), NetStopped);
  EXPECT_EQ(pair.client->read(buffer), 0u);
  closer.join();
  // Writing to a peer that is gone is an error, not a signal that ends the program.
  EXPECT_THROW(
      {
        while (true) pair.client->write(std::string(100000, 'x'));
      },
      NetError);
  Base::Task listenerCloser("closer", [&] { pair.listener.close(); });
  EXPECT_THROW(pair.listener.accept(), NetStopped);
}

TEST(Net, EveryWaitHasALimitAndStops) {
  Pair pair;
  FakeClock clock;
  char buffer[10];
  Limit late{&clock, clock.now()};
  EXPECT_THROW(pair.server->read(buffer, late), NetTimeout);
  EXPECT_THROW(pair.listener.accept(late), NetTimeout);
  EXPECT_THROW(pair.server->write(std::string(50'000'000, 'x'), late), NetTimeout);

  std::stop_source source;
  auto scope = Base::stoppingWith(source.get_token());
  Base::Task stopper("stopper", [&] { source.request_stop(); });
  EXPECT_THROW(pair.server->read(buffer), NetStopped);
  EXPECT_THROW(pair.listener.accept(), NetStopped);
}

TEST(Net, ErrorsAreSentences) {
  Listener taken("127.0.0.1", 0);
  std::string port = std::to_string(taken.port());
  EXPECT_THAT([&] { Listener("127.0.0.1", taken.port()); },
              ThrowsMessage<NetError>("Port " + port + " of 127.0.0.1 is taken by another program."));
  taken.close();
  EXPECT_THAT([&] { connect("127.0.0.1", taken.port()); },
              ThrowsMessage<NetError>("No connection to 127.0.0.1 port " + port + ": Connection refused."));
  EXPECT_THAT([] { connect("nowhere.invalid", 1, Limit::in(20)); },
              ThrowsMessage<NetError>(HasSubstr("nowhere.invalid")));
}

/// What the command-line client gets for what it says, with some more arguments.
Finished askEncrypted(uint16_t port, std::vector<std::string> more, std::string text) {
  std::vector<std::string> arguments{"s_client", "-connect", "127.0.0.1:" + std::to_string(port), "-ign_eof"};
  arguments.insert(arguments.end(), more.begin(), more.end());
  return run("openssl", arguments, {.input = std::move(text), .seconds = 20});
}

class TLS : public testing::Test {
 protected:
  /// Serves one connection by sending back what comes, in capitals where it can.
  void echoOnce() {
    std::unique_ptr<Stream> stream = listener.accept();
    try {
      std::string text;
      char buffer[4];  // less than a record, so that some stays in the library
      while (text.find('\n') == text.npos) {
        size_t count = stream->read(buffer);
        if (!count) return;
        text.append(buffer, count);
      }
      stream->write("got " + text);
      stream->finish();
    } catch (const NetError& error) {
      failure = error.what();
    }
  }
  TestIdentity files;
  Listener listener{"127.0.0.1", 0, files.identity()};
  std::string failure;
};

TEST_F(TLS, SpeaksTheVersionsItShould) {
  for (const char* version : {"-tls1_2", "-tls1_3"}) {
    Base::Task server("server", [&] { echoOnce(); });
    Finished client = askEncrypted(listener.port(), {version, "-alpn", "http/1.1,h2"}, "a longer text\n");
    server.join();
    EXPECT_THAT(client.output, HasSubstr("got a longer text\n")) << failure << client.errors;
    EXPECT_THAT(client.output, HasSubstr("ALPN protocol: http/1.1"));
  }
  Base::Task server("server", [&] { echoOnce(); });
  Finished client = askEncrypted(listener.port(), {"-tls1_1", "-cipher", "ALL:@SECLEVEL=0"}, "text\n");
  server.join();
  EXPECT_THAT(client.output, Not(HasSubstr("got text")));
  EXPECT_THAT(failure, HasSubstr("unsupported protocol"));
}

TEST_F(TLS, ReadsAnIdentityFromItsFile) {
  Base::Path file = files.key().parent_path() / "identity.p12";
  Finished made = run("openssl", {"pkcs12", "-export", "-in", files.certificate(), "-inkey", files.key(), "-out", file,
                                  "-passout", "pass:right"});
  ASSERT_TRUE(made.exit.good()) << made.errors;
  KeyAndCertificates held = openPKCS12(Base::readFile(file).value(), "right");
  EXPECT_NO_THROW(Identity::of(held));
  TestIdentity other;
  held.certificates = {"no certificate"};
  EXPECT_THROW(Identity::of(held), NetError);
  EXPECT_THROW(Identity::fromPEM(Base::readFile(files.certificate()).value(), Base::readFile(other.key()).value()),
               NetError);
}

}  // namespace
