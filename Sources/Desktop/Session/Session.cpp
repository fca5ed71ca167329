#include "Desktop/Session/Session.h"

#include <unistd.h>
#include <xcb/dpms.h>

#include <algorithm>
#include <map>

#include "Base/Files/JSONFile.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "Desktop/Session/Locker.h"
#include "Desktop/Session/Login.h"
#include "Desktop/Session/LoginWatch.h"
#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Connection.h"

namespace Desktop {
namespace {

/// The value of a setting in a file of lines such as NAME="value".
std::optional<std::string> setting(const Base::Path& path, std::string_view name) {
  std::optional<std::string> file;
  try {
    file = Base::readFile(path);
  } catch (const Base::FileError&) {
  }
  if (!file) return std::nullopt;
  for (std::string_view line : Base::lines(*file)) {
    size_t equals = line.find('=');
    if (equals == std::string_view::npos || Base::trimmed(line.substr(0, equals)) != name) continue;
    std::string_view value = Base::trimmed(line.substr(equals + 1));
    bool quoted = value.size() >= 2 && value.front() == value.back() && (value.front() == '"' || value.front() == '\'');
    if (quoted) value = value.substr(1, value.size() - 2);
    if (!value.empty()) return std::string(value);
  }
  return std::nullopt;
}

class XSession : public Session {
 public:
  XSession(Base::Path flags, std::function<void(const std::string&)> log)
      : flags_(std::move(flags)), log_(std::move(log)) {}

  bool locked() override {
    if (auto x = X11::shared(); x && isHeldByLocker(*x)) return true;
    Base::Monitor::Hold hold(monitor_);
    return watching().locked();
  }
  void watch(std::function<void()> locked, std::function<void(SleepDelay)> sleeps) override {
    Base::Monitor::Hold hold(monitor_);
    locker_ = std::make_unique<LockerWatch>(locked);
    calls_ = {std::move(locked), std::move(sleeps)};
    watch_ = nullptr;
    watching();
  }

  void wakeDisplay() override {
    auto x = X11::shared();
    if (!x) return;
    xcb_force_screen_saver(*x, XCB_SCREEN_SAVER_RESET);
    auto power = x->has(xcb_dpms_id) ? X11_ASK(*x, dpms_info) : nullptr;
    if (power && power->state) xcb_dpms_force_level(*x, XCB_DPMS_DPMS_MODE_ON);
    x->synchronise();
  }

  bool isKeyboardTaken() override {
    auto x = X11::shared();
    return x && X11::isKeyboardHeld(*x);
  }

  std::vector<pid_t> programs() override {
    auto x = X11::shared();
    return x ? X11::allProcesses(*x) : std::vector<pid_t>();
  }

  bool isAway() override {
    auto bus = DBus::connect(G_BUS_TYPE_SYSTEM);
    const std::string path = bus ? Login::sessionPath(bus.get()) : "";
    return !path.empty() && !Login::flag(bus.get(), path, "Active").value_or(true);
  }
  void comeBack() override {
    auto bus = DBus::connect(G_BUS_TYPE_SYSTEM);
    const std::string path = bus ? Login::sessionPath(bus.get()) : "";
    if (path.empty()) return;
    for (const char* each : {"Unlock", "Activate"}) {
      DBus::ask(bus.get(), Login::service, path, Login::session, each, nullptr, "()");
    }
  }

  std::optional<bool> flag(const std::string& name) override {
    std::map<std::string, Base::JSON> all = flags_.loadClosed(log_);
    auto found = all.find(name);
    return found == all.end() ? std::nullopt : found->second.boolean();
  }
  void setFlag(const std::string& name, bool on) override {
    flags_.changeKept(log_, [&](auto& all) { all[name] = on; });
  }

 private:
  LoginWatch& watching() HOLDING(monitor_) {
    if (!watch_) watch_ = std::make_unique<LoginWatch>(calls_);
    return *watch_;
  }

  const Base::JSONFile<std::map<std::string, Base::JSON>> flags_;
  const std::function<void(const std::string&)> log_;
  Base::Monitor monitor_;
  LoginWatch::Calls calls_ GUARDED_BY(monitor_);
  std::unique_ptr<LoginWatch> watch_ GUARDED_BY(monitor_);  // null before the first question
  std::unique_ptr<LockerWatch> locker_ GUARDED_BY(monitor_);
};

}  // namespace

bool isWaylandSession() { return X11::inWaylandSession(); }

std::optional<std::string> computerName() {
  if (std::optional<std::string> given = setting("/etc/machine-info", "PRETTY_HOSTNAME")) return given;
  char name[256] = "";
  if (gethostname(name, sizeof name - 1) != 0 || !*name) return std::nullopt;
  return name;
}

std::vector<std::string> languages() {
  std::string all;
  for (const char* each : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
    if (const char* value = getenv(each); value && *value) all += std::string(value) + ":";
  }
  const std::string first = all.substr(0, all.find(':'));
  const bool isChosen = !first.empty() && !first.starts_with("C.") && first != "C" && first != "POSIX";
  // The list of preferences counts for whoever chose a language at all, as everywhere on this desktop.
  if (const char* value = getenv("LANGUAGE"); value && isChosen) all = std::string(value) + ":" + all;
  std::vector<std::string> tags;
  for (std::string_view each : Base::split(all, ':')) {
    std::string tag = Base::replaced(each.substr(0, each.find_first_of(".@")), "_", "-");
    bool known = std::find(tags.begin(), tags.end(), tag) != tags.end();
    if (!known && !tag.empty() && tag != "C" && tag != "POSIX") tags.push_back(tag);
  }
  return tags;
}

std::unique_ptr<Session> makeSession(Base::Path flags, std::function<void(const std::string&)> log) {
  return std::make_unique<XSession>(std::move(flags), std::move(log));
}

}  // namespace Desktop
