#include "Desktop/Clipboard/Holder.h"

#include <xcb/xfixes.h>

#include <algorithm>

#include "Base/Text/Coding.h"
#include "Desktop/Clipboard/Reading.h"
#include "Desktop/X11/Properties.h"

namespace Desktop {
namespace {

/// Kinds under which the text can be had.
constexpr std::string_view textKinds[] = {"UTF8_STRING", "text/plain;charset=utf-8", "text/plain", "TEXT", "STRING"};
constexpr size_t pieceSize = 200'000;

}  // namespace

ClipboardHolder::Text::~Text() { Base::wipe(bytes); }

ClipboardHolder::ClipboardHolder(std::shared_ptr<X11::Connection> connection)
    : x_(std::move(connection)), window_(xcb_generate_id(*x_)), clipboard_(x_->atom("CLIPBOARD")) {
  xcb_create_window(*x_, 0, window_, x_->root(), -1, -1, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0,
                    nullptr);
  if (x_->has(xcb_xfixes_id)) {
    xcb_xfixes_select_selection_input(*x_, window_, clipboard_, XCB_XFIXES_SELECTION_EVENT_MASK_SET_SELECTION_OWNER);
  }
  x_->synchronise();
  task_ = Base::Task("clipboard", [this] { run(); });
}

ClipboardHolder::~ClipboardHolder() {
  task_.stop();
  task_.join();
}

void ClipboardHolder::hold(std::string text, bool secret) {
  Base::Monitor::Hold hold(monitor_);
  next_ = std::make_shared<Text>(std::move(text), secret);
  x_->wake();
  hold.wait([&]() HOLDING(monitor_) { return !next_ || !alive(); });
}

std::optional<std::string> ClipboardHolder::held() {
  const auto owner = X11_ASK(*x_, get_selection_owner, clipboard_);
  Base::Monitor::Hold hold(monitor_);
  return owner && owner->owner == window_ && last_ ? std::optional(last_->bytes) : std::nullopt;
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
  text_ = last_ = next_;
  xcb_set_selection_owner(*x_, window_, clipboard_, XCB_CURRENT_TIME);
  x_->synchronise();
  next_ = nullptr;
  hold.changed();
}

void ClipboardHolder::handle(const xcb_generic_event_t& event) {
  int kind = event.response_type & 0x7f;
  if (kind == XCB_SELECTION_REQUEST) return answer(reinterpret_cast<const xcb_selection_request_event_t&>(event));
  if (kind == XCB_PROPERTY_NOTIFY) return sendNext(reinterpret_cast<const xcb_property_notify_event_t&>(event));
  if (kind == XCB_SELECTION_CLEAR) {
    text_ = nullptr;
    Base::Monitor::Hold hold(monitor_);
    last_ = nullptr;
  } else if (kind == XCB_DESTROY_NOTIFY) {
    xcb_window_t gone = reinterpret_cast<const xcb_destroy_notify_event_t&>(event).window;
    std::erase_if(transfers_, [&](const Transfer& each) { return each.window == gone; });
  } else if (x_->has(xcb_xfixes_id) &&
             kind == xcb_get_extension_data(*x_, &xcb_xfixes_id)->first_event + XCB_XFIXES_SELECTION_NOTIFY) {
    auto& copied = reinterpret_cast<const xcb_xfixes_selection_notify_event_t&>(event);
    if (copied.owner == window_) since_ = copied.selection_timestamp;
    copies_++;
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
  if (!text_ || request.selection != clipboard_) return false;
  auto numbers = [&](xcb_atom_t type, const std::vector<uint32_t>& all) {
    xcb_change_property(*x_, XCB_PROP_MODE_REPLACE, request.requestor, place, type, 32, all.size(), all.data());
    return true;
  };
  std::vector<uint32_t> texts;
  for (std::string_view each : textKinds) texts.push_back(x_->atom(each));
  if (std::find(texts.begin(), texts.end(), kind) != texts.end()) {
    putText(request.requestor, kind == x_->atom("TEXT") ? x_->atom("UTF8_STRING") : kind, place);
    return true;
  }
  if (kind == x_->atom("TARGETS")) {
    texts.insert(texts.end(), {x_->atom("TARGETS"), x_->atom("TIMESTAMP"), x_->atom("MULTIPLE")});
    if (text_->secret) texts.push_back(x_->atom(secretMark));
    return numbers(XCB_ATOM_ATOM, texts);
  }
  if (kind == x_->atom("TIMESTAMP")) return numbers(XCB_ATOM_INTEGER, {since_});
  if (kind == x_->atom("MULTIPLE")) return putEach(request, place);
  if (kind == x_->atom(secretMark) && text_->secret) {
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

void ClipboardHolder::putText(xcb_window_t window, xcb_atom_t kind, xcb_atom_t place) {
  const std::string& bytes = text_->bytes;
  if (bytes.size() <= pieceSize) {
    xcb_change_property(*x_, XCB_PROP_MODE_REPLACE, window, place, kind, 8, bytes.size(), bytes.data());
    return;
  }
  // The other program takes each piece away to ask for the next.
  uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE | XCB_EVENT_MASK_STRUCTURE_NOTIFY;
  xcb_change_window_attributes(*x_, window, XCB_CW_EVENT_MASK, &events);
  uint32_t atLeast = bytes.size();
  xcb_change_property(*x_, XCB_PROP_MODE_REPLACE, window, place, x_->atom("INCR"), 32, 1, &atLeast);
  transfers_.push_back({text_, window, place, kind});
}

void ClipboardHolder::sendNext(const xcb_property_notify_event_t& taken) {
  if (taken.state != XCB_PROPERTY_DELETE) return;
  auto transfer = std::find_if(transfers_.begin(), transfers_.end(), [&](const Transfer& each) {
    return each.window == taken.window && each.place == taken.atom;
  });
  if (transfer == transfers_.end()) return;
  std::string_view piece = std::string_view(transfer->text->bytes).substr(transfer->sent, pieceSize);
  xcb_change_property(*x_, XCB_PROP_MODE_REPLACE, transfer->window, transfer->place, transfer->kind, 8, piece.size(),
                      piece.data());
  xcb_flush(*x_);
  transfer->sent += piece.size();
  if (piece.empty()) transfers_.erase(transfer);
}

}  // namespace Desktop
