#include "Desktop/Capture/Composition.h"

#include <xcb/composite.h>
#include <xcb/render.h>
#include <xcb/xfixes.h>

#include <algorithm>
#include <map>

#include "Desktop/Windows/Displays.h"
#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Properties.h"

namespace Desktop {
namespace {

using Region = X11::Resource<xcb_xfixes_destroy_region>;
using RenderPicture = X11::Resource<xcb_render_free_picture>;

/// How the server names BGRA pixels, with and without a meaning of the fourth byte.
struct Formats {
  explicit Formats(X11::Connection& x) {
    auto all = X11_ASK(x, render_query_pict_formats);
    if (!all) return;
    std::span formats(xcb_render_query_pict_formats_formats(all.get()),
                      xcb_render_query_pict_formats_formats_length(all.get()));
    for (const xcb_render_pictforminfo_t& each : formats) {
      const xcb_render_directformat_t& direct = each.direct;
      if (each.type != XCB_RENDER_PICT_TYPE_DIRECT || direct.red_shift != 16 || direct.green_shift != 8 ||
          direct.blue_shift != 0 || direct.red_mask != 0xFF) {
        continue;
      }
      if (each.depth == 24 && direct.alpha_mask == 0) opaque = each.id;
      if (each.depth == 32 && direct.alpha_mask == 0xFF) withAlpha = each.id;
    }
  }
  xcb_render_pictformat_t of(uint8_t depth) const { return depth == 32 ? withAlpha : depth == 24 ? opaque : XCB_NONE; }

  xcb_render_pictformat_t opaque = XCB_NONE, withAlpha = XCB_NONE;
};

Rectangle rectangleOf(const xcb_get_geometry_reply_t& place) {
  const double border = 2.0 * place.border_width;
  return {double(place.x), double(place.y), place.width + border, place.height + border};
}

/// A child of the root that shows.
struct Shown {
  xcb_window_t number;
  X11::Owned<xcb_get_geometry_reply_t> place;
};

struct Painter {
  X11::Connection& x;
  const Formats formats{x};
  const Rectangle part;
  const RenderPicture target{x};
  std::map<xcb_window_t, xcb_window_t> framed{};  ///< windows by their frames
  bool titlesApart = false;
  std::map<xcb_window_t, Rectangle> hidden{};  ///< what may lie over the next window, as the screen shows it

  std::optional<Point> besideAll(const std::vector<Shown>& windows) const;
  void background(const std::vector<Shown>& windows) const;
  std::optional<xcb_rectangle_t> seenPart(xcb_window_t window, xcb_window_t frame) const;
  void window(xcb_window_t window, const xcb_get_geometry_reply_t& place) const;
};

}  // namespace

Rectangle withShadow(const Rectangle& frame) {
  constexpr double room = 48;
  return {frame.x - room, frame.y - room, frame.width + 2 * room, frame.height + 2 * room};
}

namespace {

/// A place right beside the part where the screen shows the desktop's own background.
std::optional<Point> Painter::besideAll(const std::vector<Shown>& windows) const {
  const Rectangle all = {0, 0, double(x.screen().width_in_pixels), double(x.screen().height_in_pixels)};
  const std::vector<Rectangle> areas = workAreas(x);
  const double left = part.x - 1, right = part.right(), top = part.y - 1, bottom = part.bottom();
  for (const Point each : {Point{left, bottom}, {right, bottom}, {left, top}, {right, top}}) {
    const auto holds = [&](const Rectangle& area) { return area.contains(each); };
    const auto covers = [&](const Shown& window) { return rectangleOf(*window.place).contains(each); };
    if (holds(all) && std::ranges::any_of(areas, holds) && std::ranges::none_of(windows, covers)) return each;
  }
  return std::nullopt;
}

void Painter::background(const std::vector<Shown>& windows) const {
  // The programs that set a background picture leave its number here.
  const std::optional<uint32_t> pixmap = X11::Property(x, x.root(), "_XROOTPMAP_ID").number();
  const RenderPicture picture(x);
  const uint32_t repeated[] = {XCB_RENDER_REPEAT_NORMAL, XCB_SUBWINDOW_MODE_INCLUDE_INFERIORS};
  if (pixmap && *pixmap) {
    xcb_render_create_picture(x, picture, *pixmap, formats.opaque, XCB_RENDER_CP_REPEAT, repeated);
    xcb_render_composite(x, XCB_RENDER_PICT_OP_SRC, picture, XCB_NONE, target, part.x, part.y, 0, 0, 0, 0, part.width,
                         part.height);
    return;
  }
  const xcb_render_color_t black = {0, 0, 0, 0xFFFF};
  const xcb_rectangle_t all = {0, 0, uint16_t(part.width), uint16_t(part.height)};
  xcb_render_fill_rectangles(x, XCB_RENDER_PICT_OP_SRC, target, black, 1, &all);
  // Where the desktop draws its background itself, nobody has what lies beneath: it gets the colour that is beside it.
  const std::optional<Point> beside = besideAll(windows);
  if (!beside) return;
  const X11::Pixmap colour(x);
  const X11::Resource<xcb_free_gc> brush(x);
  xcb_create_pixmap(x, x.screen().root_depth, colour, x.root(), 1, 1);
  xcb_create_gc(x, brush, x.root(), XCB_GC_SUBWINDOW_MODE, &repeated[1]);
  xcb_copy_area(x, x.root(), colour, brush, int16_t(beside->x), int16_t(beside->y), 0, 0, 1, 1);
  xcb_render_create_picture(x, picture, colour, formats.of(x.screen().root_depth), XCB_RENDER_CP_REPEAT, repeated);
  xcb_render_composite(x, XCB_RENDER_PICT_OP_SRC, picture, XCB_NONE, target, 0, 0, 0, 0, 0, 0, part.width, part.height);
}

/// Of a frame what the screen shows: some have a margin around it in which the pointer can take hold of them.
std::optional<xcb_rectangle_t> Painter::seenPart(xcb_window_t window, xcb_window_t frame) const {
  X11::Property extents(x, window, "_NET_FRAME_EXTENTS");
  const auto size = X11_ASK(x, get_geometry, window);
  const auto at = X11_ASK(x, translate_coordinates, window, frame, 0, 0);
  const std::vector<uint32_t> sides = extents.numbers();  // left, right, top, bottom
  if (!size || !at || sides.size() != 4) return std::nullopt;
  return xcb_rectangle_t{int16_t(at->dst_x - int(sides[0])), int16_t(at->dst_y - int(sides[2])),
                         uint16_t(size->width + sides[0] + sides[1]), uint16_t(size->height + sides[2] + sides[3])};
}

void Painter::window(xcb_window_t window, const xcb_get_geometry_reply_t& place) const {
  X11::Pixmap pixmap(x);
  const RenderPicture picture(x);
  const Region shape(x);
  const int left = place.x - int(part.x), top = place.y - int(part.y), border = place.border_width;
  xcb_composite_name_window_pixmap(x, window, pixmap);
  const auto inside = framed.find(window);
  if (inside != framed.end() && titlesApart) {
    std::vector<Rectangle> covered;
    for (const auto& [number, frame] : hidden) covered.push_back(frame);
    pixmap = withTitleBar(x, inside->second, window, pixmap, covered);
  }
  xcb_render_create_picture(x, picture, pixmap, formats.of(place.depth), 0, nullptr);
  xcb_xfixes_create_region_from_window(x, shape, window, XCB_SHAPE_SK_BOUNDING);
  if (inside != framed.end()) {
    if (const auto seen = seenPart(inside->second, window)) {
      const Region visible(x);
      xcb_xfixes_create_region(x, visible, 1, &*seen);
      xcb_xfixes_intersect_region(x, shape, visible, shape);
    }
  }
  xcb_xfixes_set_picture_clip_region(x, target, shape, left + border, top + border);
  xcb_render_composite(x, XCB_RENDER_PICT_OP_OVER, picture, XCB_NONE, target, 0, 0, 0, 0, left, top,
                       place.width + 2 * border, place.height + 2 * border);
  xcb_xfixes_set_picture_clip_region(x, target, XCB_NONE, 0, 0);
}

/// From back to front.
std::vector<Shown> childrenThatShow(X11::Connection& x) {
  std::vector<Shown> shown;
  auto tree = X11_ASK(x, query_tree, x.root());
  if (!tree) return shown;
  const std::span children(xcb_query_tree_children(tree.get()), tree->children_len);
  std::vector<std::pair<xcb_get_window_attributes_cookie_t, xcb_get_geometry_cookie_t>> asked;
  for (xcb_window_t each : children) asked.push_back({xcb_get_window_attributes(x, each), xcb_get_geometry(x, each)});
  for (size_t i = 0; i < children.size(); i++) {
    auto about = X11_TAKE(x, get_window_attributes, asked[i].first);
    auto place = X11_TAKE(x, get_geometry, asked[i].second);
    if (!about || !place || about->map_state != XCB_MAP_STATE_VIEWABLE) continue;
    if (about->_class == XCB_WINDOW_CLASS_INPUT_OUTPUT) shown.push_back({children[i], std::move(place)});
  }
  return shown;
}

std::map<xcb_window_t, xcb_window_t> framesWithWindows(X11::Connection& x) {
  const std::vector<xcb_window_t> windows = X11::managedWindows(x), frames = X11::outermost(x, windows);
  std::map<xcb_window_t, xcb_window_t> found;
  for (size_t i = 0; i < frames.size(); i++) {
    if (frames[i] != windows[i]) found.emplace(frames[i], windows[i]);
  }
  return found;
}

}  // namespace

bool drawsTitleBarsApart(X11::Connection& x) {
  const auto compositor = X11_ASK(x, get_selection_owner, x.atom("_NET_WM_CM_S0"));
  if (!compositor || !compositor->owner) return false;
  const auto manager = X11::Property(x, x.root(), "_NET_SUPPORTING_WM_CHECK").number();
  return manager && X11::Property(x, *manager, "_NET_WM_NAME").bytes() == "KWin";
}

X11::Pixmap withTitleBar(X11::Connection& x, xcb_window_t window, xcb_window_t frame, xcb_pixmap_t picture,
                         std::span<const Rectangle> covered) {
  const Formats formats(x);
  X11::Pixmap made(x);
  const auto size = X11_ASK(x, get_geometry, picture), inside = X11_ASK(x, get_geometry, window);
  const auto place = X11_ASK(x, translate_coordinates, frame, x.root(), 0, 0);
  const auto at = X11_ASK(x, translate_coordinates, window, frame, 0, 0);
  if (!size || !inside || !place || !at) return made;
  xcb_create_pixmap(x, size->depth, made, picture, size->width, size->height);

  // The title bar gets the colour that the window has below it.
  const X11::Pixmap colour(x);
  const X11::Resource<xcb_free_gc> brush(x);
  xcb_create_pixmap(x, size->depth, colour, picture, 1, 1);
  xcb_create_gc(x, brush, picture, 0, nullptr);
  xcb_copy_area(x, picture, colour, brush, at->dst_x + inside->width / 2, at->dst_y, 0, 0, 1, 1);
  const uint32_t tiled[] = {XCB_FILL_STYLE_TILED, colour}, solid = XCB_FILL_STYLE_SOLID;
  const xcb_rectangle_t all = {0, 0, size->width, size->height};
  xcb_change_gc(x, brush, XCB_GC_FILL_STYLE | XCB_GC_TILE, tiled);
  xcb_poly_fill_rectangle(x, made, brush, 1, &all);
  xcb_change_gc(x, brush, XCB_GC_FILL_STYLE, &solid);
  xcb_copy_area(x, picture, made, brush, at->dst_x, at->dst_y, at->dst_x, at->dst_y, inside->width, inside->height);

  const RenderPicture screen(x), target(x);
  const uint32_t withWindows = XCB_SUBWINDOW_MODE_INCLUDE_INFERIORS;
  xcb_render_create_picture(x, screen, x.root(), formats.of(x.screen().root_depth), XCB_RENDER_CP_SUBWINDOW_MODE,
                            &withWindows);
  xcb_render_create_picture(x, target, made, formats.of(size->depth), 0, nullptr);
  const Rectangle bar =
      Rectangle{double(place->dst_x), double(place->dst_y), double(size->width), double(at->dst_y)}.common(
          {0, 0, double(x.screen().width_in_pixels), double(x.screen().height_in_pixels)});
  for (double left = bar.x; left < bar.right();) {
    // Up to the next thing that covers it, and on behind that.
    double right = bar.right(), next = bar.right();
    for (const Rectangle& each : covered) {
      if (!each.meets(bar) || each.right() <= left || each.x >= right) continue;
      right = std::max(left, each.x), next = each.right();
    }
    if (right > left) {
      xcb_render_composite(x, XCB_RENDER_PICT_OP_SRC, screen, XCB_NONE, target, left, bar.y, 0, 0, left - place->dst_x,
                           bar.y - place->dst_y, right - left, bar.height);
    }
    left = next;
  }
  return made;
}

X11::Pixmap composeWithout(X11::Connection& x, const Rectangle& part, bool calm,
                           const std::function<std::vector<xcb_window_t>()>& hidden) {
  X11::Pixmap pixmap(x);
  xcb_create_pixmap(x, x.screen().root_depth, pixmap, x.root(), part.width, part.height);
  Painter painter{.x = x, .part = part};
  xcb_render_create_picture(x, painter.target, pixmap, painter.formats.of(x.screen().root_depth), 0, nullptr);

  const std::vector<Shown> shown = childrenThatShow(x);
  const std::vector<xcb_window_t> without = hidden();
  painter.background(shown);
  painter.framed = framesWithWindows(x);
  painter.titlesApart = drawsTitleBarsApart(x);
  if (painter.titlesApart) {
    for (const xcb_window_t each : without) {
      if (auto place = X11_ASK(x, get_geometry, each)) painter.hidden[each] = withShadow(rectangleOf(*place));
    }
  }
  for (const auto& [number, place] : shown) {
    if (calm) painter.hidden.erase(number);
    if (rectangleOf(*place).meets(part) && std::ranges::find(without, number) == without.end()) {
      painter.window(number, *place);
    }
  }
  return pixmap;
}

}  // namespace Desktop
