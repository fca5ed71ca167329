#include "Desktop/Apps/Icons.h"

#include <glib.h>

#include <filesystem>
#include <map>
#include <vector>

#include "Base/Files/Files.h"
#include "Base/Text/Text.h"

namespace Desktop {

namespace {

namespace fs = std::filesystem;

constexpr const char* kinds[] = {".png", ".svg", ".xpm"};

/// The folders of the themes, the common one first, each person's before the system's.
std::vector<fs::path> themes() {
  std::vector<fs::path> bases = {fs::path(g_get_user_data_dir()) / "icons", fs::path(g_get_home_dir()) / ".icons"};
  for (const char* const* each = g_get_system_data_dirs(); *each; each++) bases.push_back(fs::path(*each) / "icons");
  std::vector<fs::path> all;
  for (const fs::path& base : bases) all.push_back(base / "hicolor");
  for (const fs::path& base : bases) {
    std::error_code none;
    for (const auto& theme : fs::directory_iterator(base, none)) {
      if (theme.path().filename() != "hicolor") all.push_back(theme.path());
    }
  }
  return all;
}

/// The size that the name of a folder begins with, as in "48x48"; drawings fit every size.
int sizeOf(const fs::path& folder) {
  std::string name = folder.filename();
  if (name == "scalable") return 1 << 14;
  return static_cast<int>(Base::wholeNumber(name.substr(0, name.find_first_not_of("0123456789"))).value_or(0));
}

std::optional<Picture> pictureAt(const fs::path& withoutKind) {
  for (const char* kind : kinds) {
    try {
      auto bytes = Base::readFile(withoutKind.string() + kind);
      if (auto picture = bytes ? Picture::decoded(*bytes) : std::nullopt) return picture;
    } catch (const Base::FileError&) {
      // The next one may be readable.
    }
  }
  return std::nullopt;
}

/// From the smallest that is large enough to the largest, then the smaller ones.
std::vector<fs::path> foldersFor(const fs::path& theme, int side) {
  std::multimap<int, fs::path> order;
  std::error_code none;
  for (const auto& each : fs::directory_iterator(theme, none)) {
    int size = sizeOf(each.path());
    if (size > 0) order.emplace(size >= side ? size : (1 << 15) - size, each.path() / "apps");
  }
  std::vector<fs::path> folders;
  for (auto& [rank, folder] : order) folders.push_back(folder);
  return folders;
}

std::optional<Picture> find(const std::string& name, int side) {
  for (const fs::path& theme : themes()) {
    for (const fs::path& folder : foldersFor(theme, side)) {
      if (auto picture = pictureAt(folder / name)) return picture;
    }
  }
  return pictureAt(fs::path("/usr/share/pixmaps") / name);
}

}  // namespace

std::optional<Picture> readIcon(const std::string& icon, int side) {
  if (icon.empty()) return std::nullopt;
  fs::path path(icon);
  auto picture = path.is_absolute() ? pictureAt(path.parent_path() / path.stem()) : find(icon, side);
  if (!picture || picture->empty()) return std::nullopt;
  return picture->scaled(side, side);
}

}  // namespace Desktop
