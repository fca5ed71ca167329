#include "Desktop/Input/LentKeys.h"

#include <xcb/xinput.h>

#include <algorithm>
#include <random>
#include <set>
#include <thread>

#include "Base/Random.h"
#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Grab.h"

namespace Desktop {
namespace {

using Clock = std::chrono::steady_clock;

/// The form for characters beyond Latin-1. In it letters and digits are left alone by input methods as well; but the
/// upper half of Latin-1 comes out of a terminal as a single byte.
uint32_t keysymOf(char32_t character) {
  bool upperLatin = character >= 0xa0 && character <= 0xff;
  return upperLatin ? character : 0x1000000 + character;
}

/// One character with and without Shift.
constexpr uint8_t alphabetic = 2;  // the server's own numbering of the first four types
KeyMap::Key saying(char32_t character) {
  uint32_t keysym = keysymOf(character);
  return {
      .types = {alphabetic, alphabetic, alphabetic, alphabetic}, .groups = 1, .width = 2, .keysyms = {keysym, keysym}};
}

bool unused(const KeyMap::Key& key) {
  return std::all_of(key.keysyms.begin(), key.keysyms.end(), [](uint32_t each) { return each == 0; });
}
bool isMultimedia(const KeyMap::Key& key) { return key.keysyms[0] >= 0x1008ff00 && key.keysyms[0] <= 0x1008ffff; }

/// Keys that never do for typing, whatever they say. Chromium goes by their place: it copies, pastes and cuts (the
/// first three), leads away from the page or does nothing. The last eight are F13 to F20. IBus takes the first key of
/// all for none, and Chromium then loses what it says.
constexpr uint8_t unfit[] = {8, 141, 143, 145, 164, 166, 167, 180, 181, 225, 191, 192, 193, 194, 195, 196, 197, 198};

/// Leaves out the keys on which another program waits everywhere, as for changing the volume: their presses would go to
/// it and not into the text.
void dropAwaited(X11::Connection& x, std::vector<uint8_t>& codes) {
  std::vector<xcb_void_cookie_t> tried;
  for (uint8_t each : codes) {
    tried.push_back(
        xcb_grab_key_checked(x, false, x.root(), XCB_MOD_MASK_ANY, each, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC));
  }
  size_t i = 0;
  std::erase_if(codes, [&](uint8_t code) {
    X11::Owned<xcb_generic_error_t> taken(xcb_request_check(x, tried[i++]));
    if (!taken) xcb_ungrab_key(x, code, x.root(), XCB_MOD_MASK_ANY);
    return taken != nullptr;
  });
}

/// The same for programs that wait by way of the input extension, as GNOME does: neither kind notices the other.
void dropAwaitedAtDevice(X11::Connection& x, uint16_t keyboard, std::vector<uint8_t>& codes) {
  if (!x.has(xcb_input_id)) return;
  constexpr uint32_t any = XCB_INPUT_MODIFIER_MASK_ANY, presses = XCB_INPUT_XI_EVENT_MASK_KEY_PRESS;
  std::vector<xcb_input_xi_passive_grab_device_cookie_t> tried;
  for (uint8_t each : codes) {
    tried.push_back(xcb_input_xi_passive_grab_device(x, XCB_CURRENT_TIME, x.root(), XCB_NONE, each, keyboard, 1, 1,
                                                     XCB_INPUT_GRAB_TYPE_KEYCODE, XCB_INPUT_GRAB_MODE_22_ASYNC,
                                                     XCB_INPUT_GRAB_MODE_22_ASYNC, false, &presses, &any));
  }
  size_t i = 0;
  std::erase_if(codes, [&](uint8_t code) {
    const auto answer = X11_TAKE(x, input_xi_passive_grab_device, tried[i++]);
    if (!answer) return false;  // none waits at a device that takes no such question
    if (answer->num_modifiers > 0) return true;
    xcb_input_xi_passive_ungrab_device(x, x.root(), code, keyboard, 1, XCB_INPUT_GRAB_TYPE_KEYCODE, &any);
    return false;
  });
}

/// In no order, so that the lent keys do not tell that of the characters.
std::vector<uint8_t> keysToLend(X11::Connection& x, const KeyMap& map) {
  std::vector<uint8_t> codes;
  for (int code = map.first(); code <= map.last(); code++) {
    bool fit = std::find(std::begin(unfit), std::end(unfit), code) == std::end(unfit);
    if (fit && (unused(map[code]) || isMultimedia(map[code]))) codes.push_back(code);
  }
  dropAwaited(x, codes);
  dropAwaitedAtDevice(x, map.keyboard(), codes);
  std::mt19937_64 order(Base::randomNumber());
  std::shuffle(codes.begin(), codes.end(), order);
  return codes;
}

std::vector<KeyMap> readAll(X11::Connection& x) {
  std::vector<KeyMap> maps;
  for (uint16_t each : keyboards(x)) {
    std::optional<KeyMap> map = KeyMap::read(x, each);
    if (!map) continue;
    bool alike = maps.empty() || (map->first() == maps.front().first() && map->last() == maps.front().last());
    if (alike) maps.push_back(std::move(*map));
  }
  return maps;
}

/// Programs that read the keyboard map over a second connection learn of a change a little later than of the first key
/// behind it. A second answer is from after they looked at that one too.
void letProgramsLearn(X11::Connection& x) {
  std::optional<xcb_window_t> active = X11::activeWindow(x);
  constexpr auto patience = std::chrono::seconds(1);
  if (active && X11::hasCaughtUp(x, *active, patience)) X11::hasCaughtUp(x, *active, patience);
}

}  // namespace

/// It says one character in a way in which none does by itself.
bool LentKeys::isLent(const KeyMap::Key& key) {
  return key.groups == 1 && key.types[0] == alphabetic && key.keysyms.size() == 2 && key.keysyms[0] == key.keysyms[1];
}

/// Whether the keys still say what they were lent for: a switch of layouts can set all of them anew.
bool LentKeys::stillLent(X11::Connection& x) const {
  if (!any()) return true;
  std::optional<KeyMap> map = KeyMap::read(x, borrowed_.front().keyboard);
  return map && std::all_of(keys_.begin(), keys_.end(),
                            [&](const auto& each) { return (*map)[each.second] == saying(each.first); });
}

size_t LentKeys::lend(X11::Connection& x, std::u32string_view text) {
  if (!stillLent(x)) {
    restore(x, borrowed_);
    forget();
  }
  auto isNew = [&](char32_t each) { return !keys_.contains(each); };
  std::set<char32_t> missing;
  std::copy_if(text.begin(), text.end(), std::inserter(missing, missing.end()), isNew);
  if (missing.empty()) return text.size();
  if (missing.size() > spare_.size()) giveBack(x);

  size_t ready = lendMore(x, text);
  if (ready > 0) letProgramsLearn(x);
  return ready;
}

size_t LentKeys::lendMore(X11::Connection& x, std::u32string_view text) {
  const X11::Grab grab(x);  // a map that was read is still so when it is written
  std::vector<KeyMap> maps = readAll(x);
  if (maps.empty()) return 0;
  if (!any()) spare_ = keysToLend(x, maps.front());
  std::vector<uint8_t> changed;
  size_t ready = 0;
  for (; ready < text.size(); ready++) {
    if (keys_.contains(text[ready])) continue;
    if (spare_.empty()) break;
    changed.push_back(spare_.back());
    keys_[text[ready]] = spare_.back();
    spare_.pop_back();
  }
  if (changed.empty()) return ready;
  for (const KeyMap& map : maps) {
    for (uint8_t code : changed) borrowed_.push_back({map.keyboard(), code, map[code]});
  }
  trace_.write(x, written(borrowed_));
  auto [from, to] = std::minmax_element(changed.begin(), changed.end());
  for (KeyMap& map : maps) {
    for (auto [character, code] : keys_) map[code] = saying(character);
  }
  KeyMap::write(x, maps, *from, *to);
  return ready;
}

void LentKeys::typed(X11::Connection& x) {
  lastKey_ = Clock::now();
  reader_ = X11::activeWindow(x);
}

bool LentKeys::hasBeenRead(X11::Connection& x, Clock::duration patience) const {
  if (Clock::now() < lastKey_ + unread) return false;
  return !reader_ || Clock::now() > lastKey_ + mostUnread || X11::hasCaughtUp(x, *reader_, patience);
}

void LentKeys::giveBack(X11::Connection& x) {
  if (!any()) return;
  std::this_thread::sleep_until(lastKey_ + unread);
  hasBeenRead(x, lastKey_ + mostUnread - Clock::now());
  restore(x, borrowed_);
  forget();
}

void LentKeys::forget() {
  keys_.clear();
  spare_.clear();
  borrowed_.clear();
}

void LentKeys::tidy(X11::Connection& x) {
  std::vector<uint32_t> left = trace_.leftBehind(x);
  if (!left.empty()) restore(x, read(left));
}

/// Leaves alone what somebody else has changed since, such as a new layout.
void LentKeys::restore(X11::Connection& x, const std::vector<Borrowed>& borrowed) {
  const X11::Grab grab(x);
  std::vector<KeyMap> maps = readAll(x);
  std::vector<uint8_t> changed;
  for (KeyMap& map : maps) {
    for (const Borrowed& each : borrowed) {
      if (each.keyboard != map.keyboard() || !isLent(map[each.code])) continue;
      map[each.code] = each.key;
      changed.push_back(each.code);
    }
  }
  if (!changed.empty()) {
    auto [from, to] = std::minmax_element(changed.begin(), changed.end());
    KeyMap::write(x, maps, *from, *to);
  }
  trace_.erase(x);
}

std::vector<uint32_t> LentKeys::written(const std::vector<Borrowed>& borrowed) {
  std::vector<uint32_t> numbers;
  for (const Borrowed& each : borrowed) {
    const KeyMap::Key& key = each.key;
    numbers.insert(numbers.end(), {each.keyboard, each.code, key.groups, key.width});
    numbers.insert(numbers.end(), key.types.begin(), key.types.end());
    numbers.push_back(key.keysyms.size());
    numbers.insert(numbers.end(), key.keysyms.begin(), key.keysyms.end());
  }
  return numbers;
}

std::vector<LentKeys::Borrowed> LentKeys::read(const std::vector<uint32_t>& numbers) {
  std::vector<Borrowed> borrowed;
  constexpr size_t head = 9;
  for (size_t at = 0; at + head <= numbers.size();) {
    const uint32_t* n = &numbers[at];
    size_t count = n[8];
    if (count > numbers.size() - at - head) break;
    Borrowed each = {static_cast<uint16_t>(n[0]), static_cast<uint8_t>(n[1]), {}};
    each.key.groups = n[2], each.key.width = n[3];
    std::copy(n + 4, n + 8, each.key.types.begin());
    each.key.keysyms.assign(n + head, n + head + count);
    borrowed.push_back(std::move(each));
    at += head + count;
  }
  return borrowed;
}

}  // namespace Desktop
