#include "PlimHost/Door/RelayDoor.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Threads/Mailbox.h"
#include "Fakes/CertificateAuthority.h"
#include "Fakes/RelayServer.h"
#include "Fakes/RendezvousServer.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Door/RemoteDoorFile.h"

using namespace plim_host;
using testing::HasSubstr;
using testing::Not;
using testing::ThrowsMessage;

namespace {

struct EchoDoor : PlimMCP::HTTPDoor {
  PlimMCP::HTTPResponse respond(const PlimMCP::HTTPRequest& request) const override {
    return PlimMCP::HTTPResponse::text(200, request.body);
  }
  bool hasSignIn() const override { return true; }
};

/// A host with all the services that a door for agents elsewhere needs.
struct RelayDoorTest : testing::Test {
  explicit RelayDoorTest(int64_t validity = 90 * 86400) : authority(validity) {
    std::filesystem::remove_all(DoorCertificate::root());
    service.domain = "localhost";
    service.publish = [this](const auto& name, const auto& proof) { authority.publish(name, proof); };
    policy.mcpRelayHost = "127.0.0.1";
    policy.mcpRelayPort = relay.port();
    policy.mcpRelayRenewCheck = 0.5;
    policy.mcpRelayRenewBefore = 100 * 86400;  // all are due that are not new
    policy.acmeDirectory = authority.directory();
    policy.acmeRecordSettle = 0;
    policy.acmePoll = policy.doorRetryFirstDelay = 0.1;
  }

  void start() {
    door.emplace(RelayDoor::Services{.policy = policy,
                                     .poster = poster,
                                     .web = web,
                                     .door = std::make_shared<EchoDoor>(),
                                     .log = [this](const std::string& line) { log.put(line); },
                                     .state = [](const auto&) {}});
    task = Base::Task("door", [this] { door->run(); });
  }
  void stop() {
    task = {};
    door.reset();
  }
  bool says(const std::string& words) {
    return eventually([&] {
      const std::optional<std::string> line = log.takeNow();
      return line && line->find(words) != line->npos;
    });
  }

  std::string name() const { return PlimProtocol::MCPRelay::doorName(poster.host(), "localhost"); }
  /// An agent elsewhere says something and gets it back.
  std::string call(const std::string& text) const {
    const Base::Path trusted = Base::homeFolder() / "root.pem";
    Base::writeFile(trusted, root);
    return System::HTTPS::Client(trusted)
        .send({.method = "POST", .url = "https://" + name() + ":" + std::to_string(relay.agentPort()), .body = text})
        .body;
  }

  CertificateAuthority authority;
  std::string root = authority.root();
  RendezvousServer service;
  RelayServer relay;
  PlimCore::Policy policy;
  const System::HTTPS::Client web{authority.trusted()};
  const PlimLink::RendezvousPoster poster =
      PlimLink::RendezvousPoster::make(System::openPKCS12(System::newIdentity("host", 1, "p"), "p"), service.address(),
                                       web)
          .value();
  Base::Mailbox<std::string> log;
  std::optional<RelayDoor> door;
  Base::Task task;
};

TEST_F(RelayDoorTest, LetsAgentsInWhomOnlyTheHostUnderstands) {
  start();
  ASSERT_TRUE(says("in as door.test through 127.0.0.1"));
  EXPECT_EQ(RemoteDoorFile::load(), (RemoteDoorFile::State{.url = "https://" + name() + "/mcp"}));
  EXPECT_EQ(call("open sesame"), "open sesame");
  EXPECT_THAT(relay.carried(), Not(HasSubstr("sesame")));

  const std::string much(3'000'000, 'x');
  EXPECT_EQ(call(much), much);
  relay.cut();
  ASSERT_TRUE(eventually([&] { return relay.times() == 2 && relay.isIn(); }));
  EXPECT_EQ(call("again"), "again");
}

/// Calls go on while the certificate is replaced, and with the authority and the service of names away.
TEST_F(RelayDoorTest, RenewsBesideTheCallsOfAgents) {
  start();
  ASSERT_TRUE(says("in as "));
  std::atomic<int> calls = 0;
  std::atomic<bool> over = false;
  Base::Task agent("agent", [&] {
    while (!over) {
      EXPECT_EQ(call("hello"), "hello");
      calls++;
    }
  });
  const DoorCertificate certificate(name());
  /// A certificate of that age takes the place of the one on the disk.
  const auto became = [&](int days) {
    const Base::Path folder = DoorCertificate::root() / name(), settings = folder / "old.cnf";
    const auto day = [](int from) {
      return Base::Date{Base::Date::now().since1970 + from * 86400.0}.iso8601(false).substr(0, 10);
    };
    const auto compact = [&](int from) { return Base::replaced(day(from), "-", "") + "000000Z"; };
    Base::writeFile(folder / "index.txt", "");
    Base::writeFile(settings, "[ca]\ndefault_ca = d\n[d]\ndatabase = " + (folder / "index.txt").string() +
                                  "\nnew_certs_dir = " + folder.string() +
                                  "\nrand_serial = yes\ndefault_md = sha256\npolicy = p\n[p]\ncommonName = supplied\n");
    const auto openssl = [](const std::vector<std::string>& arguments) {
      const System::Finished done = System::run("openssl", arguments);
      EXPECT_TRUE(done.exit.good()) << done.errors;
    };
    openssl({"req", "-new", "-key", folder / "key.pem", "-subj", "/CN=a", "-out", folder / "old.csr"});
    openssl({"ca", "-batch", "-notext", "-selfsign", "-config", settings, "-keyfile", folder / "key.pem", "-in",
             folder / "old.csr", "-startdate", compact(-days), "-enddate", compact(9), "-out", folder / "chain.pem"});
  };
  const auto old = Base::readFile(DoorCertificate::root() / name() / "chain.pem");
  became(365);
  EXPECT_TRUE(says("is due; renewing"));
  EXPECT_TRUE(says("TLS on 127.0.0.1:"));
  EXPECT_NE(Base::readFile(DoorCertificate::root() / name() / "chain.pem"), old);

  authority.end();
  service.domain.clear();
  became(365);
  EXPECT_TRUE(says("the old certificate serves on"));
  const int before = calls;
  EXPECT_TRUE(eventually([&] { return calls > before + 5; }));
  EXPECT_EQ(relay.times(), 1) << "the line to the relay stands";
  over = true;
  agent.join();

  stop();
  start();
  EXPECT_TRUE(says("the door keeps its name"));
  EXPECT_TRUE(says("in as "));
  EXPECT_EQ(call("hello"), "hello");
}

struct ShortDoorTest : RelayDoorTest {
  ShortDoorTest() : RelayDoorTest(9) {}
};

TEST_F(ShortDoorTest, ClosesWhenTheCertificateHasEndedAndThereIsNoNewOne) {
  start();
  ASSERT_TRUE(says("in as "));
  EXPECT_EQ(call("short"), "short") << "a certificate just issued is served whatever its life";
  authority.end();
  EXPECT_TRUE(says("again in "));
  EXPECT_TRUE(eventually([] { return RemoteDoorFile::load().value().problem.has_value(); }));
  authority.start();
  root = authority.root();
  EXPECT_TRUE(says("in as "));
  EXPECT_EQ(call("back"), "back");
}

TEST_F(RelayDoorTest, KeepsTheOldCertificateWhenANewOneDoesNotFit) {
  const DoorCertificate one("one.test"), other("other.test");
  EXPECT_FALSE(one.isGood(0));
  one.request();
  other.request();
  const auto signedBy = [](const DoorCertificate& its) {
    const Base::Path folder = DoorCertificate::root() / its.name(), made = folder / "test.pem";
    EXPECT_TRUE(System::run("openssl",
                            {"req", "-x509", "-key", folder / "key.pem", "-days", "9", "-subj", "/CN=a", "-out", made})
                    .exit.good());
    return Base::readFile(made).value();
  };
  one.install(signedBy(one));
  EXPECT_TRUE(one.isGood(8 * 86400));
  EXPECT_FALSE(one.isGood(10 * 86400));
  EXPECT_FALSE(one.isDue(30 * 86400)) << "it is new";
  EXPECT_THAT([&] { one.install(signedBy(other)); },
              ThrowsMessage<DoorCertificate::Failed>(HasSubstr("openssl pkcs12: ")));
  EXPECT_TRUE(one.isGood(8 * 86400));
  one.identity();
  EXPECT_EQ(std::filesystem::status(DoorCertificate::root() / "one.test/door.p12").permissions(),
            std::filesystem::perms(0600));
  for (const std::string& name :
       std::vector<std::string>{"..", "a..b", "", "a/b", "-a.b", "a b.c", std::string(64, 'a') + ".b"}) {
    EXPECT_THROW(DoorCertificate{name}, DoorCertificate::Failed) << name;
  }
}

}  // namespace
