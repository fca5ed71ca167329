#include "Desktop/Session/Session.h"

#include <gio/gio.h>
#include <gio/gunixfdlist.h>
#include <gtest/gtest.h>
#include <poll.h>

#include <atomic>

#include "Base/Threads/Task.h"
#include "Fakes/Eventually.h"
#include "System/Processes/Child.h"

using namespace Desktop;

namespace {

/// A message bus in the place of the system's own.
class SystemBus {
 public:
  SystemBus()
      : daemon_({.program = "dbus-daemon",
                 .arguments = {"--session", "--nofork", "--nopidfile", "--nosyslog", "--address=" + address_}}) {
    setenv("DBUS_SYSTEM_BUS_ADDRESS", address_.c_str(), true);
    EXPECT_TRUE(eventually([&] { return std::filesystem::exists(path_); }));
  }
  ~SystemBus() { unsetenv("DBUS_SYSTEM_BUS_ADDRESS"); }

  const std::string& address() const { return address_; }

 private:
  const Base::Path path_ = Base::homeFolder() / "system-bus";
  const std::string address_ = "unix:path=" + path_.string();
  System::Child daemon_;
};

/// As much of the login service as a session asks for.
class LoginService {
 public:
  explicit LoginService(const SystemBus& bus) {
    auto flags = GDBusConnectionFlags(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                      G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
    EXPECT_TRUE(eventually([&] {  // the bus is there a moment before it listens
      connection_ = g_dbus_connection_new_for_address_sync(bus.address().c_str(), flags, nullptr, nullptr, nullptr);
      return connection_ != nullptr;
    }));
    g_dbus_connection_add_filter(connection_, answer, this, nullptr);
    GVariant* reply = g_dbus_connection_call_sync(
        connection_, "org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus", "RequestName",
        g_variant_new("(su)", "org.freedesktop.login1", 0), nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr);
    g_variant_unref(reply);
  }
  ~LoginService() {
    g_dbus_connection_close_sync(connection_, nullptr, nullptr);
    g_object_unref(connection_);
  }

  void setLocked(bool locked) {
    locked_ = locked;
    GVariantBuilder changed;
    g_variant_builder_init(&changed, G_VARIANT_TYPE("a{sv}"));
    g_variant_builder_add(&changed, "{sv}", "LockedHint", g_variant_new_boolean(locked));
    emit("/org/freedesktop/login1/session/_31", "org.freedesktop.DBus.Properties", "PropertiesChanged",
         g_variant_new("(sa{sv}as)", "org.freedesktop.login1.Session", &changed, nullptr));
  }
  void prepareForSleep(bool begins) {
    emit("/org/freedesktop/login1", "org.freedesktop.login1.Manager", "PrepareForSleep", g_variant_new("(b)", begins));
  }
  /// A greeter asks for the password.
  void switchAway() { away_ = locked_ = true; }
  /// It answers nobody any more.
  void hang() { hangs_ = true; }
  bool isLocked() const { return locked_; }
  int delays() const { return delays_; }
  /// Whether nobody holds up the sleep any more.
  bool maySleep() {
    pollfd hungUp = {held_.get(), 0, 0};
    return poll(&hungUp, 1, 0) == 1;
  }

 private:
  void emit(const char* path, const char* interface, const char* signal, GVariant* values) {
    EXPECT_TRUE(g_dbus_connection_emit_signal(connection_, nullptr, path, interface, signal, values, nullptr));
  }

  static GDBusMessage* answer(GDBusConnection* connection, GDBusMessage* message, gboolean incoming, void* self) {
    if (!incoming || g_dbus_message_get_message_type(message) != G_DBUS_MESSAGE_TYPE_METHOD_CALL) return message;
    auto* service = static_cast<LoginService*>(self);
    if (service->hangs_) {
      g_object_unref(message);
      return nullptr;
    }
    std::string method = g_dbus_message_get_member(message);
    GDBusMessage* reply = g_dbus_message_new_method_reply(message);
    if (method == "Unlock" || method == "Activate") {
      (method == "Unlock" ? service->locked_ : service->away_) = false;
      g_dbus_message_set_body(reply, g_variant_new("()"));
    } else if (method == "GetSessionByPID") {
      g_dbus_message_set_body(reply, g_variant_new("(o)", "/org/freedesktop/login1/session/_31"));
    } else if (method == "Get") {
      const char *interface = nullptr, *name = nullptr;
      g_variant_get(g_dbus_message_get_body(message), "(&s&s)", &interface, &name);
      const bool value = std::string(name) == "Active" ? !service->away_ : service->locked_.load();
      g_dbus_message_set_body(reply, g_variant_new("(v)", g_variant_new_boolean(value)));
    } else if (method == "Inhibit") {
      System::Pipe pipe = System::Pipe::make();
      GUnixFDList* list = g_unix_fd_list_new();
      g_unix_fd_list_append(list, pipe.writing.get(), nullptr);
      g_dbus_message_set_unix_fd_list(reply, list);
      g_dbus_message_set_body(reply, g_variant_new("(h)", 0));
      g_object_unref(list);
      service->held_ = std::move(pipe.reading);
      service->delays_++;
    }
    g_dbus_connection_send_message(connection, reply, G_DBUS_SEND_MESSAGE_FLAGS_NONE, nullptr, nullptr);
    g_object_unref(reply);
    g_object_unref(message);
    return nullptr;
  }

  GDBusConnection* connection_ = nullptr;
  std::atomic<bool> locked_ = false, away_ = false, hangs_ = false;
  std::atomic<int> delays_ = 0;
  Base::Descriptor held_;
};

struct SessionTest : testing::Test {
  Base::Path flags = Base::homeFolder() / "flags.json";
  std::vector<std::string> logged;
  std::unique_ptr<Session> session = makeSession(flags, [this](const std::string& line) { logged.push_back(line); });
};

}  // namespace

TEST_F(SessionTest, HearsOfLocksAndHoldsUpTheSleep) {
  EXPECT_FALSE(session->locked()) << "there is no service yet";
  SystemBus bus;
  LoginService login(bus);
  std::atomic<int> locks = 0;
  Session::SleepDelay delay;
  std::atomic<bool> sleeps = false;
  session->watch([&] { locks++; },
                 [&](Session::SleepDelay given) {
                   delay = std::move(given);
                   sleeps = true;
                 });

  login.setLocked(true);
  EXPECT_TRUE(eventually([&] { return locks == 1 && session->locked(); }));
  login.setLocked(false);
  EXPECT_TRUE(eventually([&] { return !session->locked(); }));
  login.setLocked(true);
  EXPECT_TRUE(eventually([&] { return locks == 2; }));

  int delays = login.delays();
  login.prepareForSleep(true);
  EXPECT_TRUE(eventually([&] { return sleeps.load(); }));
  EXPECT_FALSE(login.maySleep());
  delay = nullptr;
  EXPECT_TRUE(eventually([&] { return login.maySleep(); }));
  login.prepareForSleep(false);
  EXPECT_TRUE(eventually([&] { return login.delays() == delays + 1; })) << "for the next time";
}

TEST_F(SessionTest, AHangingServiceHoldsNobodyUp) {
  SystemBus bus;
  LoginService login(bus);
  login.hang();
  session->watch([] {}, nullptr);
  const Base::Clock& clock = Base::monotonicClock();
  for (const double end = clock.now() + 5; clock.now() < end;) {
    const double began = clock.now();
    EXPECT_FALSE(session->locked());
    EXPECT_LT(clock.now() - began, 0.5);
    Base::pause(clock, 0.2);
  }
}

TEST_F(SessionTest, TellsNothingThatCameWhileItEnded) {
  SystemBus bus;
  LoginService login(bus);
  std::atomic<bool> came = false;
  std::atomic<int> sleeps = 0;
  auto holdUp = [&] {
    login.prepareForSleep(true);
    came = eventually([] { return g_main_context_pending(g_main_context_get_thread_default()); });
    const std::stop_token end = Base::currentStop();
    EXPECT_TRUE(eventually([&] { return end.stop_requested(); }));
  };
  session->watch(holdUp, [&](Session::SleepDelay) { sleeps++; });
  login.setLocked(true);
  EXPECT_TRUE(eventually([&] { return came.load(); }));
  session = nullptr;
  EXPECT_EQ(sleeps, 0);
}

TEST_F(SessionTest, ASaverThatEndsLeavesNothingLocked) {
  SystemBus bus;
  LoginService login(bus);
  EXPECT_FALSE(session->locked());
  const char *name = "org.freedesktop.ScreenSaver", *path = "/org/freedesktop/ScreenSaver";
  auto flags = GDBusConnectionFlags(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                    G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
  GDBusConnection* saver =
      g_dbus_connection_new_for_address_sync(getenv("DBUS_SESSION_BUS_ADDRESS"), flags, nullptr, nullptr, nullptr);
  ASSERT_TRUE(saver);
  g_variant_unref(g_dbus_connection_call_sync(saver, "org.freedesktop.DBus", "/org/freedesktop/DBus",
                                              "org.freedesktop.DBus", "RequestName", g_variant_new("(su)", name, 0),
                                              nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr));
  EXPECT_TRUE(
      g_dbus_connection_emit_signal(saver, nullptr, path, name, "ActiveChanged", g_variant_new("(b)", true), nullptr));
  EXPECT_TRUE(eventually([&] { return session->locked(); }));
  g_dbus_connection_close_sync(saver, nullptr, nullptr);
  g_object_unref(saver);
  EXPECT_TRUE(eventually([&] { return !session->locked(); }));
}

TEST_F(SessionTest, ComesBackFromAGreeter) {
  EXPECT_FALSE(session->isAway()) << "there is no service yet";
  SystemBus bus;
  LoginService login(bus);
  EXPECT_FALSE(session->isAway());
  login.switchAway();
  EXPECT_TRUE(session->isAway());
  session->comeBack();
  EXPECT_FALSE(session->isAway());
  EXPECT_FALSE(login.isLocked());
}

TEST_F(SessionTest, SeesLockersThatTellNoService) {
  std::atomic<int> locks = 0;
  session->watch([&] { locks++; }, nullptr);
  const std::vector<std::pair<std::string, std::vector<std::string>>> lockers = {{"i3lock", {"--nofork"}},
                                                                                 {"xsecurelock", {}}};
  for (int before = 0; const auto& [program, arguments] : lockers) {
    SCOPED_TRACE(program);
    EXPECT_FALSE(session->locked());
    System::Child locker({.program = program, .arguments = arguments});
    EXPECT_TRUE(eventually([&] { return session->locked() && locks == before + 1; }));
    before = locks;
    locker.end(5);
    EXPECT_TRUE(eventually([&] { return !session->locked(); }));
  }
}

TEST_F(SessionTest, KeepsFlags) {
  EXPECT_EQ(session->flag("plimScreen"), std::nullopt);
  session->setFlag("plimScreen", true);
  session->setFlag("plimScreen.auto", false);
  auto later = makeSession(flags, nullptr);
  EXPECT_EQ(later->flag("plimScreen"), true);
  EXPECT_EQ(later->flag("plimScreen.auto"), false);
  Base::writeFile(flags, R"({"plimScreen": "yes", "other": true})");
  EXPECT_EQ(session->flag("plimScreen"), std::nullopt);
  EXPECT_EQ(session->flag("other"), true);
  EXPECT_EQ(logged, std::vector<std::string>());
}

TEST_F(SessionTest, KnowsTheMachineAndItsPerson) {
  EXPECT_FALSE(computerName().value_or("").empty());
  session->wakeDisplay();
  setenv("LANGUAGE", "ko_KR:en_GB:en", true);
  setenv("LANG", "ko_KR.UTF-8", true);
  EXPECT_EQ(languages(), (std::vector<std::string>{"ko-KR", "en-GB", "en"}));
  unsetenv("LANGUAGE");
  setenv("LANG", "C.UTF-8", true);
  EXPECT_EQ(languages(), std::vector<std::string>());
  unsetenv("LANG");
  EXPECT_EQ(languages(), std::vector<std::string>());
  setenv("LANG", "C.UTF-8", true);  // for the tests after it
}
