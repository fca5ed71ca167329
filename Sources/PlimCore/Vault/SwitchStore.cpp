#include "PlimCore/Vault/SwitchStore.h"

#include <algorithm>

#include "Base/Random.h"
#include "Base/Threads/Task.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimCore {
namespace {

void goOn() {
  if (Base::currentStop().stop_requested()) throw SwitchStore::MoveStopped();
}

}  // namespace

BASE_FIELDS(LeftItem) {
  field("digests", it.digests);
  field("removed", it.removed);
  field("again", it.again);
}

/// Brings the items of one place into another.
class SwitchStore::Bringing {
 public:
  Bringing(SwitchStore& vault, const Place& from, const Place& to, const Copy* copy)
      : vault_(vault),
        from_(from),
        to_(to),
        source_(copy ? copy->items : *from.store),
        isEarlier_(copy && copy->isEarlier) {}

  void all() { bring({}); }
  /// Does once more what was written after `all` had read it.
  void again(const std::set<std::string>& names) {
    if (!names.empty()) bring(names);
  }
  /// The old place holds copies of what lies in the new one.
  void leave() {
    Base::Monitor::Hold hold(vault_.noting_);
    std::map<std::string, MoveNotes::Left> places = notes().load();
    MoveNotes::Left left;
    for (const auto& [name, its] : mine_) {
      // An earlier state is no copy: its names stay as they are.
      if (!isEarlier_ || !beside_.contains(name)) left[name] = {{notes().digest(its)}};
    }
    for (const auto& [name, its] : stayed_) left[name] = {{notes().digest(its)}};
    places[from_.id] = std::move(left);
    notes().save(places);
  }
  /// The vault lies in the new place, which holds no copies from now on.
  void arrive() {
    try {
      Base::Monitor::Hold hold(vault_.noting_);
      std::map<std::string, MoveNotes::Left> places = notes().load();
      if (places.erase(to_.id) > 0) notes().save(places);
    } catch (const std::exception&) {  // they are written anew when the vault leaves it
    }
  }

  Moved moved() const {
    return {int64_t(did_.brought.size()),
            {did_.merged.begin(), did_.merged.end()},
            {did_.renamed.begin(), did_.renamed.end()},
            {did_.again.begin(), did_.again.end()}};
  }

 private:
  using Items = std::map<std::string, StoredItem>;

  MoveNotes& notes() const { return *vault_.services_.notes; }

  /// Those of the names, or all without any.
  static Items itemsOf(SecretStore& store, const std::set<std::string>& names) {
    Items items;
    for (StoredItem& each : storedItems(store)) {
      if (names.empty() || names.contains(each.item.name)) items.insert_or_assign(each.item.name, std::move(each));
    }
    return items;
  }

  void bring(const std::set<std::string>& names) {
    const Items mine = itemsOf(source_, names);
    for (const std::string& each : names) mine_.erase(each);
    for (const auto& [name, its] : mine) mine_.insert_or_assign(name, its);
    // What another device writes there first is settled anew.
    to_.store->doAsOne([&, before = did_](SecretStore& place) {
      did_ = before;
      settleAll(mine, names, place);
    });
  }

  void settleAll(const Items& mine, const std::set<std::string>& names, SecretStore& place) {
    const Items theirs = itemsOf(place, {});
    left_ = notesOf(to_);
    const MoveNotes::Left copies = notesOf(from_);
    // Else it may be another vault, in which nobody removed anything.
    const bool isKnownPlace = !isEarlier_ && std::ranges::any_of(mine, [&](const auto& each) {
      const auto there = theirs.find(each.first);
      return there != theirs.end() && there->second == each.second;
    });
    keeping_.clear();
    forgetting_.clear();
    for (const auto& [name, its] : mine) {
      const auto there = theirs.find(name);
      const auto left = left_.find(name);
      if (there == theirs.end()
              ? isKnownPlace && (isIn(left_, its) || isIn(copies, its))
              : left != left_.end() && left->second.again.value_or(false)) {  // with a move that failed at its end
        did_.again.insert(name);
      }
      if (there == theirs.end() || isAsLeft(there->second)) {
        copy(its);
      } else if (there->second != its) {
        settle(its, there->second, theirs);
      }
    }
    const bool isOneVault = std::ranges::any_of(
        theirs, [&](const auto& each) { return mine.contains(each.first) && isAsLeft(each.second); });
    for (const auto& [name, its] : theirs) {
      // Whatever was written during the move and is gone was removed.
      if (!names.empty() && !names.contains(name)) continue;
      if (mine.contains(name) || !isAsLeft(its)) continue;
      if (left_.at(name).removed || !names.empty()) {
        forgetting_.push_back(name);
      } else if (isOneVault) {  // another device removed it: the person is told, here and when it goes back
        did_.again.insert(name);
        stayed_.insert_or_assign(name, its);
      }
    }
    write(place);
  }

  MoveNotes::Left notesOf(const Place& place) const {
    Base::Monitor::Hold hold(vault_.noting_);
    return notes().load()[place.id];
  }
  bool isIn(const MoveNotes::Left& all, const StoredItem& item) const {
    const auto left = all.find(item.item.name);
    return left != all.end() &&
           std::ranges::find(left->second.digests, notes().digest(item)) != left->second.digests.end();
  }
  bool isAsLeft(const StoredItem& item) const { return !isEarlier_ && isIn(left_, item); }

  void copy(const StoredItem& item) {
    keeping_.push_back(item);
    did_.brought.insert(item.item.name);
  }

  /// Both places hold something of their own under the name.
  void settle(const StoredItem& mine, const StoredItem& theirs, const Items& all) {
    const std::string& name = mine.item.name;
    const VaultValue here = VaultValue::of(mine.value), there = VaultValue::of(theirs.value);
    const bool isLogin = mine.item.kind.login() && theirs.item.kind.login() && !here.hasOtherCodes(there);
    if (!isLogin && !(mine.item.kind.isValue() && theirs.item.kind.isValue())) return keepBeside(mine, all);
    // What is still as the vault left it there was changed there alone, whatever the clocks say. Without a time the
    // vault in use counts; an earlier state of it does not.
    const bool isTheirs = isEarlier_
                              ? there.changed.value_or(0) >= here.changed.value_or(0)
                              : isIn(left_, mine) || (there.changed && *there.changed > here.changed.value_or(0));
    std::optional<StoredItem> found =
        isTheirs ? vault_.services_.merged(theirs, mine) : vault_.services_.merged(mine, theirs);
    if (!found) return keepBeside(mine, all);
    StoredItem one = *std::move(found);
    if (isLogin && here.named != there.named) {
      VaultValue value = VaultValue::of(one.value);
      value.named = std::max(here.named, there.named);
      one.value = value.stored();
      one.item.kind = (here.named > there.named ? mine : theirs).item.kind;
    }
    if (here.main != there.main) did_.merged.insert(name);
    if (one != theirs) keeping_.push_back(one);
  }

  /// Under another name, as the new place holds something else under its own.
  void keepBeside(const StoredItem& mine, const Items& all) {
    const std::string& name = mine.item.name;
    beside_.insert(name);
    StoredItem renamed = mine;
    for (int number = 2; all.contains(renamed.item.name) || mine_.contains(renamed.item.name); number++) {
      renamed.item.name = name + "-" + std::to_string(number);
    }
    // It came before, with a move that failed.
    for (const auto& [other, its] : all) {
      if (other.starts_with(name + "-") && its.value == mine.value && its.item.kind == mine.item.kind) return;
    }
    did_.renamed.insert(renamed.item.name);
    keeping_.push_back(renamed);
  }

  /// In as few steps as can be, since a place may be far away.
  void write(SecretStore& place) {
    goOn();
    if (!keeping_.empty()) {
      noteCopies();
      place.keepAll(keeping_);
    }
    for (const std::string& each : forgetting_) place.remove(each);
  }
  /// Before the first is there: the answer to a write that went well may be lost.
  void noteCopies() {
    Base::Monitor::Hold hold(vault_.noting_);
    std::map<std::string, MoveNotes::Left> places = notes().load();
    for (const StoredItem& each : keeping_) {
      if (!did_.brought.contains(each.item.name)) continue;  // it holds something of the place's own
      LeftItem& left = places[to_.id][each.item.name];
      left.removed = false;
      if (did_.again.contains(each.item.name)) left.again = true;
      const std::string digest = notes().digest(each);
      if (std::ranges::find(left.digests, digest) != left.digests.end()) continue;
      if (left.digests.size() > 1) left.digests.erase(left.digests.begin());
      left.digests.push_back(digest);
    }
    notes().save(places);
  }

  SwitchStore& vault_;
  const Place &from_, &to_;
  SecretStore& source_;
  const bool isEarlier_;
  Items mine_;  // all of the old place
  struct {
    std::set<std::string> brought, merged, renamed, again;
  } did_;                         // by names
  std::set<std::string> beside_;  // those whose name is another item's in the new place
  Items stayed_;                  // copies in the new place of what was removed from the old one
  MoveNotes::Left left_;
  std::vector<StoredItem> keeping_;      // the next to write
  std::vector<std::string> forgetting_;  // the next to remove
};

SwitchStore::SelectionError::SelectionError(Kind kind)
    : std::runtime_error(kind == Kind::moving ? "the vault is moving" : "the vault has moved"), kind(kind) {}

SwitchStore::SwitchStore(std::vector<Place> places, std::string_view start, Services services)
    : places_(std::move(places)), services_(std::move(services)), selectionID_(Base::randomUUID()) {
  const auto found = std::ranges::find(places_, start, &Place::id);
  if (found != places_.end()) now_ = static_cast<size_t>(found - places_.begin());
}

const SwitchStore::Place& SwitchStore::current() const {
  Base::Monitor::Hold hold(monitor_);
  return places_[now_];
}

SwitchStore::Selection SwitchStore::selection() const {
  Base::Monitor::Hold hold(monitor_);
  if (moving_) throw SelectionError(SelectionError::Kind::moving);
  return {places_[now_], selectionID_};
}

void SwitchStore::withSelection(const Selection& selection, const std::function<void(const Place&)>& step) const {
  std::shared_lock share(writes_);
  const Place* place = nullptr;
  {
    Base::Monitor::Hold hold(monitor_);
    if (moving_ || selection.id != selectionID_) throw SelectionError(SelectionError::Kind::changed);
    place = &places_[now_];
  }
  step(*place);
}

void SwitchStore::writeInto(const Selection& selection, const std::function<void(const Place&)>& step) const {
  withSelection(selection, step);
  if (wrote_) wrote_();
}

SwitchStore::Moved SwitchStore::move(std::string_view id, bool copying, const std::function<void()>& note,
                                     const Copy* copy) {
  const auto found = std::ranges::find(places_, id, &Place::id);
  if (found == places_.end()) return {};
  const auto next = static_cast<size_t>(found - places_.begin());
  const Place* from;
  {
    Base::Monitor::Hold hold(monitor_);
    if (moving_) throw SelectionError(SelectionError::Kind::moving);
    if (next == now_) return {};
    moving_ = true;
    selectionID_ = Base::randomUUID();
    written_.clear();
    from = &places_[now_];
  }
  try {
    std::unique_lock(writes_).unlock();  // what was being written when the move began is there by now
    goOn();
    if (!copying) found->store->items();  // a place that does not answer is no place to go to
    Bringing bringing(*this, *from, *found, copy);
    if (copying) bringing.all();
    std::unique_lock alone(writes_);
    if (copying) {
      if (!copy) bringing.again(written());
      bringing.leave();
    }
    goOn();
    if (note) note();
    if (copying) bringing.arrive();
    Base::Monitor::Hold hold(monitor_);
    now_ = next;
    moving_ = false;
    return bringing.moved();
  } catch (...) {
    Base::Monitor::Hold hold(monitor_);
    moving_ = false;
    throw;
  }
}

/// The copies in other places go with the next move.
void SwitchStore::noteRemoved(const std::string& name) {
  Base::Monitor::Hold hold(noting_);
  std::map<std::string, MoveNotes::Left> places = services_.notes->load();
  bool isNew = false;
  for (auto& [place, left] : places) {
    const auto found = left.find(name);
    if (found != left.end()) isNew = !std::exchange(found->second.removed, true) || isNew;
  }
  if (isNew) services_.notes->save(places);
}

void SwitchStore::noteWritten(const std::vector<std::string>& names) {
  Base::Monitor::Hold hold(monitor_);
  if (moving_) written_.insert(names.begin(), names.end());
}

std::set<std::string> SwitchStore::written() const {
  Base::Monitor::Hold hold(monitor_);
  return written_;
}

/// The place in use while it is written to; a move learns what was.
class SwitchStore::Writing : public WritingOn {
 public:
  Writing(SecretStore::Writing& place, SwitchStore& vault, bool& wrote)
      : WritingOn(place), vault_(vault), wrote_(wrote) {}

  void doKeep(const std::vector<StoredItem>& items) override {
    std::vector<std::string> names;
    for (const StoredItem& each : items) names.push_back(each.item.name);
    write(names, [&] { inner_.doKeep(items); });
  }
  void doDescribe(const VaultItem& item) override {
    write({item.name}, [&] { inner_.doDescribe(item); });
  }
  void doRename(const std::string& old, const VaultItem& item) override {
    write({old, item.name}, [&] { inner_.doRename(old, item); });
    if (old != item.name) vault_.noteRemoved(old);
  }
  void doRemove(const std::string& name) override {
    vault_.noteRemoved(name);
    write({name}, [&] { inner_.doRemove(name); });
  }

 private:
  void write(const std::vector<std::string>& names, const std::function<void()>& step) {
    vault_.noteWritten(names);
    step();
    wrote_ = true;
  }

  SwitchStore& vault_;
  bool& wrote_;
};

/// The vault stays where it is meanwhile.
void SwitchStore::doAsOne(const Steps& steps) {
  std::shared_lock share(writes_);
  bool wrote = false;
  const auto tell = [&] {
    if (wrote && wrote_) wrote_();
  };
  try {
    current().store->doAsOne([&](SecretStore::Writing& place) {
      Writing writing(place, *this, wrote);
      steps(writing);
    });
  } catch (...) {
    tell();  // some of it may be there
    throw;
  }
  tell();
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

}  // namespace PlimCore
