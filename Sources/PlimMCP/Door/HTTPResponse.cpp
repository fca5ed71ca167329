#include "PlimMCP/Door/HTTPResponse.h"

#include <algorithm>
#include <array>
#include <utility>

namespace PlimMCP {
namespace {

std::string_view reasonOf(int status) {
  static constexpr auto reasons = std::to_array<std::pair<int, std::string_view>>({{200, "OK"},
                                                                                   {201, "Created"},
                                                                                   {202, "Accepted"},
                                                                                   {204, "No Content"},
                                                                                   {302, "Found"},
                                                                                   {303, "See Other"},
                                                                                   {400, "Bad Request"},
                                                                                   {401, "Unauthorized"},
                                                                                   {403, "Forbidden"},
                                                                                   {404, "Not Found"},
                                                                                   {405, "Method Not Allowed"},
                                                                                   {409, "Conflict"},
                                                                                   {410, "Gone"},
                                                                                   {413, "Content Too Large"},
                                                                                   {415, "Unsupported Media Type"},
                                                                                   {429, "Too Many Requests"},
                                                                                   {500, "Internal Server Error"},
                                                                                   {501, "Not Implemented"},
                                                                                   {502, "Bad Gateway"},
                                                                                   {503, "Service Unavailable"},
                                                                                   {504, "Gateway Timeout"}});
  auto found = std::ranges::find(reasons, status, &std::pair<int, std::string_view>::first);
  return found == reasons.end() ? "Answer" : found->second;
}

/// A line break would end the header and begin whatever follows it.
void append(std::string& head, std::string_view name, std::string_view value) {
  size_t start = head.size();
  head.append(name).append(": ").append(value);
  std::replace_if(
      head.begin() + static_cast<ptrdiff_t>(start), head.end(), [](char c) { return c == '\r' || c == '\n'; }, ' ');
  head.append("\r\n");
}

}  // namespace

HTTPResponse HTTPResponse::text(int status, std::string_view text) {
  return {status, std::string(text), "text/plain; charset=utf-8"};
}

std::string HTTPResponse::head() const {
  std::string head = "HTTP/1.1 " + std::to_string(status) + " ";
  head.append(reasonOf(status)).append("\r\n");
  append(head, "Content-Length", std::to_string(body.size()));
  if (!contentType.empty()) append(head, "Content-Type", contentType);
  if (close) append(head, "Connection", "close");
  for (const auto& [name, value] : headers) append(head, name, value);
  return head + "\r\n";
}

}  // namespace PlimMCP
