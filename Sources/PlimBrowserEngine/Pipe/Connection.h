#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <variant>

#include "Base/Files/Files.h"
#include "Base/JSON/JSON.h"
#include "Base/Threads/Monitor.h"
#include "PlimCore/Shared/Errors.h"

namespace PlimBrowserEngine {

/// Something held up a tab while a call on it waited for its reply.
struct TabStopped : PlimCore::AgentError {
  TabStopped() : AgentError("the page is held up") {}
};

/// The browser refused a call.
struct CallRefused : PlimCore::AgentError {
  using AgentError::AgentError;
};

/// The page closed before it answered.
struct PageClosed : CallRefused {
  PageClosed() : CallRefused("the page has closed") {}
};

/// The browser did not answer a call in time.
struct CallLate : PlimCore::AgentError {
  using AgentError::AgentError;
};

/// The DevTools protocol over a pair of pipes: JSON messages that end with a zero byte. Any thread may call.
class Connection {
 public:
  struct Event {
    std::string method;
    std::string session;  ///< empty for the browser as a whole
    std::string body;     ///< its parameters, as JSON
    Base::JSON params;
  };
  /// Events come one after the other, on the thread that reads; whoever gets them must not call the browser there.
  using Listener = std::function<void(const Event&)>;

  Connection(Base::Descriptor reading, Base::Descriptor writing, Listener listener);
  ~Connection() { end(); }

  /// Ends all calls. No event comes any more once this returns, whoever still holds the connection. Never from where an
  /// event is told: there somebody may hold it for a moment, and would be the last.
  void end();

  /// Throws CallRefused, CallLate, TabStopped, and BrowserUnavailable when the browser is gone.
  Base::JSON call(std::string_view method, Base::JSON::Object params, const std::string& session, double seconds);
  struct Step {
    std::string_view method;
    Base::JSON::Object params;
  };
  /// The same for steps that follow each other at once; their answers are not told.
  void callAll(std::vector<Step> steps, const std::string& session, double seconds);
  /// A dialog freezes the page of that session: its calls end with TabStopped, those that wait and new ones, until it
  /// is closed. Only the dialog can still be answered.
  void freeze(const std::string& session);
  void thaw(const std::string& session);
  bool open() const;

 private:
  enum class Lost { stopped, gone, closed, tooLong };
  struct Waiting {
    std::string session;  ///< whose dialog ends it; empty for what needs no page
    Base::Answer<std::variant<std::string, Lost>> reply;
  };

  /// A call on its way; its end forgets it.
  class Sent;

  void read();
  void take(std::string_view message);
  void settle(int64_t id, std::variant<std::string, Lost> reply);
  /// Ends the calls of a session that wait: no replies will come.
  void lose(const std::string& session, Lost how) HOLDING(monitor_);
  void close();
  void send(std::string_view message, double seconds);

  const Base::Descriptor reading_;
  const Listener listener_;
  Base::Monitor writing_;
  Base::Descriptor pipe_ GUARDED_BY(writing_);
  mutable Base::Monitor monitor_;
  std::map<int64_t, std::shared_ptr<Waiting>> waiting_ GUARDED_BY(monitor_);
  std::set<std::string> frozen_ GUARDED_BY(monitor_);
  int64_t last_ GUARDED_BY(monitor_) = 0;
  bool closed_ GUARDED_BY(monitor_) = false;
  Base::Task reader_;  // ends first
};

}  // namespace PlimBrowserEngine
