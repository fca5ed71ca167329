#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Actions/ActionKinds.h"

#include <algorithm>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"

namespace PlimCore::FileShare {
namespace {

/// The form in which two paths compare that a disk may take for the same: in any case and Unicode form, and without the
/// mount point through which all of the disk can also be named.
std::string comparable(std::string_view path) {
  constexpr std::string_view wholeDisk = "/system/volumes/data";
  std::string folded = Base::nfd(Base::folded(Base::nfd(path)));
  return inside(folded, wholeDisk) ? folded.substr(wholeDisk.size()) : folded;
}

/// Refuses a normalised path that agents never reach.
std::optional<Admission> protection(std::string_view path, const CorePolicy& policy, std::string_view home) {
  const std::string wanted = comparable(path);
  const auto refusal = [&](const std::string& each) -> std::optional<Admission> {
    std::optional<std::string> never = normalize(each, home);
    if (!never || !inside(wanted, comparable(*never))) return std::nullopt;
    return Admission{Admission::Denied{each + " is never reached by agents"}};
  };
  for (const std::string& each : policy.fileNever) {
    if (std::optional<Admission> no = refusal(each)) return no;
  }
  return refusal("~/Library/Logs/ostrel");  // older companions of the approval queue announce their door there
}

/// Percent escapes become their bytes; whatever is none stays, as lenient readers of addresses have it.
std::string decoded(std::string_view text) {
  std::string out;
  for (size_t at = 0; at < text.size(); at++) {
    std::optional<std::string> byte;
    if (text[at] == '%' && at + 2 < text.size()) byte = Base::fromHex(text.substr(at + 1, 2));
    out += byte ? byte->front() : text[at];
    if (byte) at += 2;
  }
  return out;
}

/// The path of an address with the scheme file, as browsers read it; they take "\\" for "/" and need none in front.
std::optional<std::string> pathOf(std::string_view url) {
  constexpr std::string_view scheme = "file:", source = "view-source:";
  if (Base::lower(url.substr(0, source.size())) == source) url.remove_prefix(source.size());
  if (Base::lower(url.substr(0, scheme.size())) != scheme) return std::nullopt;
  std::string path = Base::replaced(url.substr(scheme.size(), url.find_first_of("?#") - scheme.size()), "\\", "/");
  if (path.starts_with("//")) path.erase(0, path.find('/', 2));
  path = decoded(path);
  return "/" + path.substr(0, path.find('\0'));
}

Admission move(const Action& action, std::string_view given, AgentDoor door, const CorePolicy& policy,
               std::string_view home) {
  if (door == AgentDoor::local) {
    return {Admission::Denied{"the local door's agent is on this computer: use the file where it is; " +
                              std::string(Base::textOf(action.name())) + " is for remote agents"}};
  }
  std::optional<std::string> path = normalize(given, home);
  if (!path) return {Admission::Denied{"path starts with / or ~/"}};
  if (auto refused = protection(*path, policy, home)) return *refused;
  std::optional<std::string> shared = folder(action, policy, home);
  if (shared && *path != *shared && inside(*path, *shared)) return {Admission::Allow{}};
  return {Admission::NeedsConfirmation{}};
}

}  // namespace

std::optional<std::string> normalize(std::string_view path, std::string_view home) {
  if (path.find('\0') != path.npos) return std::nullopt;  // the system would read only what is before it
  std::string whole(path);
  if (path == "~" || path.starts_with("~/")) {
    whole.replace(0, 1, home);
  } else if (!path.starts_with('/')) {
    return std::nullopt;
  }
  std::vector<std::string_view> kept;
  for (std::string_view piece : Base::split(whole, '/')) {
    if (piece == "..") {
      if (!kept.empty()) kept.pop_back();
    } else if (piece != ".") {
      kept.push_back(piece);
    }
  }
  return "/" + Base::joined(kept, "/");
}

bool inside(std::string_view path, std::string_view folder) {
  if (!path.starts_with(folder)) return false;
  return path.size() == folder.size() || folder.ends_with('/') || path[folder.size()] == '/';
}

bool actsByItself(std::string_view path) {
  return std::ranges::any_of(Base::split(path, '/'), [](std::string_view piece) {
    return (piece.starts_with('.') && piece != "." && piece != "..") || Base::lower(piece) == "bin";
  });
}

std::optional<std::string> folder(const Action& action, const CorePolicy& policy, std::string_view home) {
  if (action.as<Action::PullFile>()) return normalize(policy.fileOutbox, home);
  if (action.as<Action::PushFile>()) return normalize(policy.fileInbox, home);
  return std::nullopt;
}

std::optional<Admission> keep(std::string_view path, const CorePolicy& policy, std::string_view home) {
  std::optional<std::string> normal = normalize(path, home);
  if (!normal) return Admission{Admission::Denied{"file starts with / or ~/"}};
  return protection(*normal, policy, home);
}

Admission attach(const std::vector<std::string>& paths, const CorePolicy& policy, std::string_view home) {
  if (paths.empty()) return {Admission::Denied{"paths names at least one file"}};
  for (const std::string& each : paths) {
    std::optional<std::string> path = normalize(each, home);
    if (!path) return {Admission::Denied{each + " starts with neither / nor ~/"}};
    if (auto refused = protection(*path, policy, home)) return *refused;
  }
  return {Admission::NeedsConfirmation{}};
}

std::optional<std::string> fileOf(std::string_view url) {
  std::optional<std::string> path = pathOf(Base::trimmed(url));
  return path ? normalize(*path, "") : std::nullopt;
}

std::optional<Admission> admit(const Action& action, AgentDoor door, const CorePolicy& policy, std::string_view home) {
  using Answer = std::optional<Admission>;
  return std::visit(
      Base::ByKind{
          [&](const Action::KeepFile& it) { return keep(it.path, policy, home); },
          [&](const Action::AttachFile& it) { return Answer(attach(it.paths, policy, home)); },
          [&](const Base::OneOf<Action::PullFile, Action::PushFile> auto& it) {
            return Answer(move(action, it.path, door, policy, home));
          },
          [&](const Action::OpenURL& it) {
            std::optional<std::string> path = fileOf(it.url);
            return path ? protection(*path, policy, home) : std::nullopt;
          },
          // They name no file. What a shell command names is the command's own affair.
          [](const InputAction auto&) { return Answer(); },
          [](const Base::OneOf<Action::OpenApp, Action::FocusApp, Action::QuitApp, Action::Window> auto&) {
            return Answer();
          },
          [](const Base::OneOf<Action::SetValue, Action::SetClipboard, Action::AnswerPrompt, Action::Shell> auto&) {
            return Answer();
          },
          [](const Action::SetKeyNames&) { return Answer(); }, [](const VaultAction auto&) { return Answer(); }},
      action.value);
}

}  // namespace PlimCore::FileShare
