#pragma once

#include <functional>
#include <string>
#include <vector>

#include "Base/Files/Files.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimMCP/Files/FileShelf.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Why an agent does not get a file, in a sentence for it.
struct FileRefused : PlimCore::AgentError {
  using AgentError::AgentError;
};

/// The one place that decides which files agents may read, keep, attach, write and list. Paths begin with "/" or "~/"
/// and lead through no link. The checks give the path from the root; all throw FileRefused, or what the system says.
class FileDisk : public PlimMCP::FileShelf {
 public:
  /// The settings outlive it.
  explicit FileDisk(const PlimCore::Policy& policy, const Base::Path& home = Base::homeFolder());

  std::string read(const std::string& path) override;
  double changed(const std::string& path) override;
  std::unique_ptr<PlimMCP::ShelfUpload> write(const std::string& path) override;
  std::vector<PlimMCP::ShelfFile> list(const std::string& folder) override;

  /// Makes the folders from which and to which files move without asking. Problems go to the log.
  void makeShares(const std::function<void(const std::string&)>& log) const;

  /// A file that may be read.
  std::string readable(const std::string& path) const;
  /// A file that is small enough for the vault.
  std::string keepable(const std::string& path) const;
  /// What is in it.
  std::string readKeepable(const std::string& path) const;
  /// Deletes it.
  void removeKeepable(const std::string& path) const;
  /// A file for a page of the web.
  std::string attachable(const std::string& path) const;
  /// The file that an address shows, if it shows one; it may lead through links.
  void checkShown(const std::string& address) const;
  /// A new file. Folders that are missing in the inbox are made.
  std::string writable(const std::string& path) const;

 private:
  std::string normal(const std::string& path) const;
  std::string real(const std::string& path) const;
  void checkReached(const std::string& real) const;

  const PlimCore::Policy& policy_;
  const std::string home_;  ///< where it really lies: a name of it may lead through a link
};

}  // namespace plim_host
