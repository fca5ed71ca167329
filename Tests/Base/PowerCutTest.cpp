#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <functional>
#include <map>

#include "Base/Files/NewFile.h"
#include "Base/Files/NotFlushed.h"

using namespace Base;
using testing::Each;

namespace {

/// A folder on a disk that loses, when the power goes, what was not flushed. It watches the calls below.
class WeakDisk {
 public:
  explicit WeakDisk(Path folder) : folder_(std::move(folder)) { watched = this; }
  ~WeakDisk() { watched = nullptr; }

  /// What the file may hold after a power cut at this moment: names can reach the disk before they are flushed, and may
  /// not; bytes do not. Missing where there is no file.
  std::vector<std::optional<std::string>> afterCut(const std::string& name) const {
    std::vector<std::optional<std::string>> may;
    for (const Names& names : {names_, present()}) {
      auto found = names.find(name);
      auto bytes = found == names.end() ? bytes_.end() : bytes_.find(found->second);
      may.push_back(found == names.end()    ? std::nullopt
                    : bytes == bytes_.end() ? std::optional<std::string>("")
                                            : bytes->second.second);
    }
    return may;
  }

  void flushed(int file) {
    struct stat about = {};
    fstat(file, &about);
    if (S_ISDIR(about.st_mode)) {
      names_ = present();
    } else {
      // Held open, so that no other file gets its number.
      bytes_.insert_or_assign(about.st_ino,
                              std::pair(Descriptor(dup(file)), *readFile("/proc/self/fd/" + std::to_string(file))));
    }
    eachStep();
  }

  std::function<void()> eachStep = [] {};
  bool keepsNames = true;  ///< else flushing a folder fails
  static WeakDisk* watched;

 private:
  using Names = std::map<std::string, ino_t>;

  Names present() const {
    Names names;
    for (const auto& entry : std::filesystem::directory_iterator(folder_)) {
      struct stat about = {};
      if (stat(entry.path().c_str(), &about) == 0) names[entry.path().filename()] = about.st_ino;
    }
    return names;
  }

  const Path folder_;
  Names names_;
  std::map<ino_t, std::pair<Descriptor, std::string>> bytes_;
};

WeakDisk* WeakDisk::watched = nullptr;

}  // namespace

// In place of the system's own.
extern "C" int fsync(int file) {
  struct stat about = {};
  if (WeakDisk::watched && !WeakDisk::watched->keepsNames && fstat(file, &about) == 0 && S_ISDIR(about.st_mode)) {
    errno = EIO;
    return -1;
  }
  const int result = static_cast<int>(syscall(SYS_fsync, file));
  if (WeakDisk::watched) WeakDisk::watched->flushed(file);
  return result;
}
extern "C" int rename(const char* from, const char* to) noexcept {
  const int result = static_cast<int>(syscall(SYS_rename, from, to));
  if (WeakDisk::watched) WeakDisk::watched->eachStep();
  return result;
}

TEST(PowerCut, LeavesTheOldFileOrTheNewAndWhatWasAnswered) {
  const Path folder = homeFolder() / "PowerCut";
  makeFolders(folder);
  WeakDisk disk(folder);
  writeFile(folder / "a", "old");
  EXPECT_THAT(disk.afterCut("a"), Each("old"));

  int steps = 0;
  disk.eachStep = [&] {
    steps++;
    EXPECT_THAT(disk.afterCut("a"), Each(testing::AnyOf("old", "new")));
  };
  writeFile(folder / "a", "new");
  EXPECT_EQ(steps, 3);
  EXPECT_THAT(disk.afterCut("a"), Each("new"));

  createFile(folder / "b", "made");
  EXPECT_THAT(disk.afterCut("b"), Each("made"));
}

/// Whoever is told that nothing changed would be told wrong.
TEST(PowerCut, TellsAChangeThatMayBeLostFromNone) {
  const Path folder = homeFolder() / "PowerCutWeak";
  makeFolders(folder);
  writeFile(folder / "a", "old");
  WeakDisk disk(folder);
  disk.keepsNames = false;
  EXPECT_THROW(writeFile(folder / "a", "new"), NotFlushed);
  EXPECT_EQ(readFile(folder / "a"), "new");
  writeFile(folder / "a", "newer", 0600, Flush::later);
}
