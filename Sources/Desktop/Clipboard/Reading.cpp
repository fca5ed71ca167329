#include "Desktop/Clipboard/Reading.h"

#include <algorithm>
#include <cstring>

#include "Base/Text/Text.h"
#include "Desktop/X11/Connection.h"

namespace Desktop {
namespace {

constexpr auto patienceWithOwner = std::chrono::seconds(3);
constexpr size_t mostBytes = 100'000'000;

/// One question to the holder, with a window of its own for the answer.
class Question {
 public:
  Question(X11::Connection& x, std::string_view selection)
      : x_(x), selection_(x.atom(selection)), window_(xcb_generate_id(x)), place_(x.atom("PLIM_CLIPBOARD")) {
    uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_create_window(x, 0, window_, x.root(), -1, -1, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT,
                      XCB_CW_EVENT_MASK, &events);
  }

  xcb_window_t holder() {
    const auto now = X11_ASK(x_, get_selection_owner, selection_);
    return now ? now->owner : xcb_window_t(XCB_NONE);
  }
  /// Missing when the holder has nothing of the kind.
  std::optional<std::string> ask(std::string_view kind) {
    std::optional<CopyForm> form = formOf(kind);
    return form ? std::optional(std::move(*form->bytes)) : std::nullopt;
  }
  std::optional<CopyForm> formOf(std::string_view kind) {
    xcb_convert_selection(x_, window_, selection_, x_.atom(kind), place_, XCB_CURRENT_TIME);
    // The answer to an earlier question may come only now.
    X11::Owned<xcb_generic_event_t> event = next([&](const xcb_generic_event_t& each) {
      return (each.response_type & 0x7f) == XCB_SELECTION_NOTIFY &&
             reinterpret_cast<const xcb_selection_notify_event_t&>(each).target == x_.atom(kind);
    });
    if (!event || reinterpret_cast<xcb_selection_notify_event_t*>(event.get())->property == XCB_NONE)
      return std::nullopt;
    auto answer = take();
    if (!answer) return std::nullopt;
    CopyForm form{.kind = std::string(kind)};
    return (answer->type == x_.atom("INCR") ? takePieces(form) : add(*answer, form)) ? std::optional(std::move(form))
                                                                                     : std::nullopt;
  }
  std::vector<std::string> kinds() {
    const std::string atoms = ask("TARGETS").value_or("");
    std::vector<std::string> names;
    for (size_t i = 0; i + sizeof(xcb_atom_t) <= atoms.size(); i += sizeof(xcb_atom_t)) {
      xcb_atom_t each;
      std::memcpy(&each, atoms.data() + i, sizeof each);
      names.push_back(x_.name(each));
    }
    return names;
  }
  /// Whether the kind stands on the holder's list. Some holders answer to any kind, with nothing or with their text.
  bool offers(std::string_view kind) {
    const std::string kinds = ask("TARGETS").value_or("");
    const xcb_atom_t wanted = x_.atom(kind);
    for (size_t i = 0; i + sizeof wanted <= kinds.size(); i += sizeof wanted) {
      if (std::memcmp(kinds.data() + i, &wanted, sizeof wanted) == 0) return true;
    }
    return false;
  }
  std::optional<std::string> text() {
    if (std::optional<std::string> text = ask("UTF8_STRING")) return Base::repaired(*text);
    std::optional<std::string> latin = ask("STRING");
    if (!latin) return std::nullopt;
    std::u32string points;
    for (char each : *latin) points.push_back(static_cast<unsigned char>(each));
    return Base::utf8(points);
  }

 private:
  template <class Wanted>
  X11::Owned<xcb_generic_event_t> next(Wanted wanted) {
    auto end = std::chrono::steady_clock::now() + patienceWithOwner;
    while (X11::Owned<xcb_generic_event_t> event = x_.waitForEvent(end)) {
      if (wanted(*event)) return event;
    }
    return nullptr;
  }

  /// What lies at the place; taking it away asks for more where there is more.
  X11::Owned<xcb_get_property_reply_t> take() {
    return X11_ASK(x_, get_property, true, window_, place_, XCB_GET_PROPERTY_TYPE_ANY, 0, mostBytes / 4);
  }
  bool add(const xcb_get_property_reply_t& answer, CopyForm& to) {
    to.type = x_.name(answer.type);
    to.unit = answer.format;
    to.bytes->append(static_cast<const char*>(xcb_get_property_value(&answer)), xcb_get_property_value_length(&answer));
    return true;
  }

  /// A long text comes in pieces, the last of them empty.
  bool takePieces(CopyForm& into) {
    while (into.bytes->size() <= mostBytes) {
      auto event = next([&](const xcb_generic_event_t& each) {
        auto& change = reinterpret_cast<const xcb_property_notify_event_t&>(each);
        return (each.response_type & 0x7f) == XCB_PROPERTY_NOTIFY && change.atom == place_ &&
               change.state == XCB_PROPERTY_NEW_VALUE;
      });
      auto piece = event ? take() : nullptr;
      if (!piece) return false;
      if (piece->type == XCB_ATOM_NONE) continue;
      if (piece->value_len == 0) return true;
      add(*piece, into);
    }
    return false;
  }

  X11::Connection& x_;
  const xcb_atom_t selection_;
  const xcb_window_t window_;
  const xcb_atom_t place_;
};

}  // namespace

std::vector<CopyForm> readForms(std::string_view selection) {
  // They do something, or tell of the copy as a whole.
  constexpr std::string_view others[] = {"TARGETS", "TIMESTAMP",        "MULTIPLE",       "SAVE_TARGETS",
                                         "DELETE",  "INSERT_SELECTION", "INSERT_PROPERTY"};
  constexpr auto patience = std::chrono::seconds(5);
  std::vector<CopyForm> forms;
  const std::shared_ptr<X11::Connection> x = X11::Connection::open();
  if (!x) return forms;
  Question question(*x, selection);
  size_t bytes = 0;
  const auto end = std::chrono::steady_clock::now() + patience;
  for (const std::string& kind : question.kinds()) {
    if (std::ranges::count(others, kind)) continue;
    std::optional<CopyForm> form = question.formOf(kind);
    if (!form) continue;
    bytes += form->bytes->size();
    if (bytes > mostBytes || std::chrono::steady_clock::now() > end) return {};
    forms.push_back(*std::move(form));
  }
  return forms;
}

std::optional<std::string> readClipboard(std::string_view selection) {
  std::shared_ptr<X11::Connection> x = X11::Connection::open();
  if (!x) return std::nullopt;
  Question question(*x, selection);
  // Looked at on both sides, since another text can come in between.
  const auto isSecret = [&] { return question.offers(secretMark) || question.ask(secretMark) == "secret"; };
  const auto read = [&]() -> std::optional<std::string> {
    if (isSecret()) return std::nullopt;
    std::optional<std::string> text = question.text();
    return isSecret() ? std::nullopt : text;
  };
  const xcb_window_t before = question.holder();
  std::optional<std::string> text = read();
  // One that has just lost it answers nothing.
  const xcb_window_t now = question.holder();
  return now == before || now == XCB_NONE ? text : read();
}

}  // namespace Desktop
