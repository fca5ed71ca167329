#pragma once

#include <functional>
#include <optional>
#include <string>

#include "PlimHost/Person/CommentFile.h"

namespace plim_host {

/// Files the comments that a person leaves inside an app among those on the screen, where agents read them. Any thread.
class ReviewComments {
 public:
  using Log = std::function<void(const std::string&)>;

  ReviewComments(CommentFile& comments, const Base::WallClock& wall, Log log)
      : comments_(comments), wall_(wall), log_(std::move(log)) {}

  /// The id of the new comment; missing when it has no words. `device` is what the log calls the sender. `file` tells
  /// the file apart in which it was left, of which each is filed once. Throws when it cannot be kept.
  std::optional<std::string> add(const PlimCore::PinDrop& drop, const std::string& device,
                                 const std::optional<std::string>& file = {}) const;

 private:
  std::string kept(PlimCore::PinDraft draft) const;
  std::optional<std::string> keep(const std::optional<Base::Data>& picture) const;

  CommentFile& comments_;
  const Base::WallClock& wall_;
  const Log log_;
};

}  // namespace plim_host
