#pragma once

#include <fmt/format.h>

#include <optional>
#include <string>

#include "Base/JSON/JSON.h"
#include "Fakes/Eventually.h"
#include "Fakes/TestIdentity.h"
#include "System/HTTPS/Client.h"
#include "System/Net/Listener.h"

/// A certificate authority that speaks ACME, with a DNS of its own in which the test publishes.
class CertificateAuthority {
 public:
  /// Its certificates are good for so many seconds.
  explicit CertificateAuthority(int64_t validity = 90 * 86400) : validity_(validity) {
    dns_.emplace(
        System::Launch{.program = "pebble-challtestsrv",
                       .arguments = {"-dns01", "127.0.0.1:" + dnsPort_, "-management", "127.0.0.1:" + publishPort_,
                                     "-http01", "", "-https01", "", "-tlsalpn01", ""}});
    start();
  }

  std::string directory() const { return "https://localhost:" + port_ + "/dir"; }
  /// By which clients know the authority itself.
  Base::Path trusted() const { return identity_.certificate(); }

  void publish(const std::string& name, const std::optional<std::string>& proof) const {
    publish("http://127.0.0.1:" + publishPort_, name, proof);
  }
  /// Sets the record with a name's proof in the DNS that is managed there, or clears it.
  static void publish(const std::string& dns, const std::string& name, const std::optional<std::string>& proof) {
    const std::string host = "_acme-challenge." + name + ".";
    const Base::JSON record = proof ? Base::JSON{{"host", host}, {"value", *proof}} : Base::JSON{{"host", host}};
    System::HTTPS::Client().send(
        {.method = "POST", .url = dns + (proof ? "/set-txt" : "/clear-txt"), .body = record.encoded()});
  }
  /// By which clients know the certificates that it gave out, in PEM.
  std::string root() const {
    return System::HTTPS::Client(trusted()).send({.url = "https://localhost:" + managementPort_ + "/roots/0"}).body;
  }

  /// Is away until it starts again, with new certificates of its own.
  void end() { authority_.reset(); }
  void start() {
    const Base::Path file = identity_.certificate().parent_path() / "authority.json";
    Base::writeFile(file, Base::JSON{{"pebble",
                                      {{"listenAddress", "127.0.0.1:" + port_},
                                       {"managementListenAddress", "127.0.0.1:" + managementPort_},
                                       {"certificate", identity_.certificate().string()},
                                       {"privateKey", identity_.key().string()},
                                       {"certificateValidityPeriod", validity_}}}}
                              .encoded());
    System::Environment environment = System::ownEnvironment();
    environment["PEBBLE_VA_NOSLEEP"] = "1";
    environment["PEBBLE_WFE_NONCEREJECT"] = "0";
    authority_.emplace(System::Launch{.program = "pebble",
                                      .arguments = {"-config", file, "-dnsserver", "127.0.0.1:" + dnsPort_},
                                      .environment = environment});
    if (!eventually([&] { return answers(); })) throw std::runtime_error("the certificate authority does not start");
  }

 private:
  static std::string freePort() { return std::to_string(System::Listener("127.0.0.1", 0).port()); }

  bool answers() const {
    try {
      publish("started", std::nullopt);
      return System::HTTPS::Client(trusted()).send({.url = directory()}).status == 200;
    } catch (const System::HTTPS::Error&) {
      return false;
    }
  }

  const int64_t validity_;
  const TestIdentity identity_;
  const std::string port_ = freePort(), managementPort_ = freePort(), dnsPort_ = freePort(), publishPort_ = freePort();
  std::optional<System::Child> dns_, authority_;
};
