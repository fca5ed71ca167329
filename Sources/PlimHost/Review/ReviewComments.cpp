#include "PlimHost/Review/ReviewComments.h"

#include <algorithm>

#include "Desktop/Picture.h"

namespace plim_host {
namespace {

/// How pictures begin that are nothing but pixels: JPEG, GIF, BMP, WebP and TIFF. A drawing could bring in files of
/// this machine.
constexpr std::string_view pixels[] = {"\xFF\xD8", "GIF8", "BM", "RIFF", "II*", "MM"};

/// A PNG as it is, another picture as PNG; missing when it is none.
std::optional<std::string> png(const std::string& picture) {
  if (picture.starts_with("\x89PNG")) return picture;
  if (std::ranges::none_of(pixels, [&](std::string_view each) { return picture.starts_with(each); })) {
    return std::nullopt;
  }
  std::optional<Desktop::Picture> read = Desktop::Picture::decoded(picture);
  return read ? read->png() : std::nullopt;
}

}  // namespace

std::optional<std::string> ReviewComments::add(const PlimCore::PinDrop& drop, const std::string& device,
                                               const std::optional<std::string>& file) const {
  std::optional<PlimCore::PinDraft> draft = drop.draft();
  if (!draft) return std::nullopt;
  for (const PlimCore::PinComment& each : comments_.board().all()) {
    if (file && each.drop == file) return each.id;
  }
  draft->drop = file;
  draft->picture = keep(drop.picture);
  draft->whole = keep(drop.whole);
  const std::string id = kept(std::move(*draft));
  log_("comment " + id + " in " + drop.app.value_or("an app") + " on " + device + " " +
       (drop.element ? drop.element->role : "no element"));
  return id;
}

std::string ReviewComments::kept(PlimCore::PinDraft draft) const {
  const auto pictures = {draft.picture, draft.whole};
  try {
    return comments_.board().add(std::move(draft), wall_.since1970()).id;
  } catch (...) {
    for (const std::optional<std::string>& name : pictures) {
      if (name) comments_.drop(*name);
    }
    throw;
  }
}

std::optional<std::string> ReviewComments::keep(const std::optional<Base::Data>& picture) const {
  std::optional<std::string> file = picture ? png(picture->bytes) : std::nullopt;
  return file ? comments_.keep(*file) : std::nullopt;
}

}  // namespace plim_host
