#include "Desktop/X11/Trace.h"

#include "Desktop/X11/Properties.h"

namespace Desktop::X11 {
namespace {

xcb_window_t ownerOf(Connection& connection, xcb_atom_t selection) {
  auto answer = X11_ASK(connection, get_selection_owner, selection);
  return answer ? answer->owner : static_cast<xcb_window_t>(XCB_NONE);
}

}  // namespace

std::vector<uint32_t> Trace::leftBehind(Connection& connection) {
  if (ownerOf(connection, connection.atom(name_))) return {};
  return Property(connection, connection.root(), name_).numbers();
}

void Trace::write(Connection& connection, const std::vector<uint32_t>& numbers) {
  xcb_atom_t atom = connection.atom(name_);
  xcb_window_t owner = ownerOf(connection, atom);
  if (owner && owner != owner_) return;
  if (!owner) {
    owner_ = xcb_generate_id(connection);
    xcb_create_window(connection, 0, owner_, connection.root(), -1, -1, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY,
                      XCB_COPY_FROM_PARENT, 0, nullptr);
    xcb_set_selection_owner(connection, owner_, atom, XCB_CURRENT_TIME);
  }
  xcb_change_property(connection, XCB_PROP_MODE_REPLACE, connection.root(), atom, XCB_ATOM_CARDINAL, 32, numbers.size(),
                      numbers.data());
}

void Trace::erase(Connection& connection) {
  xcb_atom_t atom = connection.atom(name_);
  xcb_window_t owner = ownerOf(connection, atom);
  if (owner && owner != owner_) return;
  xcb_delete_property(connection, connection.root(), atom);
  if (owner) xcb_destroy_window(connection, owner);
  owner_ = XCB_NONE;
}

}  // namespace Desktop::X11
