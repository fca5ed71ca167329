#include "PlimBrowserEngine/Stops/Downloads.h"

#include <fcntl.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <utility>

#include "Base/Files/NewFile.h"
#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Settings/BrowserPolicy.h"

namespace PlimBrowserEngine {
namespace {

/// Moves a file and never replaces one, also from one disk to another.
void move(const Base::Path& from, const Base::Path& to) {
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return;
  if (errno != EXDEV && errno != EINVAL) throw Base::FileError("cannot write", to, errno);
  std::ifstream source(from, std::ios::binary);
  Base::NewFile target(to);
  std::string piece(1 << 20, '\0');
  while (source.read(piece.data(), static_cast<std::streamsize>(piece.size())) || source.gcount() > 0) {
    target.append(std::string_view(piece).substr(0, static_cast<size_t>(source.gcount())));
  }
  target.keep();
  Base::removeFile(from);
}

void empty(const Base::Path& folder) {
  std::error_code none;
  for (const auto& each : std::filesystem::directory_iterator(folder, none)) Base::removeFile(each.path());
}

}  // namespace

std::string Downloads::breakOf(const Base::JSON& progress) const {
  constexpr double least = 1 << 20;  // bytes: of one whose size nobody knows
  const auto bytes = [&](std::string_view key) {
    const Base::JSON* number = progress[key];
    return number ? number->number().value_or(0) : 0;
  };
  const double missing = std::max(bytes("totalBytes") - bytes("receivedBytes"), least);
  std::error_code none;
  const std::filesystem::space_info room = std::filesystem::space(services_.folder, none);
  return !none && double(room.available) < missing ? "the disk is full" : "it broke off";
}

Downloads::Downloads(Services services) : services_(std::move(services)) { empty(services_.folder); }

Downloads::~Downloads() {
  moves_.end();
  empty(services_.folder);
}

void Downloads::began(const std::string& id) {
  Base::Monitor::Hold hold(monitor_);
  all_[id] = {};
}

void Downloads::event(const Connection::Event& event) {
  if (event.method != "Browser.downloadProgress") return;
  const std::string id = event.params.textAt("guid").value_or(""), state = event.params.textAt("state").value_or("");
  Base::Monitor::Hold hold(monitor_);
  auto found = all_.find(id);
  if (found == all_.end()) return;
  if (state == "completed") {
    found->second.done = true;
    moves_.start([this, id] { moveIfDone(id); });
  } else if (state == "canceled") {
    found->second.broken = breakOf(event.params);
    Base::removeFile(services_.folder / id);
    if (!found->second.to) return;  // whoever saves it is told
    const Download download = found->second;
    all_.erase(found);
    failed(download, download.broken);
    hold.changed();
  }
}

void Downloads::restarted() {
  Base::Monitor::Hold hold(monitor_);
  std::erase_if(all_, [&](const auto& each) {
    const auto& [id, download] = each;
    if (download.done || !download.broken.empty()) return false;
    Base::removeFile(services_.folder / (id + ".crdownload"));
    if (download.to) failed(download, "the browser ended");
    return true;  // whoever saves it later is told
  });
  hold.changed();
}

void Downloads::failed(const Download& download, const std::string& why) {
  services_.note(download.tab, "the download for \"" + download.to->filename().string() + "\" was not saved: " + why);
}

void Downloads::save(const std::string& id, const std::string& suggested, const std::string& tab,
                     const std::string& by) {
  const Base::Path folder = Base::homeFolder() / services_.policy.browserDownloads;
  Base::Monitor::Hold hold(monitor_);
  const std::string name = PlimCore::BlockRule::savedName(suggested, [&](const std::string& name) HOLDING(monitor_) {
    std::error_code none;
    const Base::Path path = folder / name;
    const bool promised = std::ranges::any_of(all_, [&](const auto& each) { return each.second.to == path; });
    return promised || std::filesystem::exists(std::filesystem::symlink_status(path, none));
  });
  auto found = all_.find(id);
  if (found == all_.end() || !found->second.broken.empty()) {
    const std::string why = found == all_.end() ? "it broke off" : found->second.broken;
    all_.erase(id);
    return failed({.to = folder / name, .tab = tab}, why);
  }
  found->second.to = folder / name;
  found->second.tab = tab;
  found->second.by = by;
  if (found->second.done) moves_.start([this, id] { moveIfDone(id); });
  constexpr double patience = 1;  // most files are small
  const Base::Clock& clock = Base::monotonicClock();
  if (hold.wait(clock, clock.now() + patience, [&]() HOLDING(monitor_) { return !all_.contains(id); }) ||
      all_[id].saved)
    return;
  services_.note(
      tab, "downloading to " + (folder / name).string() + " (" + by + "); the tab's next result says when it is saved");
}

void Downloads::moveIfDone(const std::string& id) {
  Download download;
  {
    Base::Monitor::Hold hold(monitor_);
    auto found = all_.find(id);
    if (found == all_.end() || !found->second.done || !found->second.to) return;
    if (std::exchange(found->second.moving, true)) return;
    download = found->second;
  }
  try {
    Base::makeFolders(download.to->parent_path());
    move(services_.folder / id, *download.to);
    services_.log("download saved: " + download.to->string());
    {
      Base::Monitor::Hold hold(monitor_);
      services_.note(download.tab, "download saved to " + download.to->string() + " (" + download.by + ")");
      all_[id].saved = true;
    }
    holdIfKey(download);
  } catch (const std::exception& error) {
    services_.log("download " + id + " not saved to " + download.to->string() + ": " + error.what());
    Base::removeFile(services_.folder / id);
    failed(download, error.what());
  }
  Base::Monitor::Hold hold(monitor_);
  all_.erase(id);  // until then nothing else gets its name
  hold.changed();
}

void Downloads::holdIfKey(const Download& download) {
  std::error_code none;
  const uintmax_t size = std::filesystem::file_size(*download.to, none);
  if (none || size > static_cast<uintmax_t>(services_.policy.vaultFileMaxBytes)) return;
  const std::optional<std::string> text = Base::readFile(*download.to);
  const std::optional<std::string> held = text ? services_.holdKey(*text) : std::nullopt;
  if (!held) return;
  const std::string name = download.to->filename().string();
  services_.log("the private key " + name + " is held as " + *held);
  services_.note(download.tab, "\"" + name + "\" is a private key, which you are never shown: plim holds it as " +
                                   *held + ", and keep_secret with that as secret puts it into the vault");
}

void Downloads::drop(const std::string& id) {
  Base::Monitor::Hold hold(monitor_);
  all_.erase(id);
  hold.changed();
  Base::removeFile(services_.folder / id);
}

}  // namespace PlimBrowserEngine
