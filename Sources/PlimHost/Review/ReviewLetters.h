#pragma once

#include <string>

#include "PlimCore/Person/ReviewLink.h"
#include "PlimHost/Review/ReviewComments.h"
#include "PlimHost/Review/ReviewDevices.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Takes the sealed letters of linked devices. Any thread; the same letter is taken once, also when it comes twice at
/// the same time.
class ReviewLetters {
 public:
  /// References outlive the letters.
  struct Services {
    const PlimCore::Policy& policy;
    const ReviewComments& comments;
    ReviewDevices& devices;
    const Base::WallClock& wall;
    std::function<void(const std::string&)> log;
  };

  explicit ReviewLetters(Services services) : services_(std::move(services)) {}

  /// The receipt, as JSON: the new comment's id, or why the letter was refused.
  std::string take(const std::string& request);

 private:
  std::string open(const std::string& request);
  std::optional<std::string> file(const PlimCore::ReviewSent& sent, const std::string& device);
  PlimCore::ReviewReceipt receipt(const std::string& request);

  const Services services_;
};

}  // namespace plim_host
