#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <shared_mutex>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Vault/MoveNotes.h"
#include "PlimCore/Vault/SecretStore.h"

namespace PlimCore {

/// The host's one vault, which lies in one of several places and can move between them. Any thread may call. Reads go
/// on while it moves; what is written meanwhile moves too, and waits for the last step.
class SwitchStore : public SecretStore {
 public:
  struct Place {
    std::string id;
    PlimWords::Phrase title;  ///< for the person
    std::shared_ptr<SecretStore> store;
  };
  /// The place in which an operation began.
  struct Selection {
    Place place;
    std::string id;  ///< another one after each move
  };
  struct SelectionError : std::runtime_error {
    enum class Kind {
      moving,
      changed  ///< it moved since the selection was taken
    };
    explicit SelectionError(Kind kind);
    Kind kind;
  };
  struct MoveStopped : std::runtime_error {
    MoveStopped() : std::runtime_error("the vault stays where it was") {}
  };

  struct Services {
    std::shared_ptr<MoveNotes> notes;
    /// One item of two of the same name that both have a password or value: that of `later` is the one in force, the
    /// other stays as an earlier one. Missing when they are two that only go by one name.
    std::function<std::optional<StoredItem>(const StoredItem& later, const StoredItem& earlier)> merged;
  };
  struct Moved {
    int64_t brought = 0;                  ///< items
    std::vector<std::string> merged;      ///< names under which both places held another value; the later one counts
    std::vector<std::string> renamed;     ///< those that came under another name, as the two could not become one
    std::vector<std::string> again = {};  ///< those that one of both had lost since
    bool operator==(const Moved&) const = default;
  };

  /// Begins in the place of that id, or in the first when there is none.
  SwitchStore(std::vector<Place> places, std::string_view start, Services services);

  const std::vector<Place>& places() const { return places_; }
  const Place& current() const;

  Selection selection() const;
  /// Runs a step on the place of a selection, while nothing moves. The step must not call this store.
  void withSelection(const Selection& selection, const std::function<void(const Place&)>& step) const;
  /// The same for a step that writes.
  void writeInto(const Selection& selection, const std::function<void(const Place&)>& step) const;

  /// Items of the vault as it was, in place of those that it cannot show.
  struct Copy {
    SecretStore& items;
    bool isEarlier = false;  ///< the new place's own counts as newer
  };
  /// Goes to another place. With `copying` the items come along: they replace what an earlier move left there and
  /// nobody changed since, and are merged with what the new place holds of its own. `note` writes the new place down,
  /// before anything can be kept there. The items come from `copy`, if given. What fails or is stopped leaves the vault
  /// where it was. Nothing happens for an unknown id.
  Moved move(std::string_view id, bool copying, const std::function<void()>& note = {}, const Copy* copy = nullptr);

  /// Called after each write that went well; returns at once. Set before other threads write.
  void onWrite(std::function<void()> call) { wrote_ = std::move(call); }

  PlimWords::Phrase place() const override { return current().store->place(); }
  std::vector<KeptSecret> items() override { return current().store->items(); }
  std::optional<std::string> value(const std::string& name) override { return current().store->value(name); }
  std::map<std::string, std::string> allValues() override { return current().store->allValues(); }
  void doAsOne(const Steps& steps) override;

 private:
  class Bringing;
  class Writing;

  void noteRemoved(const std::string& name);
  /// A move brings these once more.
  void noteWritten(const std::vector<std::string>& names);
  std::set<std::string> written() const;

  const std::vector<Place> places_;  // never empty
  const Services services_;
  Base::Monitor noting_;  // held while the notes change
  std::function<void()> wrote_;
  mutable std::shared_mutex writes_;  // shared by each write; a move's last step has it alone
  mutable Base::Monitor monitor_;
  size_t now_ GUARDED_BY(monitor_) = 0;
  std::string selectionID_ GUARDED_BY(monitor_);
  bool moving_ GUARDED_BY(monitor_) = false;
  std::set<std::string> written_ GUARDED_BY(monitor_);  // names, since the move began
};

/// The names of the items in `here` that lie in any of the others exactly so, in order.
std::vector<std::string> removableCopies(const std::vector<StoredItem>& here,
                                         const std::vector<std::vector<StoredItem>>& elsewhere);

}  // namespace PlimCore
