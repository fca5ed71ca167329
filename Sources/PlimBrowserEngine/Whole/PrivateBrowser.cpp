#include "PlimBrowserEngine/Whole/PrivateBrowser.h"

#include <malloc.h>

#include <algorithm>
#include <tuple>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimBrowserEngine/Acting/Keys.h"
#include "PlimBrowserEngine/Looking/SignInForms.h"
#include "PlimBrowserEngine/Scripts/Scripts.h"
#include "PlimCore/Browser/FieldText.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Records/StepResult.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/BrowserPolicy.h"

namespace PlimBrowserEngine {

using Base::JSON;
using PlimCore::AXNode;

namespace {

/// What a page may ask the person for. Without an answer it would wait for ever, as nobody sees the question.
constexpr std::string_view permissions[] = {"geolocation",        "notifications",   "midi",
                                            "clipboard-read",     "background-sync", "camera",
                                            "microphone",         "local-fonts",     "window-management",
                                            "persistent-storage", "idle-detection"};

const AXNode* firstSecret(const AXNode& node, size_t& count) {
  const AXNode* found = nullptr;
  if (node.role == "AXSecureTextField" && ++count == 1) found = &node;
  for (const AXNode& child : node.children) {
    const AXNode* inside = firstSecret(child, count);
    if (!found) found = inside;
  }
  return found;
}

/// As outlines tell it.
PlimCore::TextPlace placeOf(const Tab& tab) {
  const std::optional<Base::URL> address = Base::URL::parse(tab.url);
  return {.app = PlimCore::PlimBrowser::app(tab.id), .site = address ? address->host : std::nullopt};
}

/// Whether the page says the same in the same places. The keyboard follows each press.
bool isSame(const AXNode& one, const AXNode& other) {
  const auto facts = [](const AXNode& it) { return std::tie(it.role, it.label, it.value, it.selected, it.frame); };
  return facts(one) == facts(other) && std::ranges::equal(one.children, other.children, isSame);
}

void eachNode(const AXNode& node, const std::function<void(const AXNode&)>& work) {
  work(node);
  for (const AXNode& child : node.children) eachNode(child, work);
}

}  // namespace

PrivateBrowser::PrivateBrowser(Services services)
    : services_(std::move(services)),
      chrome_({services_.host, services_.policy, services_.folder, services_.log},
              {[this](const Connection::Event& each) { event(each); }, [this](Connection& each) { started(each); }}),
      tabs_(chrome_, services_.policy, services_.folder, services_.log),
      reader_(tabs_, services_.policy),
      texts_(services_.filter),
      hands_(tabs_, reader_, services_.policy,
             [this](const PlimProtocol::BrowserPointer& step) {
               watch_.pointed(step);
               services_.pointed(step);
             }),
      clipboard_(tabs_),
      watch_(tabs_, services_.policy, services_.log),
      stops_({chrome_, tabs_, reader_, hands_, watch_, services_.policy, services_.person, services_.folder,
              [this](const std::string& tab, const PageObject& field) { hide(tab, field); }, services_.log}),
      local_(tabs_, [this](const std::string& path) { return readFile(path); }),
      quiet_(tabs_, services_.quiet),
      passkeys_(tabs_, {services_.policy, services_.keepPasskey, services_.log}),
      idle_("plim.idle", [this] { quitWhenIdle(); }) {
  tabs_.tell(services_.told);
  tabs_.beginPagesWith(called(Scripts::guardPresses) + ";" + called(Scripts::hearMessages));
}

/// A page's scripts could take a value apart, and show it so: they get no more of it than agents do.
std::string PrivateBrowser::readFile(const std::string& path) const {
  const std::string bytes = services_.readFile(path);
  if (Base::isValidUTF8(bytes)) return services_.filter.veil(bytes);
  if (bytes.find('\0') != std::string::npos) return bytes;  // a picture or the like
  // A text in another encoding: each byte counts as a letter.
  std::u32string letters;
  for (const char each : bytes) letters += static_cast<unsigned char>(each);
  std::string veiled;
  for (const char32_t each : Base::codePoints(services_.filter.veil(Base::utf8(letters)))) {
    veiled += static_cast<char>(each);
  }
  return veiled;
}

PrivateBrowser::~PrivateBrowser() {
  idle_.stop();
  idle_.join();
  stops_.end();
  chrome_.quit();  // its events use all the others
}

void PrivateBrowser::started(Connection& connection) {
  tabs_.restarted();
  stops_.restarted();
  const double wait = services_.policy.browserCallTimeout;
  Base::makeFolders(stops_.downloads(), 0700);
  connection.call("Target.setDiscoverTargets", {{"discover", true}}, "", wait);
  connection.call(
      "Browser.setDownloadBehavior",
      {{"behavior", "allowAndName"}, {"downloadPath", stops_.downloads().string()}, {"eventsEnabled", true}}, "", wait);
  for (std::string_view each : permissions) {
    try {
      connection.call("Browser.setPermission", {{"permission", JSON{{"name", each}}}, {"setting", "denied"}}, "", wait);
    } catch (const CallRefused&) {
      // This version knows no such permission.
    }
  }
}

void PrivateBrowser::event(const Connection::Event& event) {
  tabs_.event(event);
  hands_.event(event);
  watch_.event(event);
  stops_.event(event);
  local_.event(event);
  quiet_.event(event);
  passkeys_.event(event);
}

void PrivateBrowser::quitWhenIdle() {
  const PlimCore::BrowserPolicy& policy = services_.policy;
  auto isUsed = [&](const Tab& tab) {
    const double most = tab.typed ? policy.browserIdleQuitTyped : policy.browserIdleQuit;
    return tab.withPerson || Base::monotonicClock().now() - tab.usedAt < most;
  };
  while (Base::pause(Base::monotonicClock(), policy.browserIdleLook)) {
    if (reader_.tookMuch()) malloc_trim(0);  // what such a page took is needed for nothing else
    if (!chrome_.running()) continue;
    if (tabs_.find(isUsed)) {
      while (const auto left = tabs_.find([&](const Tab& tab) { return !isUsed(tab); })) closeUnused(*left);
      continue;
    }
    // Who opens the first tab has none yet.
    Base::Monitor::Hold hold(openingMonitor_);
    if (opening_ > 0 || tabs_.find(isUsed)) continue;
    services_.log("nobody uses it; it quits until it is needed");
    chrome_.quit();
  }
}

/// As long as it lives the browser stays, though it has no tab. One that is just quitting is waited for.
struct PrivateBrowser::Opening {
  explicit Opening(PrivateBrowser& of) : browser(of) { add(1); }
  ~Opening() { add(-1); }
  Opening(const Opening&) = delete;
  Opening& operator=(const Opening&) = delete;
  void add(int count) {
    Base::Monitor::Hold hold(browser.openingMonitor_);
    browser.opening_ += count;
  }
  PrivateBrowser& browser;
};

/// Tabs that agents left behind are not to pile up.
void PrivateBrowser::closeUnused(const std::string& tab) {
  services_.log("tab " + tab + ": nobody uses it");
  try {
    tabs_.close(tab);
  } catch (const PlimCore::AgentError&) {
    // It has just gone.
  }
}

// Acting.

void PrivateBrowser::act(const std::string& tab, const std::function<void()>& work) {
  stops_.clear(tab);
  watch_.follow();
  tabs_.beginStep(tab);
  try {
    work();
  } catch (const TabStopped&) {
    // It is met below.
  } catch (const CallRefused&) {
    // Some presses close their window before the browser has answered.
    constexpr double patience = 0.5;
    tabs_.until(tab, patience, [](const Tab&) { return false; });
    if (tabs_.isOpen(tab)) throw;
    return;
  }
  try {
    stops_.settle(tab);
  } catch (const PlimCore::BrowserTabLost& lost) {
    // A window that signs somebody in closes itself when it is done.
    if (lost.why != PlimCore::BrowserTabLost::Why::closed) throw;
    return;
  }
  if (!texts_.fields(tab).empty() && checkTexts(tab)) {
    PlimCore::StepResult::note(&PlimCore::StepResult::opened);
  }
}

void PrivateBrowser::onElement(const std::string& element, const std::function<void(const PageReader::Found&)>& work) {
  const std::string tab = tabs_.pick(reader_.tabOf(element));
  act(tab, [&] {
    constexpr int tries = 10;
    for (int i = 1;; i++) {
      try {
        return work(reader_.find(element));
      } catch (const ElementGone&) {
        if (i == tries) throw;
      }
    }
  });
}

void PrivateBrowser::click(const std::string& element, PlimCore::MouseButton button, int64_t count) {
  const std::string tab = tabs_.pick(reader_.tabOf(element));
  beginStep(tab, {}, element);
  if (!texts_.leftOpen(tab).empty()) {
    const std::optional<AXNode> node = this->element(element, {});
    if (!node || PlimCore::fieldFocusOf(node->role, std::nullopt) == PlimCore::FieldFocus::other) checkWhole(tab);
  }
  copying(tab, [&] {
    onElement(element, [&](const auto& it) {
      hands_.click(it, button, count);
      tabs_.with(it.tab, [](Tab& now) { now.pressed = true; });
    });
  });
}

void PrivateBrowser::copying(const std::string& tab, const std::function<void()>& step) {
  // A page may copy what its fields hold, and a selection reaches over editors.
  const bool isHidden = !tabs_.at(tab).given.empty() || selectsPartOfValue(tab);
  const auto copied = clipboard_.during(step, !isHidden);
  if (!copied) return;
  if (!isHidden && services_.filter.veil(*copied) != *copied)
    clipboard_.keepAt(placeOf(tabs_.at(tab)).site.value_or(""));
  tabs_.note(tab, isHidden ? "something was copied that you do not get: what is hidden from you stands here"
                           : "copied, for you to paste here: " + *copied);
}

void PrivateBrowser::hover(const std::string& element) {
  onElement(element, [&](const auto& it) { hands_.hover(it); });
}

void PrivateBrowser::scroll(const std::string& element, double dx, double dy) {
  onElement(element, [&](const auto& it) { hands_.scroll(it, dx, dy); });
}

void PrivateBrowser::drag(const std::string& from, const std::string& to) {
  const std::string tab = tabs_.pick(reader_.tabOf(from));
  beginStep(tab);
  checkWhole(tab);
  if (selectsPartOfValue(tab)) {
    throw PlimCore::BrowserRefused("a part of a value that you do not see is selected there, so nothing is dragged");
  }
  const std::optional<AXNode> before = reader_.tree(tab).root;
  onElement(from, [&](const auto& it) {
    const std::optional<AXNode> node = reader_.describe(it.tab, it.object);
    if (node && node->role == "AXSecureTextField") {
      throw PlimCore::BrowserRefused("what this field holds is not for agents, so nothing is dragged from it");
    }
    hands_.drag(it, reader_.find(to));
  });
  const Tab now = tabs_.at(tab);
  if (!now.stops.empty() || now.turn || !isSame(*before, reader_.tree(tab).root)) return;
  tabs_.note(tab,
             "nothing that the page says has changed, so the drag may not have taken: look before you repeat it. What "
             "cannot be dragged there its own form or menu may move");
}

void PrivateBrowser::setValue(const std::string& element, const std::string& value, const Place& tab) {
  const bool isFocused = element == PlimCore::ElementID::focused;
  beginStep(tabs_.pick(isFocused ? tab : Place(reader_.tabOf(element))), value);
  if (isFocused) {
    const std::string its = tabs_.pick(tab);
    return act(its, [&] { hands_.setValue({its, hands_.fieldInUse(its), {}}, value); });
  }
  onElement(element, [&](const auto& it) { hands_.setValue(it, value); });
}

void PrivateBrowser::type(const std::string& text, const Place& tab) {
  const std::string its = tabs_.pick(tab);
  beginStep(its, PlimCore::writtenText({PlimCore::Action::Type{text}}));
  if (maySend(its, {}, text)) checkWhole(its);
  act(its, [&] { hands_.type(its, text); });
}

void PrivateBrowser::key(const PlimCore::KeyCombo& combo, const Place& tab) {
  const std::string its = tabs_.pick(tab);
  const PlimCore::KeyMeaning key = PlimCore::meaningOf(combo);
  beginStep(its, PlimCore::writtenText({PlimCore::Action::Key{combo}}));
  if (!key.edits || maySend(its, key, "")) checkWhole(its);
  const auto press = [&] { act(its, [&] { hands_.key(its, combo); }); };
  if (key.copies) {
    if (holdsHidden(its))
      throw PlimCore::BrowserRefused("what this field holds is not for agents, so it is not copied");
    copying(its, press);
  } else if (key.pastes) {
    clipboard_.paste(placeOf(tabs_.at(its)).site.value_or(""), [&] { hands_.key(its, combo); });
    act(its, [] {});
  } else {
    press();
  }
  tabs_.with(its, [&](Tab& it) { it.pressed = key.enters; });
}

void PrivateBrowser::open(const std::string& address, const Place& tab) {
  if (!tab) throw PlimCore::BrowserUnavailable("name a tab to open the page in");
  // Others show the browser's own pages.
  constexpr std::string_view schemes[] = {"http:", "https:", "data:", "about:"};
  const std::string lower = Base::lower(address.substr(0, 10));
  const std::optional<std::string> file = PlimCore::FileShare::fileOf(address);
  if (!file && std::ranges::none_of(schemes, [&](std::string_view each) { return lower.starts_with(each); })) {
    throw PlimCore::BrowserUnavailable(
        "the plim browser opens web addresses, which begin with https:// or http://, and files, with file:///");
  }
  const Opening opening(*this);
  const bool isNew = !tabs_.isOpen(*tab);
  if (isNew) stops_.holdWindows();
  if (!isNew) stops_.clear(*tab, Stops::Wish::leave);
  try {
    tabs_.open(address, *tab);
  } catch (const TabStopped&) {
    // It is met below.
  } catch (const PlimCore::AgentError&) {
    if (isNew && tabs_.isOpen(*tab)) tabs_.close(*tab);  // nobody would name it
    throw;
  }
  watch_.follow();
  stops_.settle(*tab);
}

void PrivateBrowser::attach(const std::vector<std::string>& paths, const std::optional<std::string>& element,
                            const Place& tab) {
  if (element) {
    return onElement(*element, [&](const auto& it) { hands_.attach(it.tab, it.object, paths); });
  }
  const auto [its, field] = fieldWaiting(tab);
  act(its, [&] { hands_.attach(its, field, paths); });
  tabs_.with(its, [](Tab& it) { it.chooser.reset(); });
}

std::pair<std::string, PageObject> PrivateBrowser::fieldWaiting(const Place& tab) {
  const Place waiting = tab ? tab : waitingForFile();
  std::string its = waiting ? tabs_.pick(waiting) : "";
  std::optional<PageObject> field = waiting ? reader_.waiting(its) : std::nullopt;
  if (!field) {
    throw PlimCore::BrowserRefused(
        "no file chooser is open; pass element, the page's file field from observe, or click the page's "
        "upload button first");
  }
  return {std::move(its), std::move(*field)};
}

void PrivateBrowser::checkTakesFiles(size_t count, const std::optional<std::string>& element, const Place& tab) {
  try {
    hands_.checkTakes(element ? reader_.find(*element).object : fieldWaiting(tab).second, count);
  } catch (const TabStopped&) {
    // The step itself meets that.
  }
}

bool PrivateBrowser::holdsHidden(const std::string& tab) {
  const std::optional<PageObject> field = reader_.focused(tab);
  const std::optional<AXNode> node = field ? reader_.describe(tab, *field) : std::nullopt;
  return node && node->role == "AXSecureTextField";
}

PrivateBrowser::Place PrivateBrowser::waitingForFile() {
  const PlimCore::Actor* by = PlimCore::Actor::current.get();
  const std::string agent = by ? by->identity().value_or("") : "";
  Place last;
  std::pair<bool, int64_t> best;
  tabs_.find([&](const Tab& it) {
    const std::pair rank(it.owner == agent, it.used);
    if (it.chooser && (!last || rank > best)) {
      last = it.id;
      best = rank;
    }
    return false;
  });
  return last;
}

void PrivateBrowser::close(const std::string& tab) {
  const std::string its = tabs_.pick(tab);
  // They may work in a window that its page opened.
  const auto works = [&](const Tab& each) { return each.turn && (each.id == its || each.opener == its); };
  if (tabs_.find(works)) {
    throw PlimCore::BrowserBlocked({PlimCore::BlockKind::action, tabs_.at(its).url, {}},
                                   {PlimCore::BrowserBlocked::End::Plain::withPerson});
  }
  tabs_.close(its);
  watch_.follow();
}

bool PrivateBrowser::focusLonePassword(const Place& tab) {
  const PlimCore::AXSnapshot page = read(tab);
  size_t count = 0;
  const AXNode* field = firstSecret(page.root, count);
  if (count != 1) return false;
  const PageReader::Found found = reader_.find(PlimCore::ElementID{page.id, field->handle}.text());
  hands_.forget(found.tab);
  return reader_.run(found.object, Scripts::passwordOrAccount).boolean().value_or(false);
}

PlimCore::AccountShown PrivateBrowser::accountShown(const std::string& account, const Place& tab) {
  using enum PlimCore::AccountShown;
  const std::optional<PageObject> field = reader_.focused(tabs_.pick(tab));
  const JSON answer = field ? reader_.run(*field, Scripts::accountBeside, {account}) : JSON();
  if (!answer.string()) return fits;
  return *answer.string() == "other" ? other : *answer.string() == "fixed" ? fixed : fits;
}

std::pair<std::string, std::optional<PageObject>> PrivateBrowser::field(const std::string& element, const Place& tab) {
  const bool focused = element == PlimCore::ElementID::focused;
  const std::string its = tabs_.pick(focused ? tab : Place(reader_.tabOf(element)));
  return {its, focused ? reader_.focused(its) : std::optional(reader_.find(element).object)};
}

bool PrivateBrowser::isPassword(const std::string& element, const Place& tab) {
  const std::optional<PageObject> it = field(element, tab).second;
  return it && reader_.run(*it, "function() { return this.type === 'password' }").boolean().value_or(false);
}

void PrivateBrowser::conceal(const std::string& element, const Place& tab) {
  const auto [its, field] = this->field(element, tab);
  if (field) hide(its, *field);
}

void PrivateBrowser::hide(const std::string& tab, const PageObject& field) {
  constexpr int64_t mostBoxes = 12;
  for (int64_t i = 0; i < mostBoxes; i++) {
    const std::optional<PageNode> box = reader_.other(field, Scripts::boxesOfCode, {i});
    if (!box) return;
    tabs_.with(tab, [&](Tab& it) { it.given.insert(*box); });
  }
}

bool PrivateBrowser::hideOpened(const std::string& tab, const PlimCore::AXSnapshot& page) {
  const Tab now = tabs_.at(tab);
  const auto kept = std::ranges::find(now.pages, page.id, &KeptPage::snapshot);
  if (kept == now.pages.end()) return false;
  const PlimCore::TextPlace at = placeOf(now);
  bool found = false;
  eachNode(page.root, [&](const AXNode& field) {
    const bool takesText = PlimCore::fieldFocusOf(field.role, std::nullopt) == PlimCore::FieldFocus::text;
    const bool isFixed = field.state.find("read-only") != std::string::npos;
    if (!takesText || isFixed || !field.value || field.value->empty() || field.handle < 1) return;
    const PageNode& node = kept->elements->at(static_cast<size_t>(field.handle) - 1).node;
    if (!texts_.isOpened(tab, node, *field.value, at)) return;
    const std::optional<PageObject> object = reader_.object(node);
    if (object) hide(tab, *object);
    found |= object.has_value();
  });
  return found;
}

bool PrivateBrowser::checkTexts(const std::string& tab) {
  bool found = false;
  try {
    const Tab now = tabs_.at(tab);
    if (!now.stops.empty() || now.turn) return false;
    std::vector<PageObject> fields;
    if (auto focused = reader_.focused(tab)) fields.push_back(*std::move(focused));
    for (const PageNode& each : texts_.fields(tab)) {
      if (auto field = now.given.contains(each) ? std::nullopt : reader_.object(each)) fields.push_back(*field);
    }
    const PlimCore::TextPlace at = placeOf(now);
    for (const PageObject& each : fields) {
      const JSON text = reader_.run(each, Scripts::wholeText);
      if (!text.string() || !texts_.isOpened(tab, reader_.nodeOf(each), *text.string(), at)) continue;
      hide(tab, each);
      found = true;
    }
  } catch (const PlimCore::AgentError&) {
    // The page is changing, and its fields with it.
  }
  return found;
}

void PrivateBrowser::beginStep(const std::string& tab, std::string written, const Place& pressed) {
  checkTexts(tab);
  bool chooses = false;
  if (pressed && !texts_.fields(tab).empty()) {
    constexpr std::string_view choices[] = {"AXLink", "AXRow", "AXCell", "AXTab", "AXMenuItem"};
    const std::optional<AXNode> node = element(*pressed, {});
    chooses = node && std::ranges::count(choices, node->role) > 0;
  }
  texts_.step(tab, std::move(written), chooses);
}

void PrivateBrowser::checkWhole(const std::string& tab) {
  for (const PageNode& each : texts_.leftOpen(tab)) {
    const std::optional<PageObject> field = reader_.object(each);
    const JSON text = field ? reader_.run(*field, Scripts::wholeText) : JSON();
    const auto held = text.string() ? std::optional(*text.string()) : std::nullopt;
    if (!texts_.isLeftOpen(tab, each, held, placeOf(tabs_.at(tab)))) continue;
    throw PlimCore::BrowserRefused(
        "a value that you do not see is no longer whole in a field of this page, and this could save it so; undo your "
        "change with ctrl+z, or open the page anew, first. Nothing was done");
  }
}

bool PrivateBrowser::maySend(const std::string& tab, const PlimCore::KeyMeaning& key, const std::string& text) {
  if (texts_.leftOpen(tab).empty()) return false;
  const bool enters = key.enters || text.find('\n') != std::string::npos;
  if (!enters && !key.presses && text.empty()) return false;
  const std::optional<PageObject> field = reader_.focused(tab);
  const JSON lines = field ? reader_.run(*field, Scripts::linesTaken) : JSON();
  const double count = lines.number().value_or(0);
  return count == 0 || (count == 1 && enters);
}

bool PrivateBrowser::selectsPartOfValue(const std::string& tab) {
  const Tab now = tabs_.at(tab);
  const std::optional<PageObject> field = reader_.focused(tab);
  const JSON answer = field ? reader_.run(*field, Scripts::selected)
                            : tabs_.evaluate(now.session, called(Scripts::selected)).value_or(JSON());
  const JSON::Array* parts = answer.array();
  if (!parts || parts->size() != 3) return false;
  const auto part = [&](size_t i) { return (*parts)[i].string() ? *(*parts)[i].string() : std::string(); };
  return texts_.isPartOfValue(part(0), part(1), part(2), placeOf(now));
}

std::optional<std::string> PrivateBrowser::reported(const PlimCore::Block& block, const std::string& tab) {
  return stops_.reported(block, tabs_.pick(tab));
}

PlimCore::WebOrigin PrivateBrowser::site(const std::string& tab) {
  const Tab it = tabs_.at(tabs_.pick(tab));
  const PlimCore::Actor* by = PlimCore::Actor::current.get();
  if (!by || by->identity().value_or("") != it.owner) {
    throw PlimCore::BrowserRefused("tab " + tab + " is another agent's; open_url opens one of your own");
  }
  const std::optional<PlimCore::WebOrigin> site = PlimCore::WebOrigin::of(it.url);
  if (!site || !it.url.starts_with("http")) throw PlimCore::BrowserRefused("tab " + tab + " shows no page of a site");
  return *site;
}

void PrivateBrowser::lend(const PlimCore::Passkey& passkey, const std::string& pkcs8, const std::string& tab) {
  const std::string its = tabs_.pick(tab);
  stops_.clear(its);
  passkeys_.lend(passkey, pkcs8, its);
}

// Looking.

std::vector<PlimCore::BrowserTabInfo> PrivateBrowser::list() { return tabs_.list(); }

std::string PrivateBrowser::shown(const Place& tab) {
  const Place opener = tab ? tabs_.openerOfClosed(*tab) : std::nullopt;
  return tabs_.pick(opener ? opener : tab);
}

PlimCore::AXSnapshot PrivateBrowser::read(const Place& tab) {
  const std::string its = shown(tab);
  watch_.follow();
  while (true) {
    stops_.clear(its, Stops::Wish::look);
    try {
      PlimCore::AXSnapshot page = reader_.read(its);
      if (!hideOpened(its, page)) return page;
      reader_.forget(page.id);
    } catch (const TabStopped&) {
      // Once more, when that is met.
    }
  }
}

std::vector<std::string> PrivateBrowser::news(const std::string& tab) {
  std::vector<std::string> notes;
  bool isOurs = false, waits = false, reads = false;
  tabs_.with(tab, [&](Tab& it) {
    notes = std::exchange(it.notes, {});
    isOurs = it.stops.empty() && !it.turn;
    waits = it.servers.isUnanswered();
    reads = it.servers.isReading();
  });
  if (waits) {
    notes.emplace_back(
        "its page has sent something and has no answer yet, though it may not show that: look again before you press "
        "anything twice");
  } else if (reads) {
    notes.emplace_back(
        "its page still waits for something that it asked a server for: what is missing now may come, and fields may "
        "be filled anew. find with wait waits for what you expect");
  }
  try {
    for (const std::string& each : isOurs ? tabs_.passed(tab) : std::vector<std::string>()) {
      notes.push_back("its page said for a moment: \"" + each + "\"");
    }
  } catch (const PlimCore::AgentError&) {
    // The page is changing; the next look tells.
  }
  return notes;
}

std::optional<PlimCore::AXNode> PrivateBrowser::element(const std::string& id, const Place& tab) {
  try {
    const bool focused = id == PlimCore::ElementID::focused;
    const std::string its = tabs_.pick(focused ? tab : Place(reader_.tabOf(id)));
    checkTexts(its);
    const std::optional<PageObject> object = focused ? reader_.focused(its) : std::optional(reader_.find(id).object);
    return object ? described(its, *object) : std::nullopt;
  } catch (const PlimCore::AgentError&) {
    return std::nullopt;  // whoever acts on it learns why
  }
}

std::optional<AXNode> PrivateBrowser::described(const std::string& tab, const PageObject& object) {
  std::optional<AXNode> node = reader_.describe(tab, object);
  if (!node || node->role == "AXSecureTextField") return node;
  const JSON text = reader_.run(object, "function() { return this.isContentEditable ? this.innerText : null }");
  // An editor that is empty still has a line.
  if (text.string()) node->value = PlimCore::FieldText::plain(*text.string()).empty() ? "" : *text.string();
  return node;
}

std::optional<PlimCore::AXFocus::Typed> PrivateBrowser::typedField(const std::string& tab) {
  const std::optional<Hands::Typed> last = hands_.typed(tab);
  if (!last) return std::nullopt;
  try {
    const JSON now = reader_.run(last->field, Scripts::holding);
    PlimCore::AXFocus::Typed typed;
    if (!now.string()) return typed;
    typed.field = described(tab, last->field);
    typed.changed = *now.string() != last->before;
    // Words may stand behind what was typed into an editor, as in a field of several lines.
    const bool isEditor = reader_.run(last->field, "function() { return this.isContentEditable }") == JSON(true);
    if (isEditor && typed.field && typed.field->role == "AXTextField") typed.field->role = "AXTextArea";
    // Editors that draw their text keep only a part of it in a field that nobody sees.
    const bool hasLines = !isEditor && typed.field && typed.field->role == "AXTextArea" &&
                          reader_.run(last->field, Scripts::isUnseen) == JSON(false);
    if (hasLines) {
      typed.field->value = *now.string();
      typed.before = last->before;
    }
    return typed;
  } catch (const PlimCore::AgentError&) {
    return PlimCore::AXFocus::Typed();  // its page went on
  }
}

void PrivateBrowser::forget(const std::string& snapshot) { reader_.forget(snapshot); }

/// Where the page says that hidden texts stand, in its points. The reader of pixels knows none that is cut or faint.
std::vector<AXNode::Rect> PrivateBrowser::hiddenPlaces(const std::string& tab, const PlimCore::SecretFilter& filter) {
  using PlimCore::TextSource;
  const PageTree page = reader_.tree(tab, true);
  PlimCore::TextPlace at = placeOf(tabs_.at(tab));
  at.title = page.title;
  std::vector<AXNode::Rect> boxes;
  eachNode(page.root, [&](const AXNode& node) {
    if (!node.frame || !node.value || node.value->empty()) return;
    const bool isHidden =
        node.role == "AXSecureTextField" || !filter.spans(*node.value, TextSource::element(node.role, at)).empty();
    if (isHidden) boxes.push_back(*node.frame);
  });
  for (const DrawnText& each : page.drawn) {
    const std::vector<Base::Range> hidden = filter.spans(each.text, TextSource::element("AXStaticText", at));
    for (size_t i = 0; i < each.pieces.size() && !hidden.empty(); i++) {
      const size_t from = each.pieces[i].from,
                   to = i + 1 < each.pieces.size() ? each.pieces[i + 1].from : each.text.size();
      if (std::ranges::any_of(hidden, [&](const Base::Range& its) { return its.from < to && its.to > from; })) {
        boxes.push_back(each.pieces[i].box);
      }
    }
  }
  const auto width = double(services_.policy.browserViewportWidth),
             height = double(services_.policy.browserViewportHeight);
  std::erase_if(boxes, [&](const AXNode::Rect& box) {
    const bool isEmpty = box.width <= 0 || box.height <= 0;
    return isEmpty || box.x >= width || box.y >= height || box.x + box.width <= 0 || box.y + box.height <= 0;
  });
  return boxes;
}

ShotPainter::Covered PrivateBrowser::screenshot(const Place& tab, const PlimCore::SecretFilter& filter) {
  constexpr int enough = 3;  // then the page moves all the time
  const std::string its = tabs_.pick(tab);
  stops_.clear(its, Stops::Wish::look);
  checkTexts(its);
  const std::string session = tabs_.at(its).session;
  tabs_.bringUp(its);
  std::optional<std::string> png;
  std::vector<AXNode::Rect> places = hiddenPlaces(its, filter);
  for (int looks = 1; looks <= enough; looks++) {
    const JSON shot = tabs_.call(session, "Page.captureScreenshot", {{"format", "png"}, {"optimizeForSpeed", true}});
    png = Base::fromBase64(shot.textAt("data").value_or(""));
    if (!png) throw PlimCore::AgentError("the plim browser gave no picture");
    std::vector<AXNode::Rect> now = hiddenPlaces(its, filter);
    const bool isStill = now == places;
    if (!isStill && looks == enough) std::ranges::copy(places, std::back_inserter(now));
    places = std::move(now);
    if (isStill) break;
  }
  const auto known = [&](int width, int) {
    const double scale = double(width) / double(services_.policy.browserViewportWidth);
    std::vector<AXNode::Rect> boxes;
    for (const AXNode::Rect& at : places) {
      boxes.push_back({at.x * scale, at.y * scale, at.width * scale, at.height * scale});
    }
    return boxes;
  };
  PlimCore::TextPlace at = placeOf(tabs_.at(its));
  at.title = tabs_.title(its);
  return services_.painter.covered(*png, known, at, services_.policy, filter);
}

std::optional<PlimCore::AXFocus> PrivateBrowser::focus(const Place& tab) {
  const std::string its = shown(tab);
  PlimCore::AXFocus focus{.app = "plim browser", .bundleID = PlimCore::PlimBrowser::app(its)};
  focus.windows = static_cast<int64_t>(tabs_.list().size());
  focus.notes = news(its);
  const Tab now = tabs_.at(its);
  focus.window = PlimCore::toldAddress(now.url);
  if (!now.stops.empty() || now.turn) return focus;
  focus.typed = typedField(its);
  try {
    if (const std::string title = tabs_.title(its); !title.empty()) focus.window = title;
    checkTexts(its);
    if (auto object = reader_.focused(its)) {
      focus.element = reader_.describe(its, *object);
      if (now.pressed) addComplaint(*object, focus.notes);
    }
    if (now.pressed && tabs_.printed(its)) {
      focus.notes.push_back("the page wants to be printed; nothing is printed here, screenshot shows it");
    }
    if (now.pressed) tabs_.with(its, [](Tab& it) { it.pressed = false; });
  } catch (const PlimCore::AgentError&) {
    // The page is changing; the next look tells.
  }
  return focus;
}

void PrivateBrowser::addComplaint(const PageObject& field, std::vector<std::string>& notes) {
  // Not `checkValidity`, which tells the page.
  const JSON said = reader_.run(
      field,
      "function() { return this.matches(':user-invalid') && this.willValidate ? this.validationMessage : null }");
  if (!said.string() || said.string()->empty()) return;
  notes.push_back("the page did not take this field: \"" + Base::shortened(*said.string(), 200) + "\"");
}

std::optional<PlimCore::FocusedInput> PrivateBrowser::focusedInput(const Place& tab) {
  const std::optional<PageObject> object = reader_.focused(tabs_.pick(tab));
  if (!object) return PlimCore::FocusedInput{};
  const JSON answer = reader_.run(*object, Scripts::focusedInput);
  return answer.string() ? PlimCore::FocusedInput::of(*answer.string()) : std::nullopt;
}

std::optional<bool> PrivateBrowser::isEmptyText(const Place& tab) {
  const std::optional<PageObject> object = reader_.focused(tabs_.pick(tab));
  if (!object) return std::nullopt;
  const JSON answer = reader_.run(*object, Scripts::isEmptyText);
  return answer.boolean() ? std::optional(*answer.boolean()) : std::nullopt;
}

std::optional<PlimCore::SignInLook> PrivateBrowser::signInLook(const Place& tab, int64_t frames) {
  try {
    return lookAtSignIn(tabs_, tabs_.pick(tab), frames);
  } catch (const PlimCore::AgentError&) {
    return std::nullopt;  // the tab is gone
  }
}

std::optional<PlimCore::SignInPlace> PrivateBrowser::place(const PlimCore::Action& action, const Place& tab) {
  try {
    std::optional<PageObject> field;
    if (auto* set = action.as<PlimCore::Action::SetValue>()) {
      field = this->field(set->element, tab).second;
    } else if (auto* attach = action.as<PlimCore::Action::AttachFile>()) {
      field = attach->element ? reader_.find(*attach->element).object
                              : reader_.waiting(tabs_.pick(tab ? tab : waitingForFile()));
    } else if (action.as<PlimCore::Action::Type>()) {
      const std::string its = tabs_.pick(tab);
      field = reader_.focused(its);
      // A page that signs in with a passkey alone has no field.
      if (!field) field = PageObject{{}, {}, reader_.address(its)};
    }
    const std::optional<PlimCore::WebOrigin> site = field ? field->site() : std::nullopt;
    return site ? std::optional(PlimCore::SignInPlace::page(*site)) : std::nullopt;
  } catch (const PlimCore::AgentError&) {
    return std::nullopt;
  }
}

}  // namespace PlimBrowserEngine
