#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/JSON.h"
#include "PlimWords/Phrase.h"

namespace plim_host {

/// One of plim's own files that say what agents may do, who is let in, who answers for the person, and how the host is
/// started.
struct SettingFile {
  using Bytes = std::optional<std::string>;  ///< none where there is no file
  enum class Secret { none, key, all };      ///< of what stands in it: what is called "key", or everything

  /// What agents or others can do after a change and could not before, the weightiest first.
  std::function<std::vector<PlimWords::Phrase>(const Bytes& before, const Bytes& now)> loosened;
  Secret secret = Secret::none;
  /// Throws what keeps it from being read. Only of those about which the person is told.
  void (*read)() = nullptr;
};

/// All of them, by their names.
const std::map<std::string_view, SettingFile>& settingFiles();

/// Missing when it is no JSON.
std::optional<Base::JSON> parsedSetting(const SettingFile::Bytes& bytes);

}  // namespace plim_host
