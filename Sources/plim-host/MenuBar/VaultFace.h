#pragma once

#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/VaultDesk/VaultBrowser.h"
#include "plim-host/Loop/Event.h"

namespace plim_host {

struct VaultSnapshot;

/// Opens the vault's window from the panel, keeps it up to date, and changes the agents' keys as the person says there.
/// It outlives the loop's run; only the loop works with it.
class VaultFace {
 public:
  /// Before the loop runs; there has to be a `Host.ownScreen`.
  explicit VaultFace(Host& host);

 private:
  using Key = PlimMCP::AgentKeys::Key;
  using Step = PlimMCP::AgentKeys::Step;

  void open(Host& host);
  /// A new picture of the vault when anything changed.
  std::shared_ptr<const VaultBrowser> take(const Host& host);
  VaultDeskActions actions();
  void readKeys();

  void revoke(const std::string& id, const Reply& reply);
  /// One change of what a key reaches; the owner is asked first when it gets more.
  void step(Host& host, const std::string& id, const Step& step, const Reply& reply);
  void change(const std::function<void()>& change, const std::string& line, const Reply& reply);

  const Post post_;
  const PlimWords::Lang language_;
  AgentKeyFile keyFile_;
  bool isOpened_ = false;
  std::vector<Key> keys_;
  // Of what the window was told last.
  VaultDeskState shown_;
  std::shared_ptr<const VaultSnapshot> snapshot_;
};

}  // namespace plim_host
