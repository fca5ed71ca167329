#include "PlimHost/Keys/AgentKeyFile.h"

#include <algorithm>
#include <cerrno>

#include "Base/Text/Text.h"
#include "Base/Time/LocalDate.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Keys/BookCommand.h"
#include "PlimHost/Log/Log.h"
#include "PlimMCP/Keys/ShelfRoles.h"

namespace plim_host {

using PlimMCP::AgentKeys::Key;

std::vector<Key> AgentKeyFile::load() {
  std::vector<Key> keys = RecordFile::load();
  PlimMCP::AgentKeys::sayReachWon(keys, log_);
  return keys;
}

std::vector<Key> AgentKeyFile::readChecked() {
  std::optional<std::vector<Key>> keys = file.read();
  if (!keys) throw Base::FileError("there is no such file", file.path(), ENOENT);
  return std::move(*keys);
}

void AgentKeyFile::changeChecked(bool createIfMissing, const std::function<void(std::vector<Key>&)>& change) {
  file.changeFrom([&] { return createIfMissing ? file.read().value_or(std::vector<Key>()) : readChecked(); }, change);
}

void AgentKeyFile::withKeys(const std::function<void(const std::vector<Key>&)>& body) {
  const Base::FileLock held = file.lock();
  body(readChecked());
}

void AgentKeyFile::cutOff(const std::string& id) {
  changeChecked(false,
                [&](std::vector<Key>& keys) { std::erase_if(keys, [&](const Key& each) { return each.id == id; }); });
}

void AgentKeyFile::step(const std::string& id, const PlimMCP::AgentKeys::Step& step) {
  changeChecked(false, [&](std::vector<Key>& keys) {
    const auto key = std::ranges::find(keys, id, &Key::id);
    if (key != keys.end()) *key = PlimMCP::ShelfRoles::stepping(*key, step);
  });
}

constexpr std::string_view names = "names", shelf = "shelf.", item = "item.";

std::vector<std::string> AgentKeyFile::thingsIn(const PlimMCP::AgentKeys::Reach& reach) {
  std::vector<std::string> all;
  if (reach.names) all.emplace_back(names);
  for (const std::string& each : reach.collections) all.push_back(std::string(shelf) + each);
  for (const std::string& each : reach.items) all.push_back(std::string(item) + each);
  return all;
}

std::optional<PlimMCP::AgentKeys::Step> AgentKeyFile::stepOf(std::string_view thing, bool on) {
  using PlimMCP::AgentKeys::Step;
  if (thing == names) return Step::names(on);
  if (thing.starts_with(shelf)) return Step::shelf(std::string(thing.substr(shelf.size())), on);
  if (thing.starts_with(item)) return Step::item(std::string(thing.substr(item.size())), on);
  return std::nullopt;
}

namespace {

std::string reachOf(const PlimMCP::AgentKeys::Reach& reach) {
  std::vector<std::string> parts;
  if (!reach.collections.empty()) parts.push_back("collections: " + Base::joined(reach.collections, ", "));
  if (!reach.items.empty()) parts.push_back("items: " + Base::joined(reach.items, ", "));
  if (reach.names) parts.push_back("every name");
  return parts.empty() ? "nothing" : Base::joined(parts, "; ");
}

}  // namespace

int AgentKeyFile::command(const std::vector<std::string>& arguments) {
  static constexpr BookCommand words = {
      .word = "agent-keys",
      .one = "agent key",
      .none = "No agent has a key. An agent gets one when you approve its card (POST /agent-keys on the local door).",
      .unknown = "No agent key is called ",
      .refused = ". A running plim-host refuses them from the next request."};
  AgentKeyFile keys(PlimCore::PlimFolder::path(), logLine);
  return words.run<Key>(arguments, keys, [](const Key& key) {
    return key.id + "  " + key.agent + "  made " + Base::localText({key.made}) + ", " + reachOf(key.reach);
  });
}

}  // namespace plim_host
