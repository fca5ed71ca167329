#include "PlimLink/TCPStream.h"

#include "Base/Memory/ReadBuffer.h"
#include "Base/Text/Text.h"

namespace PlimLink {

using System::Limit;
using System::NetError;

namespace {

/// How long a client may still send after the server has ended: its last bytes are read, so that they do not cut off
/// the server's.
constexpr double farewell = 2;

}  // namespace

TCPStream::TCPStream(const std::string& host, uint16_t port, double seconds) {
  try {
    stream_ = System::connect(host, port, Limit::in(seconds, Base::bootClock()));
  } catch (const System::NetTimeout&) {
    throw System::NetTimeout("no connection in " + std::to_string(static_cast<int64_t>(seconds)) + " s");
  }
}

std::optional<std::string> TCPStream::line(size_t max, const Limit& limit) {
  size_t end;
  while ((end = buffer_.find('\n')) == buffer_.npos) {
    if (buffer_.size() > max) throw NetError("a line longer than " + std::to_string(max) + " bytes");
    Base::ReadBuffer bytes;
    const size_t count = stream_->read(bytes.room(), limit);
    if (count == 0) return std::nullopt;
    buffer_ += bytes.filled(count);
  }
  std::string line = Base::repaired(std::string_view(buffer_).substr(0, end));
  buffer_.erase(0, end + 1);
  return line;
}

void TCPStream::join(TCPStream& client, TCPStream& server,
                     const std::function<void(const Base::Answer<bool>&)>& ended) {
  Base::Answer<bool> clientEnded, serverEnded;
  Base::Task answers("relay answers", [&] {
    server.pump(client);
    serverEnded.settle(true);
    clientEnded.wait(Base::monotonicClock(), Base::monotonicClock().now() + farewell);
    client.close();
    server.close();
  });
  client.pump(server, [&] {
    if (ended) ended(serverEnded);
  });
  clientEnded.settle(true);
  answers.join();
}

void TCPStream::pump(TCPStream& into, const std::function<void()>& ended) {
  try {
    into.send(std::exchange(buffer_, {}));
    Base::ReadBuffer bytes;
    while (const size_t count = stream_->read(bytes.room())) into.send(bytes.filled(count));
    if (ended) ended();
    into.stream_->finish();
  } catch (const NetError&) {
    if (ended) ended();
    close();
    into.close();
  }
}

}  // namespace PlimLink
