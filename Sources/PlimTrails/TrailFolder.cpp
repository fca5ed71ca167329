#include "PlimTrails/TrailFolder.h"

#include <algorithm>
#include <cerrno>

#include "Base/Files/JSONFile.h"
#include "PlimCore/Files/WholeFile.h"

namespace PlimTrails {
namespace {

std::optional<Trail> readTrail(const Base::Path& path) {
  auto trail = PlimCore::readWhole<Trail>(path, {Base::JSONForm::Dates::iso8601});
  if (trail) trail->name = path.stem().string();
  return trail;
}

}  // namespace

TrailShelf::Listing TrailFolder::all() const {
  Listing listing;
  std::error_code error;
  std::filesystem::directory_iterator files(folder_, error);
  if (error == std::errc::no_such_file_or_directory) return listing;
  if (error) throw Base::FileError("could not be listed", folder_, error.value());
  for (const std::filesystem::directory_entry& file : files) {
    const std::string name = file.path().filename().string();
    if (name.starts_with('.') || file.path().extension() != ".json") continue;
    // A file without a trail's name could never be asked for.
    bool readable = Trail::validName(file.path().stem().string());
    try {
      std::optional<Trail> trail = readable ? readTrail(file.path()) : std::nullopt;
      if (trail) listing.trails.push_back(std::move(*trail));
    } catch (const std::exception&) {
      readable = false;
    }
    if (!readable) listing.unreadable.push_back(name);
  }
  std::ranges::sort(listing.trails, std::greater(), &Trail::kept);
  std::ranges::sort(listing.unreadable);
  return listing;
}

std::optional<Trail> TrailFolder::trail(const std::string& name) const {
  if (!Trail::validName(name)) return std::nullopt;
  return readTrail(fileOf(name));
}

void TrailFolder::put(const Trail& trail) {
  if (!Trail::validName(trail.name)) throw Base::FileError("has no name for a trail", fileOf(trail.name), EINVAL);
  Base::makeFolders(folder_, 0700);
  Base::JSONFile<Trail>(fileOf(trail.name), true).write(trail);
}

}  // namespace PlimTrails
