#include "PlimHost/Person/CommentFile.h"

#include "Base/Random.h"
#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host {

using PlimCore::PinComment;

CommentFile::CommentFile(const Base::Path& folder, Services services)
    : services_(std::move(services)),
      pictures_(folder / "comments"),
      list_(folder / "comments.json", services_.log),
      board_(static_cast<size_t>(services_.policy.commentsKept), load(),
             {.save = [this](const std::vector<PinComment>& all) { save(all); },
              .dropped =
                  [this](const std::vector<std::string>& pictures) {
                    dropped_.insert(dropped_.end(), pictures.begin(), pictures.end());
                  }}) {
  board_.goOnAfter([this] { return list_.lastNumber(); });
}

/// Moves times that were taken on the host's clock to the calendar.
std::vector<PinComment> CommentFile::load() {
  std::vector<PinComment> comments = list_.load();
  const double hostNow = services_.clock.now();
  const double wallNow = services_.wallClock.since1970();
  bool moved = false;
  for (PinComment& comment : comments) {
    for (double* time : {&comment.at, comment.answeredAt ? &*comment.answeredAt : nullptr}) {
      std::optional<double> repaired = time ? PlimCore::WallRepair::since1970(*time, hostNow, wallNow) : std::nullopt;
      if (!repaired || *repaired == *time) continue;
      *time = *repaired;
      moved = true;
    }
  }
  if (moved) {
    services_.log(list_.name() + ": dates kept from the host clock moved to the calendar");
    list_.save(comments);
  }
  return comments;
}

void CommentFile::save(const std::vector<PinComment>& all) {
  const std::vector<std::string> dropped = std::exchange(dropped_, {});
  list_.keep(all);  // or their comments stay
  for (const std::string& name : dropped) Base::removeFile(pictures_ / name);
  services_.changed();
}

std::optional<std::string> CommentFile::keep(const std::string& png) const {
  const std::string name = Base::lower(Base::randomUUID()) + ".png";
  try {
    Base::makeFolders(pictures_);
    std::filesystem::permissions(pictures_, std::filesystem::perms::owner_all);
    Base::writeFile(pictures_ / name, png);
    return name;
  } catch (const std::exception& error) {
    services_.log(std::string("comment picture not kept: ") + error.what());
    return std::nullopt;
  }
}

std::optional<std::string> CommentFile::picture(const std::string& name) const {
  if (name.empty() || name.find('/') != std::string::npos) return std::nullopt;
  try {
    return Base::readFile(pictures_ / name);
  } catch (const Base::FileError&) {
    return std::nullopt;
  }
}

}  // namespace plim_host
