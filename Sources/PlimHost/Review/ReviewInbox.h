#pragma once

#include <functional>
#include <map>
#include <string>

#include "Base/Threads/Task.h"
#include "PlimHost/Review/ReviewComments.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Takes in the comments that apps on this machine drop into the folder "review-inbox" as JSON files
/// (docs/review-link.md).
class ReviewInbox {
 public:
  /// References outlive the inbox.
  struct Services {
    const PlimCore::Policy& policy;
    const ReviewComments& comments;
    const Base::WallClock& wall;
    std::function<void(const std::string&)> log;
  };

  /// `folder` is plim's own.
  ReviewInbox(const Base::Path& folder, Services services);

  /// Makes the folder and takes in each file as it comes, until the inbox ends.
  void start();
  /// Takes in what lies there now, oldest first, and removes it. True when a file was left to be looked at again: one
  /// that does not read as a comment may still be being written, and one whose comment cannot be kept stays until it
  /// can.
  bool take();

 private:
  struct File {
    Base::Path path;
    Base::Date changed;
  };
  void run();
  std::vector<File> files() const;
  bool isSettled(const File& file) const;
  bool takeIn(const File& file);
  void remove(const File& file);

  const Services services_;
  const Base::Path folder_;
  std::map<Base::Path, Base::Date> stuck_;  // taken, but they cannot be removed; used by one thread
  bool isUnkept_ = false;                   // a comment could not be kept; the same
  Base::Task task_;                         // ends first
};

}  // namespace plim_host
