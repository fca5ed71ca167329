#include "PlimHost/Review/ReviewInbox.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Hash.h"
#include "PlimCore/Settings/Policy.h"
#include "System/Files/FolderWatch.h"

namespace plim_host {
namespace {

constexpr double settledAfter = 5;  // seconds without a change after which a file counts as whole
constexpr double unkeptPause = 60;  // seconds until a comment that could not be kept has another try

}  // namespace

ReviewInbox::ReviewInbox(const Base::Path& folder, Services services)
    : services_(std::move(services)), folder_(folder / PlimCore::PinDrop::folder) {}

void ReviewInbox::start() {
  try {
    Base::makeFolders(folder_, 0700);
  } catch (const std::exception& error) {
    services_.log(std::string("review-inbox: ") + error.what() + "; comments from apps will not arrive");
  }
  task_ = Base::Task("plim.inbox", [this] { run(); });
}

void ReviewInbox::run() {
  System::FolderWatch watch(folder_);
  while (!Base::currentStop().stop_requested()) {
    const bool isWatched = watch.begin();
    const bool isLeft = take();
    const double pause = isUnkept_ ? unkeptPause : services_.policy.reviewInboxPoll;
    watch.wait(isWatched && !isLeft ? System::Limit() : System::Limit::in(pause));
  }
}

bool ReviewInbox::take() {
  bool isLeft = false;
  isUnkept_ = false;
  for (const File& file : files()) {
    if (takeIn(file)) {
      remove(file);
    } else {
      isLeft = true;
    }
  }
  return isLeft;
}

std::vector<ReviewInbox::File> ReviewInbox::files() const {
  std::vector<File> found;
  std::error_code error;
  for (std::filesystem::directory_iterator each(folder_, error), end; !error && each != end; each.increment(error)) {
    std::error_code unknown;
    if (each->path().extension() != ".json" || !each->is_regular_file(unknown)) continue;
    File file{each->path(), Base::changeDate(each->path()).value_or(Base::Date())};
    const auto stuck = stuck_.find(file.path);
    if (stuck == stuck_.end() || stuck->second != file.changed) found.push_back(std::move(file));
  }
  std::ranges::stable_sort(found, {}, &File::changed);
  return found;
}

/// False, and nothing is done, for a file that may still be being written, and when its comment cannot be kept. The log
/// tells of any other that is no comment.
bool ReviewInbox::takeIn(const File& file) {
  const std::string name = "review-inbox: " + file.path.filename().string();
  std::error_code unknown;
  const uintmax_t size = std::filesystem::file_size(file.path, unknown);
  if (!unknown && size > static_cast<uintmax_t>(services_.policy.reviewDropMaxBytes)) {
    services_.log(name + " is " + std::to_string(size) + " bytes; not read");
    return true;
  }
  PlimCore::PinDrop drop;
  std::string mark;  // the host may end between keeping the comment and removing its file
  try {
    const std::string bytes = Base::readFile(file.path).value_or("");
    mark = fmt::format("{:x}", Base::hash(bytes, Base::hash(fmt::format("{} {}", name, file.changed.since1970))));
    drop = Base::fromJSON<PlimCore::PinDrop>(Base::JSON::parse(bytes));
  } catch (const std::exception& error) {
    if (!isSettled(file)) return false;
    services_.log(name + " not read: " + error.what());
    return true;
  }
  try {
    services_.comments.add(drop, drop.device.value_or("a device"), mark);
    return true;
  } catch (const std::exception&) {
    isUnkept_ = true;  // the log has it
    return false;
  }
}

bool ReviewInbox::isSettled(const File& file) const {
  return services_.wall.since1970() - file.changed.since1970 >= settledAfter;
}

/// One that stays is not taken in again, or it would drive all other comments out of the book.
void ReviewInbox::remove(const File& file) {
  std::error_code error;
  std::filesystem::remove(file.path, error);
  if (error) stuck_[file.path] = file.changed;
}

}  // namespace plim_host
