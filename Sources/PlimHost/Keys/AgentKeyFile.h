#pragma once

#include <string>
#include <vector>

#include "PlimHost/Keys/RecordFile.h"
#include "PlimMCP/Keys/KeyBook.h"

namespace plim_host {

/// The agent keys: mcp-agent-keys.json.
class AgentKeyFile : public RecordFile<PlimMCP::AgentKeys::Key, PlimMCP::AgentKeyStore> {
 public:
  AgentKeyFile(const Base::Path& folder, Log log) : RecordFile(folder, "mcp-agent-keys", std::move(log)) {}

  std::vector<PlimMCP::AgentKeys::Key> load() override;
  std::vector<PlimMCP::AgentKeys::Key> readChecked() override;
  void changeChecked(bool createIfMissing,
                     const std::function<void(std::vector<PlimMCP::AgentKeys::Key>&)>& change) override;
  void withKeys(const std::function<void(const std::vector<PlimMCP::AgentKeys::Key>&)>& body) override;

  // What the owner does in a list of the keys; a key that is gone by then stays gone. Both throw like `changeChecked`.

  void cutOff(const std::string& id);
  /// One change of what a key reaches, on the key as it is by now.
  void step(const std::string& id, const PlimMCP::AgentKeys::Step& step);

  /// What a key reaches, as it is called behind the key: "names", "shelf.GROUP", "item.NAME".
  static std::vector<std::string> thingsIn(const PlimMCP::AgentKeys::Reach& reach);
  /// The change that gives or takes one of them; missing for any other text.
  static std::optional<PlimMCP::AgentKeys::Step> stepOf(std::string_view thing, bool on);

  /// The sub-command "agent-keys": lists the keys, or cuts them off. Gives the exit status.
  static int command(const std::vector<std::string>& arguments);
};

}  // namespace plim_host
