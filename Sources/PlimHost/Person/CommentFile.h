#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Person/PinComments.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimHost/Person/ListFile.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// The person's comments on the disk: the list in comments.json, their pictures in the folder "comments" beside it.
class CommentFile {
 public:
  /// References outlive the file; the functions return at once.
  struct Services {
    const PlimCore::Policy& policy;
    const Base::Clock& clock;  ///< the host's, by which old lists were dated
    const Base::WallClock& wallClock;
    std::function<void(const std::string&)> log;
    std::function<void()> changed = [] {};  ///< told of each change of the comments
  };

  /// `folder` is plim's own.
  CommentFile(const Base::Path& folder, Services services);

  PlimCore::PinComments& board() { return board_; }
  /// The name of the picture's new file; missing when it could not be kept.
  std::optional<std::string> keep(const std::string& png) const;
  /// For a picture whose comment could not be kept.
  void drop(const std::string& name) const { Base::removeFile(pictures_ / name); }
  /// The bytes of a kept picture.
  std::optional<std::string> picture(const std::string& name) const;

 private:
  std::vector<PlimCore::PinComment> load();
  void save(const std::vector<PlimCore::PinComment>& all);

  const Services services_;
  const Base::Path pictures_;
  std::vector<std::string>
      dropped_;  // pictures to remove once the list without them is kept; the board's lock guards it
  ListFile<PlimCore::PinComment> list_;
  PlimCore::PinComments board_;
};

}  // namespace plim_host
