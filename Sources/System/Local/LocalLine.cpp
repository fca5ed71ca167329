#include "System/Local/LocalLine.h"

#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <optional>

#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "System/Files/FolderWatch.h"
#include "System/Net/Server.h"

namespace System {
namespace {

constexpr size_t longestMessage = 64 << 20, longestHead = 100;
constexpr double longestSilence = 10;  // in seconds, within a call

Base::Path placeOf(const std::string& name) {
  const char* folder = std::getenv("XDG_RUNTIME_DIR");
  return (folder && *folder ? Base::Path(folder) : Base::Path("/run/user") / std::to_string(getuid())) / name;
}

/// Who is at the other end; missing for a process that may not be there.
std::optional<pid_t> trusted(const Stream& stream, const LocalLine::Trusts& trusts) {
  ucred peer{};
  socklen_t size = sizeof peer;
  const bool isOwn = getsockopt(stream.descriptor(), SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 &&
                     peer.uid == getuid() && trusts(peer.pid);
  return isOwn ? std::optional(peer.pid) : std::nullopt;
}

/// A word, a space, the number of bytes, a line's end, and the bytes.
std::string written(const LocalLine::Call& call) {
  return call.method + " " + std::to_string(call.bytes.size()) + "\n" + call.bytes;
}

/// Missing while there is more to come. Throws NetError when it is no message.
std::optional<LocalLine::Call> read(const std::string& text) {
  const size_t end = text.find('\n');
  if (end == std::string::npos && text.size() <= longestHead) return std::nullopt;
  const std::vector<std::string_view> head = Base::words(std::string_view(text).substr(0, end));
  const std::optional<int64_t> size = head.size() == 2 ? Base::wholeNumber(head[1]) : std::nullopt;
  if (end == std::string::npos || !size || *size < 0 || size_t(*size) > longestMessage) {
    throw NetError("What came over the line between two programs is no message.");
  }
  if (text.size() - end - 1 < size_t(*size)) return std::nullopt;
  return LocalLine::Call{std::string(head[0]), text.substr(end + 1, size_t(*size))};
}

/// By this process or another that took its place.
bool isAnswered(const Base::Path& place) {
  try {
    connect(place);
    return true;
  } catch (const NetError&) {
    return false;
  }
}

class OneCall : public Conversation {
 public:
  OneCall(const LocalLine::Trusts& trusts, const LocalLine::Answer& answer) : trusts_(trusts), answer_(answer) {}

  Next heard(Stream& stream) override {
    std::optional<pid_t> from;
    char buffer[16384];
    while (std::optional<size_t> count = stream.readNow(buffer)) {
      if (*count == 0) return {.ends = true};  // as after `isAnswered`, which says nothing
      if (!from) from = trusted(stream, trusts_);
      if (!from) throw NetError("A program that may not call was turned away.");
      text_.append(buffer, *count);
      if (std::optional<LocalLine::Call> call = read(text_)) {
        call->from = *from;
        give(stream, answer_(*call));
        return {.ends = true};
      }
    }
    return {.by = Base::monotonicClock().now() + longestSilence};
  }

 private:
  static void give(Stream& stream, const std::string& answer) {
    try {
      stream.write(written({"answer", answer}), Limit::in(longestSilence));
    } catch (const NetError&) {
      // Whoever asked has gone.
    }
  }

  const LocalLine::Trusts& trusts_;
  const LocalLine::Answer& answer_;
  std::string text_;
};

}  // namespace

LocalLine::LocalLine(const std::string& name, Trusts trusts, Answer answer, Log log)
    : listen_([place = placeOf(name), trusts = std::move(trusts), answer = std::move(answer), log = std::move(log)] {
        return std::make_unique<Server>(
            std::make_unique<Listener>(place), [=] { return std::make_unique<OneCall>(trusts, answer); },
            [log](std::string_view, const std::string& problem) { log(problem); });
      }),
      server_(listen_()),
      stays_("plim.line", [this, place = placeOf(name)] { stay(place); }) {}

void LocalLine::stay(const Base::Path& place) {
  constexpr double untilFolderIsThere = 5, moment = 1;  // seconds; whoever changes the folder may have more to do there
  FolderWatch watch(place.parent_path());
  while (!Base::currentStop().stop_requested()) {
    const bool isWatched = watch.begin();
    if (isWatched && !isAnswered(place)) {
      try {
        server_ = listen_();
      } catch (const NetError&) {
        // The folder may just be going.
      }
    }
    watch.wait(isWatched ? Limit() : Limit::in(untilFolderIsThere));
    Base::pause(Base::monotonicClock(), moment);
  }
}

LocalLine::~LocalLine() = default;

std::string LocalLine::call(const std::string& name, const Trusts& trusts, const Call& call) {
  const std::unique_ptr<Stream> stream = connect(placeOf(name));
  if (!trusted(*stream, trusts)) throw NetError("Another program than the host answers at " + name + ".");
  stream->write(written(call));
  std::string text;
  char buffer[16384];
  while (true) {
    const size_t count = stream->read(buffer);
    if (count == 0) throw NetError("The host ended the call without an answer.");
    text.append(buffer, count);
    if (const std::optional<Call> answer = read(text)) return answer->bytes;
  }
}

}  // namespace System
