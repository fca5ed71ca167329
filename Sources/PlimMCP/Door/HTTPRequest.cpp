#include "PlimMCP/Door/HTTPRequest.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "Base/Text/Text.h"
#include "PlimMCP/Door/ChunkedBody.h"
#include "PlimMCP/Door/HTTPLimits.h"

namespace PlimMCP {
namespace {

using Bad = HTTPRequest::Bad;

/// Takes the text before the next line end off the front.
std::string_view nextLine(std::string_view& text) {
  size_t end = text.find("\r\n");
  std::string_view line = text.substr(0, end);
  text.remove_prefix(end == text.npos ? text.size() : end + 2);
  return line;
}

/// Readers that end a line at one of these would see other headers.
bool isOneLine(std::string_view line) {
  return std::ranges::none_of(line, [](char c) { return c == '\r' || c == '\n' || c == '\0'; });
}

/// Reads a header line into the request; false when it is none. Of several lengths only equal ones can be trusted: two
/// readers that disagree about them would see different requests.
bool readHeader(std::string_view line, HTTPRequest& request, bool& lengthsDiffer) {
  size_t colon = line.find(':');
  if (!isOneLine(line) || colon == line.npos || line.substr(0, colon).find_first_of(" \t") != line.npos) return false;
  std::string_view value = Base::trimmedBlanks(line.substr(colon + 1));
  auto [header, isNew] = request.headers.try_emplace(Base::lower(line.substr(0, colon)), value);
  if (isNew) return true;
  if (header->first == "content-length" && header->second != value) lengthsDiffer = true;
  if (header->first == "transfer-encoding") {
    header->second.append(", ").append(value);  // one after the other
  } else {
    header->second = value;
  }
  return true;
}

/// The announced length of the body; missing when it is wrong.
std::optional<size_t> bodyLength(const HTTPRequest& request) {
  auto header = request.headers.find("content-length");
  if (header == request.headers.end()) return 0;
  std::optional<int64_t> length = Base::wholeNumber(header->second);
  if (!length || *length < 0) return std::nullopt;
  return static_cast<size_t>(*length);
}

/// Whether the body comes in chunks, or why it cannot be read. Readers that disagree about its end would see different
/// requests.
std::variant<bool, Bad> chunking(const HTTPRequest& request) {
  const auto header = request.headers.find("transfer-encoding");
  if (header == request.headers.end()) return false;
  if (Base::lower(header->second) != "chunked") return Bad{"this transfer coding is not supported", 501};
  if (request.isOld || request.headers.contains("content-length")) return Bad{"bad transfer coding"};
  return true;
}

}  // namespace

HTTPRequest::Bad HTTPRequest::tooLong(size_t most) {
  return {"too long: at most " + std::to_string(most) + " bytes are taken here", 413};
}

std::string_view HTTPRequest::header(std::string_view name) const {
  auto found = headers.find(name);
  return found == headers.end() ? std::string_view() : found->second;
}

bool HTTPRequest::isLast() const {
  const std::string wish = Base::lower(header("connection"));
  return isOld ? wish != "keep-alive" : wish == "close";
}

std::optional<std::string> HTTPRequest::base() const {
  auto forwarded = headers.find("x-forwarded-host");
  std::string_view host = forwarded == headers.end() ? header("host") : forwarded->second;
  return host.empty() ? std::nullopt : std::optional("https://" + std::string(host));
}

HTTPRequest::Head HTTPRequest::head(std::string_view bytes, size_t maxBody, size_t maxFileBody) {
  constexpr std::string_view end = "\r\n\r\n";
  size_t length = bytes.substr(0, HTTPLimits::head).find(end);
  if (length == bytes.npos) return bytes.size() > HTTPLimits::head ? Head(Bad{"headers too long"}) : Head(Incomplete());

  std::string repaired;
  std::string_view text = bytes.substr(0, length);
  if (!Base::isValidUTF8(text)) text = repaired = Base::repaired(text);

  Ready ready{.bodyStart = length + end.size()};
  HTTPRequest& request = ready.request;
  std::string_view first = nextLine(text);
  std::vector<std::string_view> words = Base::split(first, ' ');
  if (!isOneLine(first) || words.size() != 3 || !words[2].starts_with("HTTP/1.")) return Bad{"not an HTTP/1 request"};
  request.method = words[0];
  request.path = words[1];
  request.isOld = words[2] == "HTTP/1.0";
  bool lengthsDiffer = false;
  while (!text.empty()) {
    if (!readHeader(nextLine(text), request, lengthsDiffer)) return Bad{"bad header line"};
  }
  const std::variant<bool, Bad> chunked = chunking(request);
  if (const Bad* bad = std::get_if<Bad>(&chunked)) return *bad;
  ready.isChunked = std::get<bool>(chunked);
  ready.most = request.isForFiles() ? std::max(maxBody, maxFileBody) : maxBody;
  const std::optional<size_t> announced = bodyLength(request);
  if (!announced || lengthsDiffer) return Bad{"bad Content-Length"};
  if (*announced > ready.most) return tooLong(ready.most);
  ready.length = *announced;
  return ready;
}

HTTPRequest::Parse HTTPRequest::parse(std::string_view bytes, size_t maxBody, size_t maxFileBody) {
  Head outcome = head(bytes, maxBody, maxFileBody);
  if (auto* bad = std::get_if<Bad>(&outcome)) return std::move(*bad);
  auto* ready = std::get_if<Ready>(&outcome);
  if (!ready || bytes.size() - ready->bodyStart < ready->length) return Incomplete();
  std::string rest(bytes.substr(ready->bodyStart));
  std::string& body = ready->request.body;
  if (ready->isChunked) {
    ChunkedBody chunks(ready->most);
    if (std::optional<Bad> bad = chunks.read(rest, body)) return std::move(*bad);
    if (!chunks.isWhole()) return Incomplete();
  } else {
    body = rest.substr(0, ready->length);
  }
  return std::move(ready->request);
}

size_t HTTPRequest::total(std::string_view bytes, size_t maxBody, size_t maxFileBody) {
  Head outcome = head(bytes, maxBody, maxFileBody);
  auto* ready = std::get_if<Ready>(&outcome);
  return ready && !ready->isChunked ? ready->bodyStart + ready->length : 0;
}

}  // namespace PlimMCP
