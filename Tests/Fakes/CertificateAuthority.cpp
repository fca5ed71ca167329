#include "Fakes/CertificateAuthority.h"

#include "System/HTTPS/Client.h"

CertificateAuthority::CertificateAuthority(int64_t validity) : validity_(validity) {
  dns_.emplace(
      System::Launch{.program = "pebble-challtestsrv",
                     .arguments = {"-dns01", "127.0.0.1:" + dnsPort_, "-management", "127.0.0.1:" + publishPort_,
                                   "-http01", "", "-https01", "", "-tlsalpn01", ""}});
  start();
}

void CertificateAuthority::publish(const std::string& name, const std::optional<std::string>& proof) const {
  publish("http://127.0.0.1:" + publishPort_, name, proof);
}

void CertificateAuthority::publish(const std::string& dns, const std::string& name,
                                   const std::optional<std::string>& proof) {
  const std::string host = "_acme-challenge." + name + ".";
  const Base::JSON record = proof ? Base::JSON{{"host", host}, {"value", *proof}} : Base::JSON{{"host", host}};
  System::HTTPS::Client().send(
      {.method = "POST", .url = dns + (proof ? "/set-txt" : "/clear-txt"), .body = record.encoded()});
}

std::string CertificateAuthority::root() const {
  return System::HTTPS::Client(trusted()).send({.url = "https://localhost:" + managementPort_ + "/roots/0"}).body;
}

void CertificateAuthority::start() {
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

bool CertificateAuthority::answers() const {
  try {
    publish("started", std::nullopt);
    return System::HTTPS::Client(trusted()).send({.url = directory()}).status == 200;
  } catch (const System::HTTPS::Error&) {
    return false;
  }
}
