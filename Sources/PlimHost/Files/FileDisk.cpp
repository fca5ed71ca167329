#include "PlimHost/Files/FileDisk.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <filesystem>

#include "Base/Files/Files.h"
#include "Base/Files/NewFile.h"
#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host {
namespace {

namespace fs = std::filesystem;
using PlimCore::FileShare::normalize;

/// Refuses all but plain files, and those with more bytes than `most`.
void checkFile(const std::string& real, const std::string& path, int64_t most, const std::string& why = "") {
  if (!fs::is_regular_file(real)) throw FileRefused(path + " is not a file");
  if (fs::file_size(real) > static_cast<uintmax_t>(most)) {
    throw FileRefused(path + " is over " + std::to_string(most) + " bytes" + why);
  }
}

/// Holds the file or folder of that name, whatever takes the name after this.
class Held {
 public:
  Held(const std::string& real, const std::string& path) : file_(open(real.c_str(), O_PATH | O_CLOEXEC)) {
    std::error_code ignored;
    // A folder on the way may have become a link since the path was checked.
    if (!file_ || fs::read_symlink(this->path(), ignored) != real) throw FileRefused(path + " is not there");
  }
  /// A name of it that stays.
  fs::path path() const { return "/proc/self/fd/" + std::to_string(file_.get()); }

 private:
  const Base::Descriptor file_;
};

/// Lets a failure name the file as the agent did.
template <class Work>
auto naming(const std::string& path, std::string_view failure, Work work) {
  try {
    return work();
  } catch (const Base::FileError& error) {
    throw Base::FileError(failure, path, error.number);
  }
}

/// What is in the file that was found at that path; more than `most` bytes are not read.
std::string contents(const std::string& real, const std::string& path, int64_t most) {
  const Held file(real, path);
  checkFile(file.path(), path, most);
  return naming(path, "could not be read", [&] { return Base::readFile(file.path()).value(); });
}

/// A new file on its way to the disk.
class Incoming : public PlimMCP::ShelfUpload {
 public:
  Incoming(const fs::path& real, const std::string& path, int64_t most)
      : path_(path), most_(most), folder_(real.parent_path(), path) {
    naming(path_, "could not be made", [&] { file_.emplace(folder_.path() / real.filename()); });
  }

  void append(std::string_view bytes) override {
    count_ += static_cast<int64_t>(bytes.size());
    if (count_ > most_) throw FileRefused("the file is over " + std::to_string(most_) + " bytes");
    naming(path_, "could not be written", [&] { file_->append(bytes); });
  }
  void keep() override {
    naming(path_, "could not be written", [&] { file_->keep(); });
  }

 private:
  const std::string path_;
  const int64_t most_;  ///< bytes
  int64_t count_ = 0;
  const Held folder_;
  std::optional<Base::NewFile> file_;
};

}  // namespace

FileDisk::FileDisk(const PlimCore::Policy& policy, const Base::Path& home)
    : policy_(policy), home_(fs::weakly_canonical(home).string()) {}

void FileDisk::makeShares(const std::function<void(const std::string&)>& log) const {
  for (const std::string& folder : {policy_.fileOutbox, policy_.fileInbox}) {
    std::optional<std::string> path = normalize(folder, home_);
    try {
      if (path) Base::makeFolders(*path);
    } catch (const std::exception& error) {
      log("files: " + *path + " not made: " + error.what());
    }
  }
}

std::string FileDisk::normal(const std::string& path) const {
  std::optional<std::string> normal = normalize(path, home_);
  if (!normal) throw FileRefused("path starts with / or ~/");
  return *normal;
}

std::string FileDisk::real(const std::string& path) const {
  std::string normal = this->normal(path);
  if (!fs::exists(normal)) throw FileRefused(path + " is not there");
  const std::string led = fs::canonical(normal).string();
  if (led != normal) throw FileRefused(path + " leads to " + led + " through a link; name that path itself");
  checkReached(normal);
  return normal;
}

void FileDisk::checkReached(const std::string& real) const {
  auto answer = PlimCore::FileShare::keep(real, policy_, home_);
  if (answer) throw FileRefused(answer->as<PlimCore::Admission::Denied>()->reason);
}

void FileDisk::checkShown(const std::string& address) const {
  if (auto file = PlimCore::FileShare::fileOf(address)) checkReached(fs::weakly_canonical(*file).string());
}

std::string FileDisk::readable(const std::string& path) const {
  std::string real = this->real(path);
  checkFile(real, path, policy_.fileLinkMaxBytes);
  return real;
}

std::string FileDisk::keepable(const std::string& path) const {
  std::string real = this->real(path);
  checkFile(real, path, policy_.vaultFileMaxBytes, ", larger than a key file");
  return real;
}

std::string FileDisk::readKeepable(const std::string& path) const {
  return contents(keepable(path), path, policy_.vaultFileMaxBytes);
}

void FileDisk::removeKeepable(const std::string& path) const {
  const fs::path file = keepable(path);
  const Held folder(file.parent_path(), path);
  std::error_code problem;
  fs::remove(folder.path() / file.filename(), problem);
  if (problem) throw std::system_error(problem);
}

std::string FileDisk::attachable(const std::string& path) const {
  std::string real = this->real(path);
  checkFile(real, path, std::numeric_limits<int64_t>::max());
  return real;
}

std::string FileDisk::writable(const std::string& path) const {
  std::string normal = this->normal(path);
  if (fs::exists(fs::symlink_status(normal))) throw FileRefused(path + " is already there; pick another name");
  const std::string folder = fs::path(normal).parent_path().string();
  std::optional<std::string> inbox = normalize(policy_.fileInbox, home_);
  if (inbox && PlimCore::FileShare::inside(folder, *inbox)) {
    fs::path there = folder;
    while (!fs::exists(there)) there = there.parent_path();
    real(there.string());  // or new folders could come to lie behind a link
    Base::makeFolders(folder);
  }
  real(folder);
  return normal;
}

std::string FileDisk::read(const std::string& path) { return contents(readable(path), path, policy_.fileLinkMaxBytes); }

double FileDisk::changed(const std::string& path) {
  const std::optional<Base::Date> date = Base::changeDate(readable(path));
  return date ? date->since1970 : 0;
}

std::unique_ptr<PlimMCP::ShelfUpload> FileDisk::write(const std::string& path) {
  return std::make_unique<Incoming>(writable(path), path, policy_.fileLinkMaxBytes);
}

std::vector<PlimMCP::ShelfFile> FileDisk::list(const std::string& folder) {
  std::optional<std::string> normal = normalize(folder, home_);
  if (!normal) throw FileRefused(folder + " starts with neither / nor ~/");
  std::vector<PlimMCP::ShelfFile> files;
  std::error_code problem;
  fs::recursive_directory_iterator each(*normal, fs::directory_options::skip_permission_denied, problem);
  for (; !problem && each != fs::recursive_directory_iterator(); each.increment(problem)) {
    const std::string path = each->path().string();
    if (each->path().filename().string().starts_with('.')) {
      each.disable_recursion_pending();
      continue;
    }
    struct stat status = {};
    if (lstat(path.c_str(), &status) != 0 || !S_ISREG(status.st_mode)) continue;
    files.push_back({folder + path.substr(normal->size()), status.st_size,
                     static_cast<double>(status.st_mtim.tv_sec) + static_cast<double>(status.st_mtim.tv_nsec) / 1e9});
  }
  std::ranges::stable_sort(files, std::greater(), &PlimMCP::ShelfFile::modified);
  return files;
}

}  // namespace plim_host
