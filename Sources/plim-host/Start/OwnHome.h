#pragma once

#include <sys/types.h>

#include <optional>
#include <string>

#include "Base/Files/Files.h"

namespace plim_host {

/// Why `user` must not work in that home: it is another one's, who could not read what is written there. Missing when
/// it is theirs, or nobody's own.
std::optional<std::string> othersHome(const Base::Path& home, uid_t user);
/// Ends the process when the home folder is another user's.
void requireOwnHome();

/// Takes the folder, and the files and folders right in it, out of the reach of other users of this machine. Gives the
/// number of files that they could read or change.
int closeToOthers(const Base::Path& folder);
/// The same for all that plim keeps of the person; the log tells of open files, as a copied home has them.
void closeOwnFolders();

/// False where the disk of the home folder knows no locks: no change of a setting is kept there.
bool homeHasLocks();

}  // namespace plim_host
