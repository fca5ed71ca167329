#include "PlimCore/Vault/SwitchStore.h"

#include <algorithm>

#include "Base/Random.h"
#include "Base/Threads/Task.h"

namespace PlimCore {
namespace {

void goOn() {
  if (Base::currentStop().stop_requested()) throw SwitchStore::MoveStopped();
}

}  // namespace

/// The items that a move takes along.
struct SwitchStore::Copy {
  Copy(SecretStore& from, SecretStore& to) : from(from), to(to) {
    for (const KeptSecret& each : to.items()) own.insert(each.name());
  }

  void all() { take(storedItems(from)); }
  /// Does once more what was written after `all` had read it.
  void again(const std::set<std::string>& names) {
    if (names.empty()) return;
    std::vector<StoredItem> written = storedItems(from);
    std::erase_if(written, [&](const StoredItem& each) { return !names.contains(each.item.name); });
    std::set<std::string> gone = names;
    for (const StoredItem& each : written) gone.erase(each.item.name);
    take(std::move(written));
    for (const std::string& each : gone) {
      if (taken.erase(each) != 0) to.remove(each);
    }
  }

  SecretStore &from, &to;
  std::set<std::string> own;    // of the new place
  std::set<std::string> taken;  // there by now

 private:
  /// In one step, since a place may be far away.
  void take(std::vector<StoredItem> items) {
    std::erase_if(items, [&](const StoredItem& each) { return own.contains(each.item.name); });
    goOn();
    to.keepAll(items);
    for (const StoredItem& each : items) taken.insert(each.item.name);
  }
};

SwitchStore::SelectionError::SelectionError(Kind kind)
    : std::runtime_error(kind == Kind::moving ? "the vault is moving" : "the vault has moved"), kind(kind) {}

SwitchStore::SwitchStore(std::vector<Place> places, std::string_view start)
    : places_(std::move(places)), selectionID_(Base::randomUUID()) {
  const auto found = std::ranges::find(places_, start, &Place::id);
  if (found != places_.end()) now_ = static_cast<size_t>(found - places_.begin());
}

const SwitchStore::Place& SwitchStore::current() const {
  std::lock_guard hold(mutex_);
  return places_[now_];
}

SwitchStore::Selection SwitchStore::selection() const {
  std::lock_guard hold(mutex_);
  if (moving_) throw SelectionError(SelectionError::Kind::moving);
  return {places_[now_], selectionID_};
}

void SwitchStore::withSelection(const Selection& selection, const std::function<void(const Place&)>& step) const {
  std::lock_guard hold(mutex_);
  if (moving_ || selection.id != selectionID_) throw SelectionError(SelectionError::Kind::changed);
  step(places_[now_]);
}

void SwitchStore::writeInto(const Selection& selection, const std::function<void(const Place&)>& step) const {
  withSelection(selection, step);
  if (wrote_) wrote_();
}

int64_t SwitchStore::move(std::string_view id, bool copying, const std::function<void()>& note) {
  const auto found = std::ranges::find(places_, id, &Place::id);
  if (found == places_.end()) return 0;
  const auto next = static_cast<size_t>(found - places_.begin());
  SecretStore* from;
  {
    std::lock_guard hold(mutex_);
    if (moving_) throw SelectionError(SelectionError::Kind::moving);
    if (next == now_) return 0;
    moving_ = true;
    selectionID_ = Base::randomUUID();
    written_.clear();
    from = places_[now_].store.get();
  }
  try {
    std::unique_lock(writes_).unlock();  // what was being written when the move began is there by now
    goOn();
    Copy copy(*from, *found->store);
    if (copying) copy.all();
    const auto change = changing();  // what somebody read in the old place is not written into the new one
    std::unique_lock alone(writes_);
    std::unique_lock hold(mutex_);
    const std::set<std::string> written = copying ? written_ : std::set<std::string>();
    hold.unlock();
    copy.again(written);
    goOn();
    if (note) note();
    hold.lock();
    now_ = next;
    moving_ = false;
    return static_cast<int64_t>(copy.taken.size());
  } catch (...) {
    std::lock_guard hold(mutex_);
    moving_ = false;
    throw;
  }
}

void SwitchStore::write(const std::vector<std::string>& names, const std::function<void(SecretStore&)>& step) {
  std::shared_lock share(writes_);
  std::unique_lock hold(mutex_);
  if (moving_) written_.insert(names.begin(), names.end());
  SecretStore& store = *places_[now_].store;
  hold.unlock();
  step(store);
  if (wrote_) wrote_();
}

void SwitchStore::keep(const std::string& value, const VaultItem& item) {
  write({item.name}, [&](SecretStore& store) { store.keep(value, item); });
}

void SwitchStore::describe(const VaultItem& item) {
  write({item.name}, [&](SecretStore& store) { store.describe(item); });
}

void SwitchStore::rename(const std::string& old, const VaultItem& item) {
  write({old, item.name}, [&](SecretStore& store) { store.rename(old, item); });
}

void SwitchStore::keepAll(const std::vector<StoredItem>& items) {
  std::vector<std::string> names;
  for (const StoredItem& each : items) names.push_back(each.item.name);
  write(names, [&](SecretStore& store) { store.keepAll(items); });
}

void SwitchStore::remove(const std::string& name) {
  write({name}, [&](SecretStore& store) { store.remove(name); });
}

std::vector<std::string> removableCopies(const std::vector<StoredItem>& here,
                                         const std::vector<std::vector<StoredItem>>& elsewhere) {
  std::vector<std::string> names;
  for (const StoredItem& each : here) {
    const bool isElsewhere = std::ranges::any_of(elsewhere, [&](const std::vector<StoredItem>& there) {
      // Where a name is there twice, the later one counts.
      auto found = std::find_if(there.rbegin(), there.rend(),
                                [&](const StoredItem& other) { return other.item.name == each.item.name; });
      return found != there.rend() && *found == each;
    });
    if (isElsewhere) names.push_back(each.item.name);
  }
  std::ranges::sort(names);
  return names;
}

std::vector<std::string> differingNames(SecretStore& one, SecretStore& other) {
  const std::map<std::string, std::string> values = one.allValues();
  std::vector<std::string> names;
  for (const auto& [name, value] : other.allValues()) {
    const auto its = values.find(name);
    if (its != values.end() && its->second != value) names.push_back(name);
  }
  return names;
}

}  // namespace PlimCore
