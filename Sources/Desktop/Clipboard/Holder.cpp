#include "Desktop/Clipboard/Holder.h"

#include <xcb/xfixes.h>

#include <algorithm>

#include "Base/Text/Coding.h"
#include "Base/Time/Clock.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Clipboard/Reading.h"
#include "Desktop/Windows/WindowList.h"
#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Properties.h"

namespace Desktop {
namespace {

/// Kinds under which the text can be had.
constexpr std::string_view textKinds[] = {"UTF8_STRING", "text/plain;charset=utf-8", "text/plain", "TEXT", "STRING"};
constexpr size_t pieceSize = 200'000;

}  // namespace

ClipboardHolder::Held::~Held() {
  for (CopyForm& each : forms) Base::wipe(*each.bytes);
}

ClipboardHolder::ClipboardHolder(std::shared_ptr<X11::Connection> connection, Apps* apps)
    : x_(std::move(connection)), apps_(apps), window_(xcb_generate_id(*x_)), clipboard_(x_->atom("CLIPBOARD")) {
  xcb_create_window(*x_, 0, window_, x_->root(), -1, -1, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0,
                    nullptr);
  if (x_->has(xcb_xfixes_id)) {
    for (xcb_atom_t each : {clipboard_, xcb_atom_t(XCB_ATOM_PRIMARY)}) {
      xcb_xfixes_select_selection_input(*x_, window_, each, XCB_XFIXES_SELECTION_EVENT_MASK_SET_SELECTION_OWNER);
    }
  }
  x_->synchronise();
  for (xcb_atom_t each : {clipboard_, xcb_atom_t(XCB_ATOM_PRIMARY)}) noteTaken(each, ownerNow(each));
  task_ = Base::Task("clipboard", [this] { run(); });
}

ClipboardHolder::~ClipboardHolder() {
  task_.stop();
  task_.join();
}

xcb_window_t ClipboardHolder::ownerNow(xcb_atom_t selection) const {
  const auto now = X11_ASK(*x_, get_selection_owner, selection);
  return now ? now->owner : xcb_window_t(XCB_NONE);
}

/// Waits until all that was copied before is noted: what the server tells this window comes in order.
void ClipboardHolder::catchUp() {
  constexpr double patience = 1;
  const std::shared_ptr<X11::Connection> x = X11::shared();
  if (!x) return;
  Base::Monitor::Hold hold(monitor_);
  const uint32_t mine = ++asked_;
  xcb_client_message_event_t question = {
      .response_type = XCB_CLIENT_MESSAGE, .format = 32, .window = window_, .type = clipboard_, .data = {}};
  question.data.data32[0] = mine;
  xcb_send_event(*x, false, window_, XCB_EVENT_MASK_NO_EVENT, reinterpret_cast<const char*>(&question));
  xcb_flush(*x);
  const Base::Clock& clock = Base::monotonicClock();
  hold.wait(clock, clock.now() + patience, [&]() HOLDING(monitor_) { return heard_ >= mine; });
}

std::optional<std::string> ClipboardHolder::note() {
  catchUp();
  Base::Monitor::Hold hold(monitor_);
  return last_ && taken_[clipboard_].by == window_ ? last_->with.note : std::nullopt;
}

std::optional<int64_t> ClipboardHolder::takes(int32_t pid) {
  catchUp();
  Base::Monitor::Hold hold(monitor_);
  return last_ && taken_[clipboard_].by == window_ ? std::optional(takes_[pid]) : std::nullopt;
}

std::optional<Clipboard::Copy> ClipboardHolder::lastCopy(Clipboard::Selection of) {
  catchUp();
  Base::Monitor::Hold hold(monitor_);
  const Taken& taken = taken_[of == Clipboard::Selection::copied ? clipboard_ : xcb_atom_t(XCB_ATOM_PRIMARY)];
  const bool isOurs = taken.by == window_ && !(last_ && last_->of);
  return taken.by == XCB_NONE || isOurs ? std::nullopt : std::optional(taken.copy);
}

/// The thread alone writes down who copied; fields copy what is selected again with each letter more.
void ClipboardHolder::noteTaken(xcb_atom_t selection, xcb_window_t owner) {
  const Taken before = [&] {
    Base::Monitor::Hold hold(monitor_);
    return taken_[selection];
  }();
  Taken next{owner, {}};
  if (owner != window_) {
    next.copy = {X11::processesOf(*x_, {owner}).front(), Base::monotonicClock().now()};
    next.copy.isPassword = owner == before.by ? before.copy.isPassword : isForPasswords(next.copy.pid);
    // A desktop's own program, which shows its panels, may keep the clipboard's history as well.
    const bool showsWindow = std::ranges::any_of(readWindows(*x_, X11::managedWindows(*x_)), [&](const Window& each) {
      return each.pid == next.copy.pid && each.layer == 0;
    });
    const bool keeps = !showsWindow && !next.copy.isPassword;
    if (keeps && before.copy.pid != 0) next.copy = before.copy;
    next.copy.isKept = false;
  } else if (held_ && held_->of) {
    next.copy = *held_->of;
    next.copy.isKept = true;
  }
  Base::Monitor::Hold hold(monitor_);
  taken_[selection] = next;
}

bool ClipboardHolder::isForPasswords(int32_t pid) const {
  const std::optional<App> app = apps_ && pid > 0 ? apps_->ofPid(pid) : std::nullopt;
  return app && app->keepsPasswords;
}

void ClipboardHolder::hold(std::string text, Clipboard::With with) {
  const auto held = std::make_shared<Held>();
  const auto bytes = std::make_shared<std::string>(std::move(text));
  for (const std::string_view kind : textKinds) {
    held->forms.push_back({std::string(kind), std::string(kind == "TEXT" ? "UTF8_STRING" : kind), 8, bytes});
  }
  held->with = std::move(with);
  hold(held);
}

void ClipboardHolder::hold(std::vector<CopyForm> forms, const Clipboard::Copy& of, Clipboard::With with) {
  hold(std::make_shared<const Held>(std::move(forms), std::move(with), of));
}

void ClipboardHolder::hold(std::shared_ptr<const Held> held) {
  Base::Monitor::Hold hold(monitor_);
  next_ = std::move(held);
  x_->wake();
  hold.wait([&]() HOLDING(monitor_) { return !next_ || !alive(); });
}

void ClipboardHolder::run() {
  while (x_->alive() && !Base::currentStop().stop_requested()) {
    takeOver();
    if (X11::Owned<xcb_generic_event_t> event = x_->waitForEvent()) handle(*event);
  }
  Base::Monitor::Hold(monitor_).changed();
}

void ClipboardHolder::takeOver() {
  Base::Monitor::Hold hold(monitor_);
  if (!next_) return;
  held_ = last_ = next_;
  xcb_set_selection_owner(*x_, window_, clipboard_, XCB_CURRENT_TIME);
  x_->synchronise();
  next_ = nullptr;
  hold.changed();
}

void ClipboardHolder::handle(const xcb_generic_event_t& event) {
  int kind = event.response_type & 0x7f;
  if (kind == XCB_SELECTION_REQUEST) return answer(reinterpret_cast<const xcb_selection_request_event_t&>(event));
  if (kind == XCB_PROPERTY_NOTIFY) return sendNext(reinterpret_cast<const xcb_property_notify_event_t&>(event));
  if (kind == XCB_CLIENT_MESSAGE) {
    Base::Monitor::Hold hold(monitor_);
    heard_ = reinterpret_cast<const xcb_client_message_event_t&>(event).data.data32[0];
    hold.changed();
  } else if (kind == XCB_SELECTION_CLEAR) {
    if (ownerNow(clipboard_) == window_) return;  // again
    held_ = nullptr;
    Base::Monitor::Hold hold(monitor_);
    last_ = nullptr;
  } else if (kind == XCB_DESTROY_NOTIFY) {
    xcb_window_t gone = reinterpret_cast<const xcb_destroy_notify_event_t&>(event).window;
    std::erase_if(transfers_, [&](const Transfer& each) { return each.window == gone; });
  } else if (x_->has(xcb_xfixes_id) &&
             kind == xcb_get_extension_data(*x_, &xcb_xfixes_id)->first_event + XCB_XFIXES_SELECTION_NOTIFY) {
    auto& copied = reinterpret_cast<const xcb_xfixes_selection_notify_event_t&>(event);
    if (copied.selection == clipboard_) copies_++;
    if (copied.owner == window_) since_ = copied.selection_timestamp;
    noteTaken(copied.selection, copied.owner);
  }
}

void ClipboardHolder::answer(const xcb_selection_request_event_t& request) {
  // Old programs name no place for the answer and mean this one.
  xcb_atom_t place = request.property == XCB_NONE ? request.target : request.property;
  xcb_selection_notify_event_t done = {.response_type = XCB_SELECTION_NOTIFY,
                                       .time = request.time,
                                       .requestor = request.requestor,
                                       .selection = request.selection,
                                       .target = request.target,
                                       .property = put(request, request.target, place) ? place : xcb_atom_t(XCB_NONE)};
  xcb_send_event(*x_, false, request.requestor, XCB_EVENT_MASK_NO_EVENT, reinterpret_cast<const char*>(&done));
  xcb_flush(*x_);
}

/// Puts one kind of what is held at its place; false when there is nothing of the kind.
bool ClipboardHolder::put(const xcb_selection_request_event_t& request, xcb_atom_t kind, xcb_atom_t place) {
  if (!held_ || request.selection != clipboard_) return false;
  auto numbers = [&](xcb_atom_t type, const std::vector<uint32_t>& all) {
    xcb_change_property(*x_, XCB_PROP_MODE_REPLACE, request.requestor, place, type, 32, all.size(), all.data());
    return true;
  };
  std::vector<uint32_t> kinds;
  for (const CopyForm& each : held_->forms) {
    kinds.push_back(x_->atom(each.kind));
    if (kinds.back() != kind) continue;
    const auto& mayHave = held_->with.mayHave;
    const int32_t pid = X11::processesOf(*x_, {request.requestor}).front();
    if (mayHave && !mayHave(pid)) return false;
    putForm(request.requestor, each, place);
    Base::Monitor::Hold hold(monitor_);
    takes_[pid]++;
    return true;
  }
  if (kind == x_->atom("TARGETS")) {
    kinds.insert(kinds.end(), {x_->atom("TARGETS"), x_->atom("TIMESTAMP"), x_->atom("MULTIPLE")});
    if (held_->with.secret) kinds.push_back(x_->atom(secretMark));
    return numbers(XCB_ATOM_ATOM, kinds);
  }
  if (kind == x_->atom("TIMESTAMP")) return numbers(XCB_ATOM_INTEGER, {since_});
  if (kind == x_->atom("MULTIPLE")) return putEach(request, place);
  if (kind == x_->atom(secretMark) && held_->with.secret) {
    xcb_change_property(*x_, XCB_PROP_MODE_REPLACE, request.requestor, place, kind, 8, 6, "secret");
    return true;
  }
  return false;
}

/// Answers several questions at once: the place lists pairs of a kind and a place.
bool ClipboardHolder::putEach(const xcb_selection_request_event_t& request, xcb_atom_t place) {
  std::vector<uint32_t> pairs = X11::Property(*x_, request.requestor, x_->name(place)).numbers();
  for (size_t i = 0; i + 1 < pairs.size(); i += 2) {
    bool nested = pairs[i] == x_->atom("MULTIPLE");
    if (nested || !put(request, pairs[i], pairs[i + 1])) pairs[i + 1] = XCB_NONE;
  }
  xcb_change_property(*x_, XCB_PROP_MODE_REPLACE, request.requestor, place, x_->atom("ATOM_PAIR"), 32, pairs.size(),
                      pairs.data());
  return true;
}

void ClipboardHolder::putForm(xcb_window_t window, const CopyForm& form, xcb_atom_t place) {
  const std::string& bytes = *form.bytes;
  if (bytes.size() <= pieceSize) {
    xcb_change_property(*x_, XCB_PROP_MODE_REPLACE, window, place, x_->atom(form.type), form.unit,
                        bytes.size() * 8 / form.unit, bytes.data());
    return;
  }
  // The other program takes each piece away to ask for the next.
  uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE | XCB_EVENT_MASK_STRUCTURE_NOTIFY;
  xcb_change_window_attributes(*x_, window, XCB_CW_EVENT_MASK, &events);
  uint32_t atLeast = bytes.size();
  xcb_change_property(*x_, XCB_PROP_MODE_REPLACE, window, place, x_->atom("INCR"), 32, 1, &atLeast);
  transfers_.push_back({held_, form, window, place});
}

void ClipboardHolder::sendNext(const xcb_property_notify_event_t& taken) {
  if (taken.state != XCB_PROPERTY_DELETE) return;
  auto transfer = std::find_if(transfers_.begin(), transfers_.end(), [&](const Transfer& each) {
    return each.window == taken.window && each.place == taken.atom;
  });
  if (transfer == transfers_.end()) return;
  const CopyForm& form = transfer->form;
  std::string_view piece = std::string_view(*form.bytes).substr(transfer->sent, pieceSize);
  xcb_change_property(*x_, XCB_PROP_MODE_REPLACE, transfer->window, transfer->place, x_->atom(form.type), form.unit,
                      piece.size() * 8 / form.unit, piece.data());
  xcb_flush(*x_);
  transfer->sent += piece.size();
  if (piece.empty()) transfers_.erase(transfer);
}

}  // namespace Desktop
