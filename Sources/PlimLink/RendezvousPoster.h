#pragma once

#include <optional>
#include <stdexcept>
#include <string>

#include "PlimProtocol/Messages/Push.h"
#include "PlimProtocol/Reach/Punch.h"
#include "PlimProtocol/Reach/RelayLine.h"
#include "PlimProtocol/Reach/Rendezvous.h"
#include "System/Crypto/Certificates.h"
#include "System/Crypto/P256.h"
#include "System/HTTPS/Client.h"

namespace PlimLink {

/// What the host asks of the rendezvous service, signed with its own key. Copies share the key; any thread may use it.
/// Each call waits for the answer. It throws Refused, and HTTPS::Error when none came.
class RendezvousPoster {
 public:
  struct Refused : std::runtime_error {
    Refused(int status, const std::string& words);
    int status;
  };

  /// Missing when the identity's key is not on the curve P-256. The caller outlives the poster.
  static std::optional<RendezvousPoster> make(const System::KeyAndCertificates& identity, const std::string& service,
                                              const System::HTTPS::Caller& web);

  /// The fingerprint by which the service and devices know the host.
  const std::string& host() const { return host_; }
  const PlimProtocol::Rendezvous& service() const { return service_; }

  void post(const PlimProtocol::HostWhereabouts& whereabouts) const;
  /// Refused with the status 410 when the device's token is gone.
  void push(const PlimProtocol::PushRequest& request) const;
  PlimProtocol::TURNCredentials turn(const PlimProtocol::TURNRequest& request) const;
  PlimProtocol::DoorNameAnswer doorName(const PlimProtocol::DoorNameRequest& request) const;
  /// Proves the key with a signature over the bytes.
  PlimProtocol::DoorReply::Proof prove(const std::string& bytes) const;
  std::string publicKey() const { return key_.publicKey(); }
  std::string sign(const std::string& bytes) const { return key_.sign(bytes); }

 private:
  RendezvousPoster(System::P256Key key, const std::string& service, const System::HTTPS::Caller& web);

  std::string send(std::string record, const std::string& url, const std::string& method, int expected) const;
  template <class Answer>
  Answer ask(std::string record, const std::string& url, const char* otherwise) const;

  System::P256Key key_;
  std::string host_;
  PlimProtocol::Rendezvous service_;
  const System::HTTPS::Caller* web_;
};

}  // namespace PlimLink
