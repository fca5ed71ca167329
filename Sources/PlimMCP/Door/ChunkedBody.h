#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "PlimMCP/Door/HTTPRequest.h"

namespace PlimMCP {

/// A request's body that comes in chunks: each is a line with its length in hex digits, its bytes and a line end. After
/// one without bytes come lines that nobody needs, up to an empty one.
class ChunkedBody {
 public:
  /// At most so many bytes are taken.
  explicit ChunkedBody(size_t most) : most_(most) {}

  /// Takes what it can read off the front of the bytes, and adds what that holds of the body; what follows the body
  /// stays. Gives why it can never become one.
  std::optional<HTTPRequest::Bad> read(std::string& bytes, std::string& body);

  bool isWhole() const { return next_ == Line::none; }

 private:
  /// What comes once the bytes of the chunk are there.
  enum class Line { size, end, last, none };

  std::optional<HTTPRequest::Bad> readLine(std::string_view line);

  const size_t most_;
  size_t length_ = 0;   ///< of all chunks so far
  size_t missing_ = 0;  ///< of the present one
  size_t unread_ = 0;   ///< in the last lines
  Line next_ = Line::size;
};

}  // namespace PlimMCP
