#pragma once

#include <functional>
#include <string>

#include "Base/Threads/Task.h"
#include "PlimCore/Person/PinComment.h"
#include "PlimWords/Phrase.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

class AXReader;
class AgentCapture;
class CommentFile;
class CommentWindows;
class ReviewAlerts;

/// The person leaves a comment for agents on something that they point at. Nothing is kept until they wrote it.
class CommentPin {
 public:
  /// References outlive it.
  struct Services {
    const PlimCore::Policy& policy;
    AXReader& reader;
    const AgentCapture& capture;
    CommentFile& comments;
    CommentWindows& windows;
    ReviewAlerts& alerts;
    std::function<void(const std::string&)> log;
    PlimWords::Lang lang;
  };

  explicit CommentPin(Services services) : services_(std::move(services)) {}

  /// Returns at once.
  void start();

 private:
  /// What lies where the person pointed.
  struct Seen {
    PlimCore::PinDraft draft;
    std::string about, picture;
  };

  void awaitScreen() const;
  void ask(PlimCore::PinPoint point);
  Seen look(PlimCore::PinPoint point) const;
  std::string picture(const PlimCore::PinRect& region) const;
  void keep(PlimCore::PinDraft draft, const std::string& picture) const;

  const Services services_;
  Base::Tasks work_{"plim.comment"};
};

}  // namespace plim_host
