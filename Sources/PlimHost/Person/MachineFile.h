#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "Base/Files/JSONFile.h"
#include "PlimMCP/Pairing/Pairs.h"

namespace plim_host {

/// A book of machines in plim's own folder. While the file cannot be read nothing in it counts, and it is never written
/// over.
template <class Machine>
class MachineFile : public PlimMCP::MachineStore<Machine> {
 public:
  using Log = std::function<void(const std::string&)>;

  MachineFile(const Base::Path& folder, const std::string& name, Log log)
      : file_(folder / (name + ".json")), lock_(folder / (name + ".lock")), log_(std::move(log)) {}

  std::vector<Machine> load() override { return file_.loadClosed(log_); }
  bool change(const std::function<void(std::vector<Machine>&)>& change) override {
    return file_.changeKept(lock_, log_, change);
  }

 private:
  const Base::JSONFile<std::vector<Machine>> file_;
  const Base::Path lock_;
  const Log log_;
};

/// The machines that hold agent keys of this one.
struct PairFile : MachineFile<PlimMCP::Pair> {
  PairFile(const Base::Path& folder, Log log) : MachineFile(folder, "mcp-pairs", std::move(log)) {}
};
/// The machines that this one asks for keys.
struct PeerFile : MachineFile<PlimMCP::Peer> {
  PeerFile(const Base::Path& folder, Log log) : MachineFile(folder, "mcp-peers", std::move(log)) {}
};

}  // namespace plim_host
