#include "Desktop/Accessibility/Line.h"

#include <algorithm>

#include <gio/gio.h>

#include "Base/Time/Clock.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Values.h"
#include "Desktop/X11/Properties.h"

namespace Desktop {

namespace {

/// Services may have to be started first; when that takes longer, they are there at the next try.
constexpr double startTimeout = 1;

/// Wires kept for the next conversations.
constexpr size_t mostIdle = 4;

std::unique_ptr<Wire> sessionBus() {
  char* address = g_dbus_address_get_for_bus_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
  if (!address) return nullptr;
  auto wire = Wire::open(address, Wire::To::bus, startTimeout);
  g_free(address);
  return wire;
}

/// Makes programs that start from now on show themselves, and gives the address of the bus where they do; empty when
/// this desktop has none.
std::string switchOn(Wire& session) {
  constexpr const char *name = "org.a11y.Bus", *path = "/org/a11y/bus";
  session.ask(name, path, {"org.freedesktop.DBus.Properties", "Set"},
              g_variant_new("(ssv)", "org.a11y.Status", "IsEnabled", g_variant_new_boolean(true)),
              Base::monotonicClock().now() + startTimeout);
  Message answer = session.ask(name, path, {name, "GetAddress"}, nullptr, Base::monotonicClock().now() + startTimeout);
  return answer && answer.code() == Code::ok ? Values::text(answer.values()) : "";
}

/// Some programs look for the bus on the display alone: those of Qt 5 that run as root.
void announce(const std::string& address) {
  auto x = X11::shared();
  if (!x || X11::Property(*x, x->root(), "AT_SPI_BUS").bytes() == address) return;
  xcb_change_property(*x, XCB_PROP_MODE_REPLACE, x->root(), x->atom("AT_SPI_BUS"), XCB_ATOM_STRING, 8,
                      static_cast<uint32_t>(address.size()), address.data());
  x->synchronise();
}

constexpr const char* bus = "org.freedesktop.DBus";

void hearOf(Wire& ears, const std::string& signals) {
  ears.ask(bus, "/org/freedesktop/DBus", {bus, "AddMatch"}, g_variant_new("(s)", ("type='signal'," + signals).c_str()),
           Base::monotonicClock().now() + startTimeout);
}

/// Programs tell what gets the keyboard, and what shows and hides, only when somebody is registered for it.
void askForEvents(Wire& ears) {
  struct Event {
    std::string rule, name;
  };
  const std::string change = "interface='org.a11y.atspi.Event.Object',member='StateChanged',arg0=";
  for (const Event& each : {Event{change + "'focused'", "object:state-changed:focused"},
                            {change + "'showing'", "object:state-changed:showing"},
                            {"interface='org.a11y.atspi.Event.Object',member='ActiveDescendantChanged'",
                             "object:active-descendant-changed"},
                            {"interface='org.a11y.atspi.Event.Focus',member='Focus'", "focus:"}}) {
    hearOf(ears, each.rule);
    ears.ask("org.a11y.atspi.Registry", "/org/a11y/atspi/registry", {"org.a11y.atspi.Registry", "RegisterEvent"},
             g_variant_new("(sas)", each.name.c_str(), nullptr), Base::monotonicClock().now() + startTimeout);
  }
  hearOf(ears, "member='NameOwnerChanged',arg2=''");  // somebody has left
}

}  // namespace

std::shared_ptr<Line> Line::open(double timeout) {
  auto session = sessionBus();
  std::string address = session ? switchOn(*session) : "";
  auto ears = address.empty() ? nullptr : Wire::open(address, Wire::To::bus, startTimeout);
  if (!ears) return nullptr;
  announce(address);
  askForEvents(*ears);
  return std::shared_ptr<Line>(new Line(std::move(address), std::move(ears), timeout));
}

Line::Line(std::string address, std::unique_ptr<Wire> ears, double timeout)
    : address_(std::move(address)),
      timeout_(timeout),
      ears_("plim.ax", [this, ears = std::shared_ptr<Wire>(std::move(ears))] { listen(*ears); }) {}

Line::~Line() {
  for (OpenAct& each : openActs_) {
    if (each.reader) each.reader->letGo();
  }
}

void Line::listen(Wire& ears) {
  while (Message message = ears.receive(std::numeric_limits<double>::infinity())) hear(message);
  alive_ = ears.alive();
}

void Line::hear(const Message& message) {
  if (!message.sender() || !message.path()) return;
  if (message.sender() == std::string_view(bus)) return forget(Values::text(message.values()));
  const Element element(message.sender(), message.path());
  const bool on = Values::switchedOn(message.values());
  const std::string state = Values::text(message.values());
  if (state == "showing") return noteShown(element, on);
  if (!state.empty()) return on ? know(element.program(), &Known::focused, element) : void();
  // Qt names the element itself with each event.
  const std::optional<Element> part = Values::named(message.values());
  if (part) return *part != element ? know(element.program(), &Known::active, std::pair(element, *part)) : void();
  // A menu of GTK 2 that opens for the first time only says that it has the keys now, which is no change of a state.
  noteShown(element, true);
}

void Line::noteShown(const Element& element, bool shows) {
  constexpr size_t most = 200;
  Base::Monitor::Hold hold(monitor_);
  std::deque<Element>& shown = known_[element.program()].shown;
  std::erase(shown, element);
  if (shows) shown.push_front(element);
  if (shown.size() > most) shown.pop_back();
}

/// It has left, and no other gets its name.
void Line::forget(const std::string& program) {
  hidden_.leave(program, known(program, &Known::pid).value_or(0));
  Base::Monitor::Hold hold(monitor_);
  known_.erase(program);
  silent_.erase(program);
}

std::unique_ptr<Wire> Line::wire() {
  {
    Base::Monitor::Hold hold(monitor_);
    while (!idle_.empty()) {
      auto wire = std::move(idle_.back());
      idle_.pop_back();
      if (wire->alive()) return wire;
    }
  }
  return Wire::open(address_, Wire::To::bus, startTimeout);
}

void Line::giveBack(std::unique_ptr<Wire> wire) {
  Base::Monitor::Hold hold(monitor_);
  if (wire->alive() && idle_.size() < mostIdle) idle_.push_back(std::move(wire));
}

bool Line::silent(const std::string& program) {
  Base::Monitor::Hold hold(monitor_);
  auto found = silent_.find(program);
  if (found == silent_.end()) return false;
  const Unanswered& it = found->second;
  if (!it.wire->answerTo(it.question, 0) && it.wire->alive()) return true;
  silent_.erase(found);
  return false;
}

bool Line::mayBeTried(const std::string& program) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = silent_.find(program);
  return found == silent_.end() || Base::monotonicClock().now() >= found->second.waited + timeout_;
}

void Line::spoke(const std::string& program) {
  Base::Monitor::Hold hold(monitor_);
  silent_.erase(program);
}

void Line::fellSilent(const std::string& program) {
  {
    Base::Monitor::Hold hold(monitor_);
    if (auto known = silent_.find(program); known != silent_.end()) {
      known->second.waited = Base::monotonicClock().now();
      return;
    }
  }
  auto wire = Wire::open(address_, Wire::To::bus, startTimeout);
  if (!wire) return;
  uint32_t question = wire->call(program.c_str(), std::string(rootPath).c_str(), Bus::getState, nullptr);
  if (wire->answerTo(question, 0)) return;
  Base::Monitor::Hold hold(monitor_);
  silent_[program] = {std::move(wire), question, Base::monotonicClock().now()};
}

void Line::keep(OpenAct act) {
  Base::Monitor::Hold hold(monitor_);
  openActs_.push_back(std::move(act));
}

std::vector<OpenAct> Line::takeOpenActs() {
  Base::Monitor::Hold hold(monitor_);
  return std::exchange(openActs_, {});
}

std::shared_ptr<Line> Lines::get() {
  Base::Monitor::Hold hold(monitor_);
  if (line_ && line_->alive()) return line_;
  line_ = nullptr;
  if (failed_ && Base::monotonicClock().now() < *failed_ + 1) return nullptr;
  line_ = Line::open(timeout_);
  failed_ = line_ ? std::nullopt : std::optional(Base::monotonicClock().now());
  {
    Base::Monitor::Hold note(noting_);
    last_ = line_;
  }
  isKnown_ = true;
  return line_;
}

bool Lines::isThere() {
  if (!isKnown_) return get() != nullptr;
  {
    Base::Monitor::Hold hold(noting_);
    if (last_ && last_->alive()) return true;
  }
  if (isLooking_.exchange(true)) return false;
  looking_ = Base::Task("accessibility", [this] {
    get();
    isLooking_ = false;
  });
  return false;
}

}  // namespace Desktop
