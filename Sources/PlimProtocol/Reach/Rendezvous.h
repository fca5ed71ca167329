#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"

/// The outside service at which the host and its devices meet.
namespace PlimProtocol {

/// Its addresses. A host is named by the fingerprint of its key.
class Rendezvous {
 public:
  /// `base` is the service's address, without a path.
  explicit Rendezvous(std::string_view base);

  std::string hostURL(const std::string& host) const { return of({"hosts", host}); }
  std::string pushURL(const std::string& host) const { return of({"hosts", host, "push"}); }
  std::string turnURL(const std::string& host) const { return of({"hosts", host, "turn"}); }
  std::string reviewURL(const std::string& host) const { return of({"hosts", host, "review"}); }
  /// Gives the name of the host's door for agents elsewhere.
  std::string nameURL(const std::string& host) const { return of({"hosts", host, "name"}); }
  /// Takes devices' requests to punch.
  std::string punchURL(const std::string& host) const { return of({"hosts", host, "punch"}); }
  /// The host's door, a WebSocket.
  std::string doorURL(const std::string& host) const;
  std::string vaultURL(const std::string& vault, const std::string& operation) const;
  std::string joinURL(const std::string& id, bool answer = false) const;
  std::string accountURL(const std::optional<std::string>& account, const std::string& operation) const;

 private:
  std::string of(const std::vector<std::string_view>& parts) const;

  std::string base_;
};

/// Where the host can be reached from anywhere.
struct HostWhereabouts {
  std::vector<std::string> addresses;
  uint16_t port = 0;
  int64_t at = 0;  ///< seconds since 1970
  bool operator==(const HostWhereabouts&) const = default;
};
BASE_JSON(HostWhereabouts);

struct TURNRequest {
  int64_t at = 0;
  int64_t ttl = 0;  ///< seconds
  bool operator==(const TURNRequest&) const = default;
};
BASE_JSON(TURNRequest);

struct TURNCredentials {
  struct Server {
    std::string host;
    uint16_t port = 0;
    bool operator==(const Server&) const = default;
  };

  std::vector<std::string> urls;
  std::string username;
  std::string credential;
  int64_t ttl = 0;

  /// The first that speaks plain UDP.
  std::optional<Server> server() const;
  bool operator==(const TURNCredentials&) const = default;
};
BASE_JSON(TURNCredentials);

}  // namespace PlimProtocol
