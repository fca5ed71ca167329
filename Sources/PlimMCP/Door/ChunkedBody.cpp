#include "PlimMCP/Door/ChunkedBody.h"

#include <charconv>

namespace PlimMCP {
namespace {

/// Of the line before a chunk, and of all behind the last one.
constexpr size_t mostInLines = 4096;

const HTTPRequest::Bad bad{"bad chunk"};

/// The length that a chunk's line announces; what it says besides is for nobody here.
std::optional<size_t> sizeIn(std::string_view line) {
  line = line.substr(0, line.find_first_of("; \t"));
  size_t size = 0;
  const auto [end, error] = std::from_chars(line.data(), line.data() + line.size(), size, 16);
  return error == std::errc() && end == line.data() + line.size() ? std::optional(size) : std::nullopt;
}

}  // namespace

std::optional<HTTPRequest::Bad> ChunkedBody::read(std::string& bytes, std::string& body) {
  std::string_view rest = bytes;
  std::optional<HTTPRequest::Bad> problem;
  while (!rest.empty() && !isWhole() && !problem) {
    if (missing_ > 0) {
      const std::string_view piece = rest.substr(0, missing_);
      body += piece;
      missing_ -= piece.size();
      rest.remove_prefix(piece.size());
      continue;
    }
    const size_t end = rest.substr(0, mostInLines).find("\r\n");
    if (end == rest.npos) {
      if (rest.size() >= mostInLines) problem = bad;
      break;
    }
    problem = readLine(rest.substr(0, end));
    rest.remove_prefix(end + 2);
  }
  bytes.erase(0, bytes.size() - rest.size());
  return problem;
}

std::optional<HTTPRequest::Bad> ChunkedBody::readLine(std::string_view line) {
  // Readers that end a line at one of these would see other chunks.
  if (line.find_first_of(std::string_view("\r\n\0", 3)) != line.npos) return bad;
  if (next_ == Line::end) {
    next_ = Line::size;
    return line.empty() ? std::nullopt : std::optional(bad);
  }
  if (next_ == Line::last) {
    if (line.empty()) next_ = Line::none;
    unread_ += line.size();
    return unread_ <= mostInLines ? std::nullopt : std::optional(bad);
  }
  const std::optional<size_t> size = sizeIn(line);
  if (!size) return bad;
  if (*size > most_ - length_) return HTTPRequest::tooLong(most_);
  missing_ = *size;
  length_ += *size;
  next_ = missing_ > 0 ? Line::end : Line::last;
  return std::nullopt;
}

}  // namespace PlimMCP
