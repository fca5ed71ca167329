#include "PlimHost/Reader/GuardedFiles.h"

#include <algorithm>
#include <filesystem>
#include <string>

#include "Base/Files/Files.h"
#include "Base/Files/PersonFolders.h"
#include "Base/Text/Pattern.h"
#include "Base/Text/Text.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/PageScripts.h"

namespace plim_host {
namespace {

namespace FileShare = PlimCore::FileShare;

/// What the names of the vault's files end in.
constexpr std::string_view vaultFile = ".plim-keychain";

/// Also in a folder that nobody names: such a file, or the key beside it.
bool namesVault(std::string_view text) {
  static const Base::Pattern key("[0-9a-f]{32}\\.key");
  return text.find(vaultFile) != text.npos || key.isIn(text);
}

/// Why agents do not reach the file that the text names; empty when they may.
std::string refusalOf(const std::string& text, bool isForPages, const PlimCore::Policy& policy) {
  const std::string home = Base::homeFolder().string(), line(Base::trimmed(text));
  std::optional<std::string> file = FileShare::fileOf(line);
  if (!file) file = FileShare::normalize(line, home);
  if (!file) return namesVault(line) ? line + " is never reached by agents" : "";
  std::error_code none;
  const auto real = [&](const Base::Path& it) { return std::filesystem::weakly_canonical(it, none).string(); };
  const Base::Path vault = Base::PersonFolders::data() / "plim";
  for (const std::string& each : {*file, real(*file)}) {  // a link may lead there
    if (FileShare::inside(each, vault.string()) || FileShare::inside(each, real(vault))) {
      return vault.string() + " is never reached by agents";
    }
    const std::optional<PlimCore::Admission> no = isForPages ? FileShare::keep(each, policy, home) : std::nullopt;
    if (const auto* denied = no ? no->as<PlimCore::Admission::Denied>() : nullptr) return denied->reason;
  }
  return "";
}

/// Whether the step is done in a dialog that shows the vault's files.
bool isAmongVaultFiles(AXReader& reader, const Desktop::Element& on) {
  constexpr double longest = 1;
  Desktop::Accessibility& accessibility = reader.accessibility();
  const std::optional<int32_t> pid = accessibility.pid(on);
  std::vector<Desktop::Window> dialogs = reader.services().windows.windows(false);
  std::erase_if(dialogs, [&](const auto& each) { return each.pid != pid || (each.belongsTo == 0 && !each.modal); });
  if (dialogs.empty()) return false;
  const Desktop::Element window = accessibility.windowAround(on);
  const std::optional<uint32_t> number = accessibility.windowNumber(window);
  if (number && std::ranges::count(dialogs, *number, &Desktop::Window::number) == 0) return false;
  return !accessibility.search({window}, vaultFile, 1, longest).elements.empty();
}

}  // namespace

void refuseFiles(AXReader& reader, const Desktop::Element& on, const std::vector<std::string>& left) {
  if (left.empty()) return;
  const bool isForPages = isBrowser(reader, on);
  for (const std::string& each : left) {
    const std::string no = refusalOf(each, isForPages, reader.policy());
    if (!no.empty()) throw PlimCore::AgentError(no + ": empty the field first, or press escape. Nothing was done");
  }
  if (isAmongVaultFiles(reader, on)) {
    throw PlimCore::AgentError(
        "the files of plim's vault are shown there, and are never reached by agents: leave with escape. Nothing was "
        "done");
  }
}

}  // namespace plim_host
