#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Actions/Admission.h"
#include "PlimCore/Settings/CorePolicy.h"

/// Which files agents may move, keep and attach. It works on the texts of paths and never touches a disk; `home` is the
/// person's home folder.
namespace PlimCore::FileShare {

/// The path from the root, without ".", ".." and needless slashes. Missing when it starts with neither "/" nor "~/", or
/// holds a null character.
std::optional<std::string> normalize(std::string_view path, std::string_view home);

/// Whether the path is the folder or lies beneath it; both are normalised.
bool inside(std::string_view path, std::string_view folder);

/// The normalised path of the file that an address shows; missing for all that are no file's.
std::optional<std::string> fileOf(std::string_view url);

/// Whether programs may run or obey a file there without the person opening it: shells, the login and much else read
/// theirs from hidden places.
bool actsByItself(std::string_view path);

/// The folder whose files that action moves without asking, normalised.
std::optional<std::string> folder(const Action& action, const CorePolicy& policy, std::string_view home);

/// Missing when these rules have nothing against it.
std::optional<Admission> keep(std::string_view path, const CorePolicy& policy, std::string_view home);
Admission attach(const std::vector<std::string>& paths, const CorePolicy& policy, std::string_view home);
std::optional<Admission> admit(const Action& action, AgentDoor door, const CorePolicy& policy, std::string_view home);

}  // namespace PlimCore::FileShare
