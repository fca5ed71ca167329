#include "System/Net/Server.h"

#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/resource.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <unordered_map>
#include <vector>

#include "Base/Files/Files.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "System/Poll.h"

namespace System {
namespace {

using Base::Descriptor;

constexpr double never = std::numeric_limits<double>::infinity();
constexpr int idleMilliseconds = 5000;   // then a worker that is not the last one goes
constexpr double secondsForTheLast = 1;  // in which the answers under way can still leave when the server ends
constexpr double secondsUntilRoom = 1;   // between two tries to take a connection while there is no room for one

// What an event is about; connections count on from there.
constexpr uint64_t ofWaker = 0, ofListener = 1, firstConnection = 2;

void watch(const Descriptor& watcher, int operation, int watched, uint32_t events, uint64_t about) {
  epoll_event event{events, {.u64 = about}};
  epoll_ctl(watcher.get(), operation, watched, &event);
}

struct Connection {
  const uint64_t id;
  const std::unique_ptr<Stream> stream;
  const std::unique_ptr<Conversation> conversation;
  std::stop_source gone = {};          ///< stopped when the peer hangs up
  std::atomic<double> lateBy = never;  ///< then it is closed
  std::atomic<double> silentSince;     ///< `never` while it is heard and answered
};

}  // namespace

/// Workers take turns at one list of connections that have something to say; whoever gets one sees to it that another
/// listens meanwhile. A watcher notices who hangs up while being answered, and who is late.
class Server::Engine {
 public:
  Engine(std::unique_ptr<Listener> listener, std::function<std::unique_ptr<Conversation>()> greet, Log log,
         const Base::Clock& clock, size_t most)
      : listener_(std::move(listener)), greet_(std::move(greet)), log_(std::move(log)), clock_(clock), most_(most) {
    watch(heard_, EPOLL_CTL_ADD, end_.get(), EPOLLIN, ofWaker);
    watch(heard_, EPOLL_CTL_ADD, listener_->descriptor(), EPOLLIN | EPOLLONESHOT, ofListener);
    watch(hungUp_, EPOLL_CTL_ADD, look_.get(), EPOLLIN | EPOLLET, ofWaker);
    hire();
    watcher_ = Base::Task("hang-ups", [this] { watchPeers(); });
  }

  ~Engine() {
    {
      Base::Monitor::Hold hold(monitor_);
      ended_ = true;
    }
    ending_.request_stop();
    eventfd_write(end_.get(), 1);
    eventfd_write(look_.get(), 1);
    for (const auto& each : all()) each->gone.request_stop();
    letAnswersOut();
    for (const auto& each : all()) each->stream->close();
    workers_.end();
  }

  uint16_t port() const { return listener_->port(); }
  size_t connections() const { return all().size(); }

 private:
  /// Whoever waits for what was stopped just now may read how it ended.
  void letAnswersOut() {
    const Base::Clock& clock = Base::monotonicClock();
    Base::Monitor::Hold hold(monitor_);
    const auto areOut = [&]() HOLDING(monitor_) {
      return std::ranges::none_of(connections_, [](const auto& each) { return each.second->silentSince == never; });
    };
    hold.wait(clock, clock.now() + secondsForTheLast, areOut, {});
  }

  void hire() {
    // What is bound here belongs to this call or worker, and not to the new one.
    Base::Bindings own = Base::bindings();
    Base::setBindings(nullptr);
    try {
      workers_.start([this] { work(); });
    } catch (const std::system_error& error) {
      log_("listener", std::string("There is no thread for another call: ") + error.what());
    }
    Base::setBindings(std::move(own));
  }

  void work() {
    while (!ended_) {
      epoll_event event{};
      bool last = waiting_++ == 0;
      int count = epoll_wait(heard_.get(), &event, 1, last ? -1 : idleMilliseconds);
      last = --waiting_ == 0;
      if (count == 0 && !last) return;
      if (count <= 0 || event.data.u64 == ofWaker) continue;
      if (last) hire();
      if (event.data.u64 == ofListener) {
        acceptAll();
      } else if (std::shared_ptr<Connection> connection = find(event.data.u64)) {
        converse(*connection);
      }
    }
  }

  void acceptAll() {
    try {
      while (hasRoom()) {
        std::unique_ptr<Stream> stream = listener_->acceptNow();
        if (!stream) return listen(listener_->descriptor(), ofListener);
        begin(std::move(stream));
      }
    } catch (const NetStopped&) {
      return;
    } catch (const std::exception& error) {
      log_("listener", error.what());
      Base::Monitor::Hold hold(monitor_);
      if (!connections_.empty()) makeRoom();  // the process may have fewer descriptors than it had at its start
    }
    full_ = true;
    lookBy(clock_.now() + secondsUntilRoom);
  }

  void begin(std::unique_ptr<Stream> stream) {
    int descriptor = stream->descriptor();
    uint64_t id;
    {
      Base::Monitor::Hold hold(monitor_);
      if (ended_) return;
      if (connections_.size() >= most_) makeRoom();
      id = next_++;
      auto connection = std::make_shared<Connection>(id, std::move(stream), greet_());
      connection->silentSince = clock_.now();
      connections_.emplace(id, std::move(connection));
    }
    watch(hungUp_, EPOLL_CTL_ADD, descriptor, EPOLLRDHUP | EPOLLET, id);
    watch(heard_, EPOLL_CTL_ADD, descriptor, EPOLLIN | EPOLLONESHOT, id);
  }

  /// Whether there may be one more connection, if need be in the place of a silent one.
  bool hasRoom() const {
    Base::Monitor::Hold hold(monitor_);
    return connections_.size() < most_ || silent().silentSince != never;
  }

  void makeRoom() HOLDING(monitor_) {
    Connection& one = silent();
    if (one.silentSince.exchange(never) != never) one.stream->close();
  }

  /// The one that has been silent the longest, if any is.
  Connection& silent() const HOLDING(monitor_) {
    auto since = [](const auto& each) { return each.second->silentSince.load(); };
    return *std::ranges::min_element(connections_, {}, since)->second;
  }

  /// One worker is told when there is something to read, once.
  void listen(int descriptor, uint64_t id) { watch(heard_, EPOLL_CTL_MOD, descriptor, EPOLLIN | EPOLLONESHOT, id); }

  void converse(Connection& connection) {
    // Reading it too makes visible here what the worker before has done.
    connection.lateBy.exchange(never);
    connection.silentSince = never;
    try {
      auto withServer = ending.with(ending_.get_token());
      auto scope = Base::stoppingWith(connection.gone.get_token());
      Conversation::Next next = connection.conversation->heard(*connection.stream);
      if (!next.ends) {
        connection.lateBy = next.by;
        connection.silentSince = clock_.now();
        if (ended_) Base::Monitor::Hold(monitor_).changed();
        lookBy(next.by);
        listen(connection.stream->descriptor(), connection.id);
        return;
      }
    } catch (const NetStopped&) {
      // closed from this side
    } catch (const std::exception& error) {
      log_("connection", error.what());
    }
    Base::Monitor::Hold hold(monitor_);
    connections_.erase(connection.id);
    hold.changed();
  }

  void watchPeers() {
    while (!ended_) {
      epoll_event event{};
      int count = epoll_wait(hungUp_.get(), &event, 1, millisecondsUntil(nextLook_));
      if (count > 0 && event.data.u64 != ofWaker) {
        if (std::shared_ptr<Connection> connection = find(event.data.u64)) connection->gone.request_stop();
      }
      if (clock_.now() >= nextLook_) look();
    }
  }

  int millisecondsUntil(double moment) const {
    if (moment == never) return -1;
    auto left = clock_.lookAgain(moment) - std::chrono::steady_clock::now();
    return static_cast<int>(
        std::clamp<int64_t>(std::chrono::ceil<std::chrono::milliseconds>(left).count(), 0, 1 << 30));
  }

  /// Closes who is late, and takes connections again after there was no room.
  void look() {
    nextLook_ = never;
    if (full_.exchange(false)) listen(listener_->descriptor(), ofListener);
    double now = clock_.now(), next = never;
    for (const auto& each : all()) {
      if (each->lateBy <= now) {
        each->stream->close();
      } else {
        next = std::min<double>(next, each->lateBy);
      }
    }
    lookBy(next);
  }

  /// Sees to it that the watcher looks at that moment or before.
  void lookBy(double moment) {
    double planned = nextLook_;
    while (moment < planned) {
      if (nextLook_.compare_exchange_weak(planned, moment)) {
        eventfd_write(look_.get(), 1);
        return;
      }
    }
  }

  std::shared_ptr<Connection> find(uint64_t id) const {
    Base::Monitor::Hold hold(monitor_);
    auto found = connections_.find(id);
    return found == connections_.end() ? nullptr : found->second;
  }

  std::vector<std::shared_ptr<Connection>> all() const {
    Base::Monitor::Hold hold(monitor_);
    std::vector<std::shared_ptr<Connection>> all;
    for (const auto& [id, connection] : connections_) all.push_back(connection);
    return all;
  }

  const std::unique_ptr<Listener> listener_;
  const std::function<std::unique_ptr<Conversation>()> greet_;
  const Log log_;
  const Base::Clock& clock_;
  const size_t most_;                                            ///< connections
  const Descriptor heard_{made(epoll_create1(EPOLL_CLOEXEC))};   ///< for the workers
  const Descriptor hungUp_{made(epoll_create1(EPOLL_CLOEXEC))};  ///< for the watcher
  const Descriptor end_{made(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK))};
  const Descriptor look_{made(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK))};

  std::stop_source ending_;
  std::atomic<bool> ended_ = false;
  std::atomic<int> waiting_ = 0;          ///< workers without work
  std::atomic<double> nextLook_ = never;  ///< when the watcher looks for who is late
  std::atomic<bool> full_ = false;        ///< nobody listens to the listener, for lack of room
  mutable Base::Monitor monitor_;
  std::unordered_map<uint64_t, std::shared_ptr<Connection>> connections_ GUARDED_BY(monitor_);
  uint64_t next_ GUARDED_BY(monitor_) = firstConnection;
  Base::Tasks workers_{"connections"};
  Base::Task watcher_;
};

const Base::Bound<std::stop_token> Server::ending;

Server::Server(std::unique_ptr<Listener> listener, std::function<std::unique_ptr<Conversation>()> greet, Log log,
               const Base::Clock& clock, size_t most)
    : engine_(std::make_unique<Engine>(std::move(listener), std::move(greet), std::move(log), clock, most)) {}

Server::~Server() = default;

size_t Server::mostConnections() {
  constexpr size_t most = 1000;
  rlimit limit;
  return getrlimit(RLIMIT_NOFILE, &limit) < 0 ? most : std::clamp<size_t>(limit.rlim_cur / 4, 4, most);
}

uint16_t Server::port() const { return engine_->port(); }
size_t Server::connections() const { return engine_->connections(); }

}  // namespace System
