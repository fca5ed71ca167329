#pragma once

#include "PlimHost/VaultDesk/VaultBrowser.h"

/// How the vault's browser makes up its panes.
namespace plim_host {

/// A moment of the vault, and what can be done with it.
struct VaultView {
  const VaultDeskState state;
  const std::shared_ptr<const VaultDeskActions> actions;  ///< what the panes do keeps them

  std::string text(const PlimWords::Phrase& phrase) const { return say(phrase, state.language); }
  /// Of a text without values.
  std::string text(const char* korean) const { return say(PlimWords::phraseOf(korean), state.language); }

  /// Nothing while the vault is not read.
  const std::vector<PlimCore::KeptSecret>& kept() const;
  std::vector<std::string> collections() const { return PlimFill::VaultShelf::collections(kept()); }
  /// Sets the item's row of the options.
  std::function<void(const Reply&)> changing(const char* row, const std::string& item, const std::string& value) const {
    return [actions = actions, change = PlimProtocol::ChangeOption{std::string(row) + "." + item, value}](
               const Reply& reply) { actions->change(change, reply); };
  }
  /// Where items can go.
  VaultMenu moves(const std::vector<std::string>& names) const;
  VaultCommand toNewGroup(const char* title, const std::vector<std::string>& names) const;
  VaultCommand removal(const std::string& name) const;
  /// Shows a value, or opens a note; missing for an item that has neither.
  std::optional<VaultCommand> showing(const PlimCore::VaultItem& item) const;
};

VaultPane itemPane(const VaultView& desk, const PlimCore::KeptSecret& kept);
VaultPane keyPane(const VaultView& desk, const PlimMCP::AgentKeys::Key& key);

/// What a key reaches, in one line.
std::string reachText(const PlimMCP::AgentKeys::Reach& reach, PlimWords::Lang lang);
/// The key may have that item put in now.
bool opens(const PlimMCP::AgentKeys::Key& key, const PlimCore::VaultItem& item);

}  // namespace plim_host
