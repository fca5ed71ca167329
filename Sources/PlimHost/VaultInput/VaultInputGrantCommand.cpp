#include "PlimHost/VaultInput/VaultInputGrantCommand.h"

#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimMCP/VaultInputService/VaultInputGrantPlan.h"

namespace plim_host::VaultInputGrantCommand {
namespace {

using PlimMCP::VaultInputGrant;
using PlimMCP::AgentKeys::Key;
using Terminal = VaultInputCommand::Terminal;
namespace Plan = PlimMCP::VaultInputGrantPlan;

constexpr const char* usage =
    "usage: plim-host vault-input [grants | grant <key-id> <name> --agents all [--shelf <name>]... | revoke "
    "<key-id> <name>]";

AgentKeyFile keyFile() { return {PlimCore::PlimFolder::path(), logLine}; }

void list(const std::string& storeID, const Terminal& terminal) {
  AgentKeyFile keys = keyFile();
  bool none = true;
  for (const Key& key : keys.file.read().value_or(std::vector<Key>())) {
    for (const VaultInputGrant& grant : key.vaultInput) {
      if (grant.storeID != storeID) continue;
      terminal.print(key.id + "  " + key.agent + "  " + Plan::summary(grant, key));
      none = false;
    }
  }
  if (none) {
    terminal.print(
        "No agent key may ask for secure input yet (plim-host vault-input grant <key-id> <name> --agents all).");
  }
}

struct Wish {
  std::string key, name, agents;
  std::vector<std::string> shelves = {};
};

/// Reads the words behind "grant".
Wish wished(const std::vector<std::string>& arguments) {
  if (arguments.size() < 3 || arguments.size() % 2 == 0) throw std::runtime_error(usage);
  Wish wish{arguments[1], arguments[2], {}};
  for (size_t at = 3; at < arguments.size(); at += 2) {
    const std::string &flag = arguments[at], &value = arguments[at + 1];
    if (flag == "--shelf") {
      wish.shelves.push_back(value);
    } else if (flag == "--agents") {
      wish.agents = value;
    } else {
      throw std::runtime_error(usage);
    }
  }
  if (wish.agents.empty()) throw std::runtime_error("Say who may be shown the item: --agents all.");
  if (wish.agents == "local") {
    throw std::runtime_error(
        "Nothing was granted: only agents from elsewhere can ask for secure input, and they could not use an item for "
        "local agents. Take --agents all.");
  }
  return wish;
}

void grant(const std::vector<std::string>& arguments, const std::string& storeID, const Terminal& terminal) {
  const Wish wish = wished(arguments);
  const VaultInputGrant grant = Plan::grant(storeID, wish.name, wish.shelves, wish.agents);
  AgentKeyFile file = keyFile();
  const std::string summary = Plan::summary(grant, Plan::adding(grant, wish.key, file.readChecked()).key);
  if (const auto why = terminal.confirm(PlimWords::phraseOf(summary))) throw std::runtime_error(*why);
  file.changeChecked(false, [&](std::vector<Key>& keys) { keys = Plan::adding(grant, wish.key, keys).keys; });
  terminal.print("Granted. " + summary);
}

void revoke(const std::string& key, const std::string& name, const std::string& storeID, const Terminal& terminal) {
  keyFile().changeChecked(false, [&](std::vector<Key>& keys) { keys = Plan::removing(name, storeID, key, keys).keys; });
  terminal.print("Took back the declaration for " + name + " from key " + key +
                 ". Requests for it now end in not_authorized.");
}

}  // namespace

void run(const std::vector<std::string>& arguments, const std::string& storeID, const Terminal& terminal) {
  const std::string& word = arguments.front();
  if (word == "grants") return list(storeID, terminal);
  if (word == "grant") return grant(arguments, storeID, terminal);
  if (arguments.size() != 3) throw std::runtime_error(usage);
  revoke(arguments[1], arguments[2], storeID, terminal);
}

}  // namespace plim_host::VaultInputGrantCommand
