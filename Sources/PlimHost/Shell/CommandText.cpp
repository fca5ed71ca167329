#include "PlimHost/Shell/CommandText.h"

#include <algorithm>

#include "Base/Random.h"

namespace plim_host {
namespace {

/// The system takes 131,072 bytes in one argument.
constexpr size_t longestArgument = 100000;

}  // namespace

CommandText::CommandText(const std::string& command, const Base::Path& folder) {
  bool plain = std::ranges::all_of(command, [](unsigned char c) { return c < 0x80; });
  if (plain && command.size() <= longestArgument) {
    arguments_ = {"-lc", command};
    return;
  }
  Base::Path file = folder / ("plim-shell-" + Base::randomUUID());
  Base::writeFile(file, command);
  file_ = file;
  arguments_ = {"-lc", R"~(eval "$(<"$PLIM_SHELL_COMMAND_FILE")")~"};
  environment_ = {{std::string(pathVariable), file.string()}};
}

CommandText::~CommandText() {
  if (!file_.empty()) Base::removeFile(file_);
}

}  // namespace plim_host
