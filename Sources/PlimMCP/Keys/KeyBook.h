#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "PlimMCP/Keys/AgentKey.h"
#include "PlimMCP/Keys/CredentialBook.h"

namespace PlimMCP {

class ToolDoor;

class AgentKeyStore : public RecordStore<AgentKeys::Key> {
 public:
  /// Throws when there is no file or it cannot be read.
  virtual std::vector<AgentKeys::Key> readChecked() = 0;
  /// As `change`, but throws whatever goes wrong, also what the function throws; then nothing is stored. When it
  /// returns, the keys are on the disk.
  virtual void changeChecked(bool createIfMissing, const std::function<void(std::vector<AgentKeys::Key>&)>& change) = 0;
  /// Runs the function on the keys, which nobody changes meanwhile. Throws as `readChecked`, and what it throws.
  virtual void withKeys(const std::function<void(const std::vector<AgentKeys::Key>&)>& body) = 0;
};

/// The book of agent keys.
class KeyBook : public CredentialBook<AgentKeys::Key, AgentKeyStore> {
 public:
  /// A new key that is stored nowhere yet.
  struct Material {
    AgentKeys::Key record;
    std::string value;  ///< the secret
  };
  struct Registered {
    std::string id;
    bool already = false;  ///< the book had this very key
  };
  enum class Conflict {
    taken,   ///< the secret belongs to another key
    notKept  ///< the book could not be written
  };

  using CredentialBook::CredentialBook;

  Material prepare(const std::string& agent, const AgentKeys::Reach& reach) const;
  /// Makes a key and stores it, with the key of the paired device that approved it. Missing when it could not be
  /// stored.
  std::optional<Material> issue(const std::string& agent, const AgentKeys::Reach& reach,
                                const std::optional<std::string>& approvedBy = {}) const;
  /// Stores a key whose secret another machine of the person keeps; `hash` is its SHA-256 in lower-case hexadecimal.
  std::variant<Registered, Conflict> registerKey(const std::string& agent, const AgentKeys::Reach& reach,
                                                 const std::string& hash, const std::string& pair,
                                                 const std::optional<std::string>& approvedBy = {}) const;

  // False or missing when the book could not be written; then it is as it was.

  /// Cuts all keys of a pair and tells how many there were.
  std::optional<int64_t> revokePair(const std::string& pair) const;
  /// Whether the key may see the names of all that agents may use. An unknown id changes nothing.
  bool setNames(bool on, const std::string& id) const;
  /// Puts items on the key's own list, or takes them off. An unknown id changes nothing.
  bool setItems(bool on, const std::vector<std::string>& names, const std::string& id) const;
};

/// The id of the agent key with which somebody of that credential came in; missing for any other way.
std::optional<std::string> keyOf(const std::string& credential);

/// Lets the holders of agent keys in.
void addAgentKeys(ToolDoor& door, const KeyBook& keys);

}  // namespace PlimMCP
