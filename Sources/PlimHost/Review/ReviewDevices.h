#pragma once

#include <string>
#include <vector>

#include "Base/Files/JSONFile.h"
#include "Base/Threads/Monitor.h"
#include "PlimCore/Person/ReviewLink.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host {

/// This machine's end of the review link, with the devices at the other.
struct ReviewBook {
  Base::Data key;                               ///< the private key, one for all devices
  std::vector<PlimCore::ReviewDevice> devices;  ///< in the order in which they were linked, each key once
  std::optional<PlimCore::ReviewNonces> seen;   ///< kept here, so that no letter counts again after a restart
};
BASE_JSON(ReviewBook);

/// The book in the file review-devices.json. Any thread may use it. What cannot be read or written throws
/// Base::FileError or Base::JSONError, and the file stays as it is.
class ReviewDevices {
 public:
  /// `folder` is plim's own.
  explicit ReviewDevices(const Base::Path& folder) : file_(folder / "review-devices.json") {}

  /// Made with a new key when there is none yet; that key stays.
  ReviewBook book();
  /// A device with the same key goes.
  void add(const PlimCore::ReviewDevice& device);
  /// Its letters are refused from now on.
  void remove(const PlimCore::ReviewDevice& device);
  /// None while the file cannot be read.
  std::vector<PlimCore::ReviewDevice> linked() const;

  /// Missing when the letter may be taken; it counts as taken then.
  std::optional<PlimCore::ReviewRefusal> check(const PlimCore::ReviewSent& sent, int64_t now,
                                               const PlimCore::Policy& policy);
  /// The letter could not be taken after all: it may come once more.
  void giveBack(const PlimCore::ReviewSent& sent);

  std::string name() const { return file_.name(); }

 private:
  ReviewBook read() const;

  const Base::JSONFile<ReviewBook> file_;
  Base::Monitor monitor_;  // letters and a pairing never make two first keys
};

}  // namespace plim_host
