#include "PlimMCP/Door/HTTPConversation.h"

#include <utility>

#include "Base/Memory/ReadBuffer.h"
#include "Base/Text/Text.h"
#include "PlimCore/Shared/FewLines.h"
#include "PlimMCP/Door/HTTPLimits.h"
#include "System/Net/SocketOwner.h"

namespace PlimMCP {
namespace {

/// Up to here head and body leave together.
constexpr size_t smallBody = 65536;

double secondsFor(size_t bytes) {
  return HTTPLimits::patience + static_cast<double>(bytes) / HTTPLimits::bytesPerSecond;
}

}  // namespace

HTTPConversation::Next HTTPConversation::heard(System::Stream& stream) {
  Base::ReadBuffer chunk;
  std::optional<size_t> count;
  do {
    count = stream.readNow(chunk.room());
    if (count == 0u) return {.ends = true};
    if (!count || state_ == State::ending) continue;
    buffer_ += chunk.filled(*count);
    answerAll(stream);
    if (state_ == State::ended) return {.ends = true};
  } while (count == chunk.size);
  if (buffer_.empty()) std::string().swap(buffer_);
  keepBounded(stream);
  return {.by = by_.value_or(Next().by)};
}

void HTTPConversation::count(size_t bytes) { *fromStrangers_ += bytes - std::exchange(counted_, bytes); }

/// Turns a sender away whose unfinished request is too much beside those of all others.
void HTTPConversation::keepBounded(System::Stream& stream) {
  count(isKnown_ ? 0 : buffer_.size() + body_.size());
  if (counted_ <= HTTPLimits::fromEachStranger || *fromStrangers_ <= HTTPLimits::fromStrangers) return;
  sendLast(HTTPResponse::text(503, "too many requests are on their way; try again in a minute"), stream);
  count(0);
}

void HTTPConversation::answerAll(System::Stream& stream) {
  while (state_ == State::reading && (head_ || beginNext(stream))) {
    if (chunks_ && !unchunk(stream)) return;
    if (upload_) {
      upload(stream);
      if (upload_) return;
    } else if (buffer_.size() >= head_->length) {
      HTTPRequest request = takeRequest();
      request.sender = [&] {
        if (!peer_) peer_ = System::processBehind(stream.descriptor()).value_or(0);
        return *peer_;
      };
      answer(request, stream);
    } else {
      return;
    }
  }
}

/// Reads the head of the next request; false when it has not come, or was refused.
bool HTTPConversation::beginNext(System::Stream& stream) {
  if (buffer_.empty()) return false;
  HTTPRequest::Head head = HTTPRequest::head(buffer_, HTTPLimits::body, door_->maxFileBody());
  if (auto* bad = std::get_if<HTTPRequest::Bad>(&head)) {
    sendLast({bad->status, bad->reason, "text/plain"}, stream);
  } else if (auto* ready = std::get_if<HTTPRequest::Ready>(&head)) {
    begin(std::move(*ready), stream);
  } else if (!by_) {
    by_ = clock_.now() + HTTPLimits::patience;
  }
  return head_.has_value();
}

/// The head is there, and its body may follow.
void HTTPConversation::begin(HTTPRequest::Ready head, System::Stream& stream) {
  if (head.request.isForFiles() && (head.length > 0 || head.isChunked)) {
    HTTPDoor::Receiver receiver = door_->receiver(head.request);
    if (auto* refusal = std::get_if<HTTPResponse>(&receiver)) return sendLast(std::move(*refusal), stream);
    upload_ = std::move(std::get<std::unique_ptr<Upload>>(receiver));
  }
  buffer_.erase(0, head.bodyStart);
  if (head.isChunked) chunks_.emplace(head.most);
  if (buffer_.size() < head.length || head.isChunked) {
    by_ = clock_.now() + secondsFor(head.length);
    isKnown_ = upload_ || door_->knows(head.request);
    if (Base::lower(head.request.header("expect")) == "100-continue") stream.write("HTTP/1.1 100 Continue\r\n\r\n");
  }
  head_ = std::move(head);
}

/// Reads on in a body that comes in chunks. True once it is whole, and lies in the buffer as any other; a file is
/// handed on as it comes.
bool HTTPConversation::unchunk(System::Stream& stream) {
  const size_t before = body_.size();
  if (std::optional<HTTPRequest::Bad> bad = chunks_->read(buffer_, body_)) {
    sendLast({bad->status, bad->reason, "text/plain"}, stream);
    return false;
  }
  // As much time as if its length had been known.
  by_ = *by_ + static_cast<double>(body_.size() - before) / HTTPLimits::bytesPerSecond;
  if (upload_) {
    if (!handOn(body_, stream)) return false;
    body_.clear();
  }
  if (!chunks_->isWhole()) return false;
  chunks_.reset();
  head_->length = body_.size();
  buffer_.insert(0, std::exchange(body_, {}));
  return true;
}

/// The request whose body is there; what follows it stays.
HTTPRequest HTTPConversation::takeRequest() {
  HTTPRequest request = std::move(head_->request);
  std::string rest = buffer_.substr(head_->length);
  buffer_.resize(head_->length);
  request.body = std::exchange(buffer_, std::move(rest));
  head_.reset();
  isKnown_ = false;
  by_.reset();
  return request;
}

/// Hands on what has come of the file, and answers at its end.
void HTTPConversation::upload(System::Stream& stream) {
  const size_t count = std::min(buffer_.size(), head_->length);
  if (!handOn(std::string_view(buffer_).substr(0, count), stream)) return;
  buffer_.erase(0, count);
  head_->length -= count;
  if (head_->length > 0) return;
  const std::unique_ptr<Upload> upload = std::move(upload_);
  answer(takeRequest(), upload->end(), stream);
}

/// False when the rest of the file is not wanted; that is answered.
bool HTTPConversation::handOn(std::string_view bytes, System::Stream& stream) {
  std::optional<HTTPResponse> refusal = upload_->take(bytes);
  if (!refusal) return true;
  upload_.reset();
  sendLast(std::move(*refusal), stream);
  return false;
}

void HTTPConversation::answer(const HTTPRequest& request, System::Stream& stream) {
  answer(request, ask(request), stream);
}

void HTTPConversation::answer(const HTTPRequest& request, HTTPResponse response, System::Stream& stream) {
  if (request.isLast()) response.close = true;
  if (door_->hasSignIn() && (response.status != 200 || !request.path.starts_with(door_->path()))) {
    (door_->knows(request) ? log_ : ofStrangers_)(HTTPDoor::summary(request, response));
  }
  if (response.note) log_(*response.note);
  // Bytes behind the answer to HEAD would be taken for the next answer.
  const bool withBody = request.method != "HEAD";
  if (response.close) {
    sendLast(std::move(response), stream, withBody);
  } else {
    send(response, stream, withBody);
  }
}

HTTPResponse HTTPConversation::ask(const HTTPRequest& request) const {
  try {
    return door_->respond(request);
  } catch (const std::exception& error) {
    log_(std::string("mcp: ") + error.what());
    return HTTPResponse::text(500, "The request failed.");
  }
}

void HTTPConversation::send(const HTTPResponse& response, System::Stream& stream, bool withBody) {
  // Who has hung up half way may still read.
  System::Limit limit{&clock_, clock_.now() + secondsFor(response.body.size()), {}};
  try {
    if (!withBody) {
      stream.write(response.head(), limit);
    } else if (response.body.size() <= smallBody) {
      stream.write(response.bytes(), limit);
    } else {
      stream.write(response.head(), limit);
      stream.write(response.body, limit);
    }
    if (response.receipt) response.receipt->sent();
  } catch (const System::NetError& error) {
    ofStrangers_(std::string("mcp send: ") + error.what());
    state_ = State::ended;
  }
}

/// The last answer. What the peer still sends is read and dropped: closing at once could take the answer from it.
void HTTPConversation::sendLast(HTTPResponse response, System::Stream& stream, bool withBody) {
  response.close = true;
  state_ = State::ending;
  by_ = clock_.now() + HTTPLimits::secondsToEnd;
  std::string().swap(buffer_);
  std::string().swap(body_);
  send(response, stream, withBody);
  stream.finish();
}

std::unique_ptr<System::Server> serveHTTP(std::unique_ptr<System::Listener> listener,
                                          std::shared_ptr<const HTTPDoor> door, HTTPConversation::Log log,
                                          const Base::Clock& clock, size_t mostConnections) {
  const auto few = std::make_shared<PlimCore::FewLines>(log, "more requests and connections of strangers", clock);
  const auto ofStrangers = [few](const std::string& line) { few->add(line); };
  auto greet = [=, &clock, fromStrangers = std::make_shared<std::atomic<size_t>>(0)] {
    return std::make_unique<HTTPConversation>(door, log, ofStrangers, clock, fromStrangers);
  };
  auto tell = [=](std::string_view about, const std::string& problem) {
    ofStrangers("mcp " + std::string(about) + ": " + problem);
  };
  return std::make_unique<System::Server>(std::move(listener), greet, tell, clock, mostConnections);
}

}  // namespace PlimMCP
