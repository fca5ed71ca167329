#include "PlimHost/Service/HostService.h"

#include <algorithm>

#include "Base/Files/Files.h"
#include "Base/Text/Text.h"

namespace plim_host::HostService {

bool isInApp(std::string_view path) {
  const std::vector<std::string_view> parts = Base::split(path, '/');
  const size_t count = parts.size();
  return count >= 4 && parts[count - 2] == "MacOS" && parts[count - 3] == "Contents" &&
         parts[count - 4].ends_with(".app");
}

bool isMovedAside(std::string_view path) {
  constexpr std::string_view passing[] = {"/Volumes/", "/media/", "/run/media/"};
  return path.find("/AppTranslocation/") != std::string_view::npos ||
         path.find("/Downloads/") != std::string_view::npos ||
         std::ranges::any_of(passing, [&](std::string_view place) { return path.starts_with(place); });
}

bool opensSetup(const std::vector<std::string>& arguments, const std::optional<std::string>& executable,
                const std::optional<std::string>& serviceName) {
  return arguments.empty() && executable && isInApp(*executable) && serviceName != label;
}

std::vector<std::string> arguments(std::vector<std::string> arguments, const std::string& folder) {
  if (std::ranges::find(arguments, "--identity") == arguments.end()) {
    arguments.insert(arguments.end(), {"--identity", "plim-spike.p12"});
  }
  const auto value = std::next(std::ranges::find(arguments, "--identity"));
  if (value != arguments.end() && !value->starts_with("/")) {
    *value = (Base::Path(folder) / *value).lexically_normal();
  }
  return arguments;
}

Base::JSON propertyList(const Agent& agent) {
  Base::JSON::Array words = {agent.executable};
  words.insert(words.end(), agent.arguments.begin(), agent.arguments.end());
  return {{"Label", label},
          {"MachServices", Base::JSON{{fillLine, true}}},
          {"ProgramArguments", std::move(words)},
          {"RunAtLoad", true},
          {"KeepAlive", true},
          {"ProcessType", "Interactive"},
          {"WorkingDirectory", agent.folder},
          {"StandardOutPath", agent.log},
          {"StandardErrorPath", agent.log}};
}

bool isStale(const Base::JSON& propertyList) {
  const Base::JSON* services = propertyList["MachServices"];
  return !services || !(*services)[fillLine];
}

bool holdsFillLine(std::string_view print) {
  return print.find("\"" + std::string(fillLine) + "\"") != std::string_view::npos;
}

Status status(std::string_view print) {
  Status status;
  for (std::string_view line : Base::lines(print)) {
    line = Base::trimmedBlanks(line);
    if (!status.state && line.starts_with("state = ")) status.state = line.substr(8);
    if (!status.pid && line.starts_with("pid = ")) status.pid = Base::wholeNumber(line.substr(6));
  }
  return status;
}

}  // namespace plim_host::HostService
