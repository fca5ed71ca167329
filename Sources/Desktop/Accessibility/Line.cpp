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
    ears.ask("org.freedesktop.DBus", "/org/freedesktop/DBus", {"org.freedesktop.DBus", "AddMatch"},
             g_variant_new("(s)", ("type='signal'," + each.rule).c_str()), Base::monotonicClock().now() + startTimeout);
    ears.ask("org.a11y.atspi.Registry", "/org/a11y/atspi/registry", {"org.a11y.atspi.Registry", "RegisterEvent"},
             g_variant_new("(sas)", each.name.c_str(), nullptr), Base::monotonicClock().now() + startTimeout);
  }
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
  const Element element(message.sender(), message.path());
  const bool on = Values::switchedOn(message.values());
  const std::string state = Values::text(message.values());
  if (state == "showing") return noteShown(element, on);
  if (!state.empty()) return on ? setLastFocused(element) : void();
  // Qt names the element itself with each event.
  const std::optional<Element> part = Values::named(message.values());
  if (part) return *part != element ? noteActive(element, *part) : void();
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

void Line::noteActive(const Element& list, const Element& part) {
  Base::Monitor::Hold hold(monitor_);
  known_[list.program()].active = {list, part};
}

std::optional<Element> Line::activeIn(const Element& list) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = known_.find(list.program());
  if (found == known_.end() || !found->second.active || found->second.active->first != list) return std::nullopt;
  return found->second.active->second;
}

std::vector<Element> Line::lastShown(const std::string& program) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = known_.find(program);
  if (found == known_.end()) return {};
  return {found->second.shown.begin(), found->second.shown.end()};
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

std::optional<Element> Line::lastFocused(const std::string& program) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = known_.find(program);
  return found == known_.end() ? std::nullopt : found->second.focused;
}

void Line::setLastFocused(const Element& element) {
  Base::Monitor::Hold hold(monitor_);
  known_[element.program()].focused = element;
}

std::optional<Element> Line::unlisted(const std::string& program) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = known_.find(program);
  return found == known_.end() ? std::nullopt : found->second.unlisted;
}

void Line::setUnlisted(const Element& dialog) {
  Base::Monitor::Hold hold(monitor_);
  known_[dialog.program()].unlisted = dialog;
}

std::optional<int32_t> Line::pid(const std::string& program) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = known_.find(program);
  return found == known_.end() ? std::nullopt : found->second.pid;
}

void Line::setPid(const std::string& program, int32_t pid) {
  Base::Monitor::Hold hold(monitor_);
  known_[program].pid = pid;
}

bool Line::concealed(const Element& element) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = known_.find(element.program());
  if (found == known_.end()) return false;
  const auto its = found->second.concealed.find(element);
  return its != found->second.concealed.end() && !its->second.goneAt;
}

bool Line::isPart(const Element& concealed) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = known_.find(concealed.program());
  if (found == known_.end()) return false;
  const auto its = found->second.concealed.find(concealed);
  return its != found->second.concealed.end() && its->second.isPart && !its->second.goneAt;
}

void Line::conceal(const Element& element, Concealed how) {
  Base::Monitor::Hold hold(monitor_);
  AllConcealed& all = known_[element.program()].concealed;
  const auto [its, isNew] = all.try_emplace(element);
  how.since = isNew || its->second.goneAt ? Base::monotonicClock().now() : its->second.since;
  how.hasParts |= its->second.hasParts;
  if (!how.place) how.place = its->second.place;
  its->second = std::move(how);
}

void Line::noteChildren(const Element& parent, const std::vector<Element>& children) {
  std::vector<std::pair<Element, Concealed>> anew;
  for (const auto& [element, its] : concealedIn(parent.program())) {
    const bool isHere = its.place && its.place->first == parent && its.place->second < children.size();
    if (!isHere || std::ranges::count(children, element) > 0) continue;
    const Element& now = children[its.place->second];
    if (!concealed(now)) anew.emplace_back(now, its);
  }
  for (auto& [element, its] : anew) conceal(element, {.place = its.place, .hasParts = its.hasParts});
  Base::Monitor::Hold hold(monitor_);
  const auto known = known_.find(parent.program());
  if (known == known_.end()) return;
  std::vector<std::pair<Element, size_t>> shown;
  for (const auto& [element, place] : known->second.passwords) {
    const bool isHere = place && place->first == parent && place->second < children.size();
    if (isHere && std::ranges::count(children, element) == 0)
      shown.emplace_back(children[place->second], place->second);
  }
  for (const auto& [element, at] : shown) known->second.passwords.try_emplace(element, std::pair(parent, at));
}

void Line::notePassword(const Element& element, std::optional<std::pair<Element, size_t>> place) {
  constexpr size_t most = 1000;
  Base::Monitor::Hold hold(monitor_);
  auto& all = known_[element.program()].passwords;
  if (all.size() >= most) all.clear();
  auto& its = all[element];
  if (place) its = std::move(place);
}

bool Line::wasPassword(const Element& element) const {
  Base::Monitor::Hold hold(monitor_);
  const auto found = known_.find(element.program());
  return found != known_.end() && found->second.passwords.contains(element);
}

void Line::noteGone(const Element& concealed) {
  Base::Monitor::Hold hold(monitor_);
  known_[concealed.program()].concealed[concealed].goneAt = Base::monotonicClock().now();
}

Line::AllConcealed Line::concealedIn(const std::string& program) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = known_.find(program);
  return found == known_.end() ? AllConcealed() : found->second.concealed;
}

std::vector<std::string> Line::concealing() const {
  Base::Monitor::Hold hold(monitor_);
  std::vector<std::string> programs;
  for (const auto& [program, its] : known_) {
    if (!its.concealed.empty()) programs.push_back(program);
  }
  return programs;
}

void Line::watch(const Element& element, Watched how) {
  Base::Monitor::Hold hold(monitor_);
  known_[element.program()].watched[element] = std::move(how);
}

std::vector<std::pair<Element, Line::Watched>> Line::watchedIn(const std::string& program) const {
  const double now = Base::monotonicClock().now();
  std::vector<std::pair<Element, Watched>> all;
  Base::Monitor::Hold hold(monitor_);
  const auto found = known_.find(program);
  if (found == known_.end()) return all;
  std::ranges::copy_if(found->second.watched, std::back_inserter(all),
                       [&](const auto& each) { return each.second.until > now; });
  return all;
}

void Line::noteCopying(Copying copying) {
  constexpr size_t most = 100;
  Base::Monitor::Hold hold(monitor_);
  for (Copying& each : copying_) {
    if (each.pid == copying.pid) each.to = std::min(each.to, copying.from);
  }
  if (copying.to <= copying.from) return;
  copying_.push_back(copying);
  if (copying_.size() > most) copying_.pop_front();
}

bool Line::copied(int32_t pid, double at) const {
  Base::Monitor::Hold hold(monitor_);
  return std::ranges::any_of(copying_,
                             [&](const Copying& each) { return each.pid == pid && each.from <= at && at <= each.to; });
}

std::optional<Toolkit> Line::toolkit(const std::string& program) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = known_.find(program);
  return found == known_.end() ? std::nullopt : found->second.toolkit;
}

void Line::setToolkit(const std::string& program, Toolkit toolkit, bool isGTK2) {
  Base::Monitor::Hold hold(monitor_);
  Known& its = known_[program];
  its.toolkit = toolkit;
  its.isGTK2 = isGTK2;
}

bool Line::isGTK2(const std::string& program) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = known_.find(program);
  return found != known_.end() && found->second.isGTK2;
}

std::optional<std::string> Line::address(const std::string& program) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = known_.find(program);
  return found == known_.end() ? std::nullopt : found->second.address;
}

void Line::setAddress(const std::string& program, std::string address) {
  Base::Monitor::Hold hold(monitor_);
  known_[program].address = std::move(address);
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
