#include "plim-host/Loop/NotesRead.h"

#include "System/Crypto/Digest.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/VaultCheck.h"

namespace plim_host {

std::string NotesRead::beside(const std::string& note, const std::string& name) { return note + "\n" + name; }

void NotesRead::add(const std::string& name, const std::string& text) {
  Base::Monitor::Hold hold(monitor_);
  std::erase_if(digests_, [&](const auto& each) { return each.first.starts_with(beside(name, "")); });
  digests_[name] = System::sha256(text);
}

bool NotesRead::has(const std::string& name, const std::string& text) const {
  Base::Monitor::Hold hold(monitor_);
  const auto found = digests_.find(name);
  return found != digests_.end() && found->second == System::sha256(text);
}

bool NotesRead::knows(const std::string& name) const {
  Base::Monitor::Hold hold(monitor_);
  return digests_.contains(name);
}

std::shared_ptr<NotesRead> notesRead(Host& host, uint64_t link) {
  const Client* client = host.client(link);
  if (!client) return std::make_shared<NotesRead>();
  auto& read = host.vaultShown.notes[client->key.value_or(client->name)];
  if (!read) read = std::make_shared<NotesRead>();
  return read;
}

}  // namespace plim_host
