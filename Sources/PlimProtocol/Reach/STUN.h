#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Text/Bytes.h"
#include "PlimProtocol/Reach/UDPEndpoint.h"

/// Asking a server under which address the internet sees a socket (RFC 5389).
namespace PlimProtocol::STUN {

constexpr uint32_t cookie = 0x2112A442;
constexpr size_t headerSize = 20, idSize = 12;

/// The number at a place of a message.
template <class T>
T numberAt(std::string_view message, size_t at) {
  message.remove_prefix(at);
  return Base::take<T>(message);
}

/// An answer that tells no address; `what()` says why.
struct Failure : std::runtime_error {
  using std::runtime_error::runtime_error;
};

std::string newID();
std::string bindingRequest(std::string_view id);
bool isBindingSuccess(std::string_view datagram);
/// The address that the answer to the request with that id tells. Throws Failure.
UDPEndpoint mapped(std::string_view datagram, std::string_view id);

/// The value of an attribute that holds an address: as it stands, or hidden from routers that would change it. Missing
/// unless it is IPv4.
std::optional<UDPEndpoint> addressOf(std::string_view value, bool hidden);

/// Requests under way.
class Asks {
 public:
  struct Ask {
    std::string id;
    std::string request;
  };

  Ask ask();
  /// Offers a datagram to every request that has no answer.
  void heard(std::string_view datagram);
  /// Whether one of them has no answer yet.
  bool waiting(const std::vector<std::string>& ids) const;
  /// The answers to those requests in their order; all of them are forgotten.
  std::vector<UDPEndpoint> take(const std::vector<std::string>& ids);
  void reset() { *this = {}; }

 private:
  std::map<std::string, UDPEndpoint> answers_;
  std::set<std::string> open_;
};

}  // namespace PlimProtocol::STUN
