#include "PlimHost/Keys/HandoffOperationFile.h"

#include <fmt/format.h>

#include <cstdio>

#include "PlimCore/Files/PlimFolder.h"

namespace plim_host::HandoffOperationFile {

PlimMCP::HandoffOperationJournal journal() {
  return PlimMCP::HandoffOperationJournal(PlimCore::PlimFolder::path() / "handoff-operations");
}

int command(const std::vector<std::string>& arguments) {
  if (arguments != std::vector<std::string>{"initialize"}) {
    fmt::print(stderr, "usage: plim-host handoff-operations initialize\n");
    return 2;
  }
  try {
    journal().initialize();
  } catch (const PlimMCP::HandoffOperationError&) {
    fmt::print(stderr, "Handoff journal not initialized; existing or incomplete files are preserved.\n");
    return 1;
  }
  fmt::print("Installed a new handoff journal identity. No key issued.\n");
  return 0;
}

}  // namespace plim_host::HandoffOperationFile
