#pragma once

#include <cstddef>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Base/Files/Files.h"
#include "System/Limit.h"

/// Calls to web services.
namespace System::HTTPS {

/// No answer came; the message is one readable sentence.
struct Error : std::runtime_error {
  using std::runtime_error::runtime_error;
};

struct Request {
  std::string method = "GET";
  std::string url = {};
  std::vector<std::pair<std::string, std::string>> headers = {};
  std::string body = {};
  double seconds = 60;             ///< for all of it, from the name to the last byte
  size_t most = 64 * 1024 * 1024;  ///< bytes of an answer; a longer one is an error
  bool followsRedirects = false;
};

struct Response {
  int status = 0;
  std::map<std::string, std::string> headers;  ///< names in lower case; the last of each name
  std::string body;

  /// Whether a service may have refused what was signed with a time because the clock here is wrong: by the answer's
  /// own time it is off by more than a minute.
  bool mayBlameClock() const;
};

/// The calls as an interface, for whoever tests without a network.
class Caller {
 public:
  virtual ~Caller() = default;

  /// Makes the call and waits for the whole answer, whatever its status. Throws Error, also once the running call is
  /// stopped, and for a service that is not set up: that is never called.
  virtual Response send(const Request& request) const = 0;
  /// The same with the answer's body written to a file in place of the response. Nothing is written unless all of it
  /// came with a status of 200 to 299.
  virtual Response download(const Request& request, const Base::Path& file) const = 0;
};

class Client : public Caller {
 public:
  /// `authorities` is a PEM file of the certificates that servers are checked against, in place of the system's.
  explicit Client(Base::Path authorities = {}) : authorities_(std::move(authorities)) {}

  Response send(const Request& request) const override;
  Response download(const Request& request, const Base::Path& file) const override;

 private:
  Base::Path authorities_;
};

}  // namespace System::HTTPS
