#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "PlimVault/Book/VaultBook.h"

/// What a device remembers of a vault, so that a server cannot bring back what the device saw go.
namespace PlimVault {

struct VaultMemory {
  struct Entry {
    std::string name;
    std::string box;                       ///< a digest: another one whenever somebody wrote the entry
    std::string plain;                     ///< a digest of what is in the box
    std::optional<std::string> mark = {};  ///< of the write with which it came; missing where an older build saw it
    bool operator==(const Entry&) const = default;
  };
  struct Member {
    DeviceKey key;
    std::string name;
    bool operator==(const Member&) const = default;
  };

  std::optional<int64_t> version;         ///< the server's count of writes by then
  std::map<std::string, Entry> entries;   ///< by their ids, as the device last saw them
  std::vector<std::string> replaced;      ///< digests of boxes, and of what was in them, that went; the oldest first
  std::vector<Member> gone;               ///< taken out, and not let in again since
  std::vector<VaultWriting> writes = {};  ///< the last ones of which entries told
  bool operator==(const VaultMemory&) const = default;
};
BASE_JSON(VaultMemory::Entry);
BASE_JSON(VaultMemory::Member);
BASE_JSON(VaultMemory);

/// The server shows something that this device saw go. It may have been restored from a backup, or it lies: the person
/// says which. Until then nothing is read or written.
struct VaultDoubt : PlimWords::SpokenError {
  enum class Kind {
    earlier,   ///< an earlier state of the vault
    returned,  ///< members that were taken out
    strange    ///< a list of members as no device makes it; `members` are those who are new in it
  };
  struct About {
    Kind kind = Kind::earlier;
    std::vector<std::string> older;  ///< names of items that would be as they once were
    std::vector<std::string> lost;   ///< names of items that would be gone
    std::vector<VaultMemory::Member> members;
    bool isKnown = false;  ///< this device still has the items as it saw them last, and brings them back
    // By their names, where it does.
    std::vector<std::string> back;         ///< those that come back
    std::vector<std::string> again;        ///< those that go again
    std::vector<std::string> backIn, out;  ///< members of whom the same is true
    bool operator==(const About&) const = default;
  };

  explicit VaultDoubt(About about);
  About about;
};

namespace VaultBook {

/// What is doubtful about the vault; missing when nothing is. `list` says what is about its list of members, after the
/// one `seen` last.
std::optional<VaultDoubt::About> doubt(const OpenedVault& vault, const VaultMemory& memory, const VaultMembers& seen,
                                       std::optional<VaultDoubt::Kind> list);

/// The memory once the device takes the vault as it is. `before` is the list of members that it saw last.
VaultMemory remembering(VaultMemory memory, const OpenedVault& vault, const VaultMembers& before);

/// The same for an earlier state that the person takes. Where the list of members is doubted too, those whom the device
/// does not know count as taken out: the person is asked about them next.
VaultMemory accepting(const VaultMemory& memory, const OpenedVault& vault, const VaultMembers& before,
                      bool isListDoubted);

/// Whether `last` is the vault as the device saw it last.
bool isRemembered(const OpenedVault& last, const VaultMemory& memory);

/// A vault that went back to an earlier state, with what the device saw since. What others wrote to it after that
/// stays; where both changed an item, or another one took its name, both are there.
OpenedVault bringingBack(const OpenedVault& last, OpenedVault vault, const VaultMemory& memory,
                         const VaultSealer& sealer);

/// What a device keeps of a vault that it left: nothing that tells of its items. All boxes that it saw are replaced, as
/// the vault got a new key.
VaultMemory leaving(VaultMemory memory);

/// Whether the list was once in force, for all that can be known: a server that was restored from a backup has it.
bool isEarlier(const VaultMembers& list, const VaultMembers& seen, const VaultMemory& memory,
               const VaultSealer& sealer);

}  // namespace VaultBook

}  // namespace PlimVault
