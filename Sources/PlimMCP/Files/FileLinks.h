#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Files/LeavingFile.h"
#include "PlimMCP/Door/HTTPDoor.h"
#include "PlimMCP/Server/ToolRunner.h"

namespace Base {
class Clock;
}
namespace PlimCore {
struct Action;
struct ToolPolicy;
class SecretFilter;
}  // namespace PlimCore

namespace PlimMCP {

class ToolDoor;
class FileShelf;

/// Addresses under which remote agents take one file or put one, once and for a short time. Whoever has the address has
/// the file: it needs no token, but that of the agent who got the link has to be good still. Any thread may use it.
class FileLinks {
 public:
  enum class Way { pull, push };
  struct Told {
    std::function<void(const std::string& path, size_t bytes)> arrived;  ///< of each file that an agent put, at once
    std::function<bool()> areStopped = [] { return false; };  ///< whether the person lets no agent do anything
    std::function<bool(double at)> mayBeAgents = [](double) { return false; };  ///< whether one was at work then
  };

  /// All of them outlive the links.
  FileLinks(FileShelf& shelf, const Base::Clock& clock, const PlimCore::ToolPolicy& policy, Told told);

  /// The file that the action would let out; missing for others, and where agents do not have it.
  std::optional<PlimCore::LeavingFile> leaving(const PlimCore::Action& action,
                                               const PlimCore::SecretFilter& filter) const;
  /// Makes a link for the file at the path; gives where it is behind the door's address. It serves while the caller's
  /// credential holds, and gives no other file than the one with that digest.
  std::string make(Way way, const std::string& path, const Caller& caller, std::string digest = {});
  /// What lies in the folders from which and to which files move without asking.
  JSON listing() const;

  size_t maxBytes() const;
  HTTPResponse respond(const HTTPRequest& request);
  /// Who takes the file that is to come. A link takes one at a time, and serves again when that breaks off.
  HTTPDoor::Receiver receiver(const HTTPRequest& request);

 private:
  struct Link {
    Way way;
    std::string path;
    double until;
    std::function<bool()> holds;  ///< missing for one whose agent is always let in
    std::string digest;
  };
  class Incoming;
  class Outgoing;

  std::optional<HTTPResponse> refusal(const Link& link) const;
  std::variant<Link, HTTPResponse> take(const HTTPRequest& request);
  HTTPResponse give(std::string place, Link link);
  void takeBack(const std::string& place, const Link& link);

  FileShelf& shelf_;
  const Base::Clock& clock_;
  const PlimCore::ToolPolicy& policy_;
  const Told told_;
  Base::Monitor monitor_;
  std::map<std::string, Link, std::less<>> links_ GUARDED_BY(monitor_);  // by where they are
};

/// What an agent gets for pulling or pushing a file, which it was allowed to; missing for every other action.
/// `links` is null for a door that makes none; `leaving`: the file that was agreed to.
std::optional<ToolResult> fileLink(const PlimCore::Action& action, const Caller& caller, FileLinks* links,
                                   const std::optional<PlimCore::LeavingFile>& leaving = {});

/// Serves the links under "/files/".
void addFileLinks(ToolDoor& door, FileLinks& links);

}  // namespace PlimMCP
