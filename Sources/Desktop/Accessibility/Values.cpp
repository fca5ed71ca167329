#include "Desktop/Accessibility/Values.h"

#include <gio/gio.h>

#include <memory>

namespace Desktop::Values {

namespace {

struct Unref {
  void operator()(GVariant* value) const { g_variant_unref(value); }
};
using Owned = std::unique_ptr<GVariant, Unref>;

/// Null when there is none or it is of another type.
Owned first(GVariant* values, const char* type) {
  if (!values) return nullptr;
  if (g_variant_is_of_type(values, G_VARIANT_TYPE(type))) return Owned(g_variant_ref(values));
  if (!g_variant_is_of_type(values, G_VARIANT_TYPE_TUPLE) || g_variant_n_children(values) == 0) return nullptr;
  Owned value(g_variant_get_child_value(values, 0));
  return g_variant_is_of_type(value.get(), G_VARIANT_TYPE(type)) ? std::move(value) : nullptr;
}

/// Calls back for each child of a list.
template <class Each>
void each(GVariant* values, const char* type, Each call) {
  Owned list = first(values, type);
  for (size_t i = 0; list && i < g_variant_n_children(list.get()); i++) {
    call(Owned(g_variant_get_child_value(list.get(), i)).get());
  }
}

/// Programs name what does not exist by a path that ends in "null".
std::optional<Element> existing(GVariant* reference) {
  const char *program = nullptr, *path = nullptr;
  g_variant_get(reference, "(&s&o)", &program, &path);
  if (!*program || std::string_view(path).ends_with("/null")) return std::nullopt;
  return Element(program, path);
}

}  // namespace

std::string text(GVariant* values) {
  Owned value = first(values, "s");
  return value ? g_variant_get_string(value.get(), nullptr) : "";
}

std::optional<int64_t> number(GVariant* values) {
  if (Owned value = first(values, "i")) return g_variant_get_int32(value.get());
  if (Owned value = first(values, "u")) return g_variant_get_uint32(value.get());
  return std::nullopt;
}

std::optional<double> real(GVariant* values) {
  Owned value = first(values, "d");
  return value ? std::optional(g_variant_get_double(value.get())) : std::nullopt;
}

bool refused(GVariant* values) {
  Owned value = first(values, "b");
  return value && !g_variant_get_boolean(value.get());
}

bool switchedOn(GVariant* event) {
  if (!event || !g_str_has_prefix(g_variant_get_type_string(event), "(si")) return false;
  int32_t on = 0;
  g_variant_get_child(event, 1, "i", &on);
  return on != 0;
}

std::optional<Element> named(GVariant* event) {
  constexpr size_t place = 3;
  if (!event || g_variant_n_children(event) <= place) return std::nullopt;
  const Owned box(g_variant_get_child_value(event, place));
  if (!g_variant_is_of_type(box.get(), G_VARIANT_TYPE_VARIANT)) return std::nullopt;
  return element(Owned(g_variant_get_variant(box.get())).get());
}

States states(GVariant* values) {
  uint64_t bits = 0;
  int shift = 0;
  each(values, "au", [&](GVariant* word) {
    if (shift < 64) bits |= uint64_t(g_variant_get_uint32(word)) << shift;
    shift += 32;
  });
  return States(bits);
}

std::optional<Element> element(GVariant* values) {
  Owned value = first(values, "(so)");
  return value ? existing(value.get()) : std::nullopt;
}

std::vector<Element> elements(GVariant* values) {
  std::vector<Element> all;
  each(values, "a(so)", [&](GVariant* reference) {
    if (auto found = existing(reference)) all.push_back(std::move(*found));
  });
  return all;
}

namespace {

std::optional<Rectangle> extents(GVariant* values) {
  Owned value = first(values, "(iiii)");
  if (!value) return std::nullopt;
  int32_t x = 0, y = 0, width = 0, height = 0;
  g_variant_get(value.get(), "(iiii)", &x, &y, &width, &height);
  if (width <= 1 || height <= 1) return std::nullopt;
  return Rectangle{double(x), double(y), double(width), double(height)};
}

}  // namespace

std::optional<Rectangle> frame(GVariant* values) {
  const std::optional<Rectangle> all = extents(values);
  return all && all->x != INT32_MIN && all->y != INT32_MIN ? all : std::nullopt;
}

double area(GVariant* values) {
  const std::optional<Rectangle> all = extents(values);
  return all ? all->width * all->height : 0;
}

std::vector<std::string> texts(GVariant* values) {
  std::vector<std::string> all;
  each(values, "as", [&](GVariant* text) { all.emplace_back(g_variant_get_string(text, nullptr)); });
  return all;
}

std::vector<std::string> firstTexts(GVariant* values) {
  std::vector<std::string> all;
  each(values, "a(sss)", [&](GVariant* row) { all.push_back(text(row)); });
  return all;
}

std::map<std::string, std::string> attributes(GVariant* values) {
  std::map<std::string, std::string> all;
  each(values, "a{ss}", [&](GVariant* entry) {
    const char *name = nullptr, *value = nullptr;
    g_variant_get(entry, "{&s&s}", &name, &value);
    all[name] = value;
  });
  return all;
}

std::vector<Element> related(GVariant* values, uint32_t relation) {
  std::vector<Element> all;
  each(values, "a(ua(so))", [&](GVariant* entry) {
    uint32_t kind = 0;
    g_variant_get_child(entry, 0, "u", &kind);
    if (kind == relation && all.empty()) all = elements(Owned(g_variant_get_child_value(entry, 1)).get());
  });
  return all;
}

}  // namespace Desktop::Values
