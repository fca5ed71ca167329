#include "Desktop/Session/LoginWatch.h"

#include <gio/gunixfdlist.h>

#include <string>
#include <utility>
#include <vector>

#include "Base/Files/Files.h"
#include "Desktop/Session/Login.h"

namespace Desktop {
namespace {

using DBus::ask;
using DBus::connect;
using DBus::Owned;
using DBus::timeout;

constexpr const char* properties = "org.freedesktop.DBus.Properties";
constexpr const char* saver = "org.freedesktop.ScreenSaver";
constexpr const char* saverPath = "/org/freedesktop/ScreenSaver";

/// Makes the machine wait before it sleeps, until the last copy of this is gone. Null when it does not.
std::shared_ptr<const void> delaySleep(GDBusConnection* bus) {
  GUnixFDList* list = nullptr;
  Owned<GVariant> answer(g_dbus_connection_call_with_unix_fd_list_sync(
      bus, Login::service, Login::managerPath, Login::manager, "Inhibit",
      g_variant_new("(ssss)", "sleep", "plim", "Locks the vault first", "delay"), G_VARIANT_TYPE("(h)"),
      G_DBUS_CALL_FLAGS_NO_AUTO_START, timeout, nullptr, &list, nullptr, nullptr));
  Owned<GUnixFDList> owned(list);
  if (!answer || !list || g_unix_fd_list_get_length(list) == 0) return nullptr;
  return std::make_shared<Base::Descriptor>(g_unix_fd_list_get(list, 0, nullptr));
}

}  // namespace

/// The connections and what they said last, for the watch's own thread.
class LoginWatch::Ears {
 public:
  explicit Ears(LoginWatch& watch) : watch_(watch), system_(connect(G_BUS_TYPE_SYSTEM)) {
    if (system_) listenToLogin();
    if (path_.empty()) system_ = nullptr;
    // Only for desktops whose screen lock leaves the login service out.
    session_ = connect(G_BUS_TYPE_SESSION);
    if (session_) listenToSaver();
  }
  /// What has come and was not handed on yet would be told to one that is gone.
  ~Ears() {
    for (const auto& [bus, number] : subscriptions_) g_dbus_connection_signal_unsubscribe(bus, number);
  }
  Ears(const Ears&) = delete;

  bool connected() const { return system_ && !g_dbus_connection_is_closed(system_.get()); }
  bool locked() const { return hinted_ || saved_; }

 private:
  void listenToLogin() {
    path_ = Login::sessionPath(system_.get());
    if (path_.empty()) return;
    subscribe(system_.get(), Login::service, properties, "PropertiesChanged", path_, &Ears::heardHint);
    subscribe(system_.get(), Login::service, Login::manager, "PrepareForSleep", Login::managerPath, &Ears::heardSleep);
    readHint();
    delay_ = delaySleep(system_.get());
  }

  void listenToSaver() {
    subscribe(session_.get(), nullptr, saver, "ActiveChanged", "", &Ears::heardSaver);
    subscribe(session_.get(), "org.freedesktop.DBus", "org.freedesktop.DBus", "NameOwnerChanged", "",
              &Ears::heardOwner);
    askSaver();
  }
  void askSaver() {
    auto active = ask(session_.get(), saver, saverPath, saver, "GetActive", nullptr, "(b)");
    saved_ = active && isTrue(active.get());
  }

  using Heard = void (Ears::*)(GVariant*);
  struct Subscription {
    Ears* ears;
    Heard heard;
  };
  void subscribe(GDBusConnection* bus, const char* sender, const char* interface, const char* signal,
                 const std::string& path, Heard heard) {
    auto call = [](GDBusConnection*, const char*, const char*, const char*, const char*, GVariant* values, void* to) {
      auto* subscription = static_cast<Subscription*>(to);
      (subscription->ears->*subscription->heard)(values);
    };
    const guint number = g_dbus_connection_signal_subscribe(
        bus, sender, interface, signal, path.empty() ? nullptr : path.c_str(), nullptr, G_DBUS_SIGNAL_FLAGS_NONE, call,
        new Subscription{this, heard}, [](void* subscription) { delete static_cast<Subscription*>(subscription); });
    subscriptions_.emplace_back(bus, number);
  }

  void readHint() { hinted_ = Login::flag(system_.get(), path_, "LockedHint").value_or(false); }
  void heardHint(GVariant*) { readHint(); }

  /// A saver that ended while it was active tells nobody.
  void heardOwner(GVariant* values) {
    const char* name = "";
    if (g_variant_is_of_type(values, G_VARIANT_TYPE("(sss)")))
      g_variant_get(values, "(&s&s&s)", &name, nullptr, nullptr);
    if (std::string_view(name) == saver) askSaver();
  }

  void heardSaver(GVariant* values) {
    if (g_variant_is_of_type(values, G_VARIANT_TYPE("(b)"))) saved_ = isTrue(values);
  }

  void heardSleep(GVariant* values) {
    if (!g_variant_is_of_type(values, G_VARIANT_TYPE("(b)"))) return;
    if (!isTrue(values)) {
      delay_ = delaySleep(system_.get());
    } else if (watch_.calls_.sleeps) {
      watch_.calls_.sleeps(std::exchange(delay_, nullptr));
    } else {
      delay_ = nullptr;
    }
  }
  static bool isTrue(GVariant* values) {
    gboolean value = false;
    g_variant_get(values, "(b)", &value);
    return value;
  }

  LoginWatch& watch_;
  Owned<GDBusConnection> system_, session_;
  std::vector<std::pair<GDBusConnection*, guint>> subscriptions_;
  std::string path_;  // of the person's session at the login service
  bool hinted_ = false;
  bool saved_ = false;
  std::shared_ptr<const void> delay_;
};

LoginWatch::LoginWatch(Calls calls) : calls_(std::move(calls)) {
  constexpr double patience = 1;
  const Base::Clock& clock = Base::monotonicClock();
  task_ = Base::Task("session", [this] { listen(); });
  Base::Monitor::Hold hold(monitor_);
  hold.wait(clock, clock.now() + patience, [&]() HOLDING(monitor_) { return ready_; }, {});
}

void LoginWatch::listen() {
  Owned<GMainContext> context(g_main_context_new());
  g_main_context_push_thread_default(context.get());
  const auto wake = [&] { g_main_context_wakeup(context.get()); };
  const std::stop_token stop = Base::currentStop();
  {
    const std::stop_callback onStop(stop, wake);
    std::optional<Ears> ears(std::in_place, *this);
    while (true) {
      bool looksAgain;
      {
        Base::Monitor::Hold hold(monitor_);
        wake_ = wake;
        looksAgain = std::exchange(isAsked_, false);
      }
      if (looksAgain) {
        ears.reset();
        ears.emplace(*this);
      }
      note(*ears, looksAgain);
      if (stop.stop_requested()) break;
      g_main_context_iteration(context.get(), true);
    }
  }
  {
    Base::Monitor::Hold hold(monitor_);
    wake_ = [] {};
  }
  // What the connections still have to say to this thread, they say before they go.
  while (g_main_context_iteration(context.get(), false)) continue;
  g_main_context_pop_thread_default(context.get());
}

void LoginWatch::note(const Ears& ears, bool haveLooked) {
  bool wasLocked;
  {
    Base::Monitor::Hold hold(monitor_);
    wasLocked = !ready_ || locked_;
    if (!ready_ || haveLooked) looked_ = Base::monotonicClock().now();
    ready_ = true;
    locked_ = ears.locked();
    connected_ = ears.connected();
    hold.changed();
  }
  if (ears.locked() && !wasLocked && calls_.locked) calls_.locked();
}

bool LoginWatch::locked() {
  constexpr double pause = 1;
  Base::Monitor::Hold hold(monitor_);
  if (ready_ && !connected_ && !isAsked_ && Base::monotonicClock().now() > looked_ + pause) {
    isAsked_ = true;
    wake_();
  }
  return locked_;
}

}  // namespace Desktop
