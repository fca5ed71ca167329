#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace PlimMCP {

/// Hears that an answer is out. One that ends without that broke off.
class Receipt {
 public:
  virtual ~Receipt() = default;
  virtual void sent() = 0;
};

struct HTTPResponse {
  int status = 200;
  std::string body = {};
  std::string contentType = {};
  bool close = false;  ///< the connection ends after this answer
  std::map<std::string, std::string> headers = {};
  std::optional<std::string> note = {};  ///< a line for the host's log
  std::shared_ptr<Receipt> receipt = {};

  /// Plain text.
  static HTTPResponse text(int status, std::string_view text);

  /// What is sent before the body.
  std::string head() const;
  /// All that is sent.
  std::string bytes() const { return head() + body; }

  bool operator==(const HTTPResponse&) const = default;
};

}  // namespace PlimMCP
