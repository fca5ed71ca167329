#pragma once

#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Shared/NumberedBook.h"

/// What agents miss in plim, for those who make it.
namespace PlimCore {

struct CorePolicy;

struct PlimNeed {
  enum class State { open, closed };

  std::string id;  ///< "n1", "n2" …
  double at = 0;   ///< since 1970
  std::optional<std::string> client;
  AgentDoor door = AgentDoor::local;
  std::string doing;
  std::string blocked;
  std::string need;
  State state = State::open;
  std::optional<std::string> answer;
  std::optional<double> answeredAt;  ///< since 1970

  bool operator==(const PlimNeed&) const = default;
};
constexpr auto textsOf(PlimNeed::State) {
  return Base::texts<PlimNeed::State>({{PlimNeed::State::open, "open"}, {PlimNeed::State::closed, "closed"}});
}
BASE_JSON(PlimNeed);

/// A need before the book gives it an id.
struct NeedDraft {
  std::optional<std::string> client;
  AgentDoor door = AgentDoor::local;
  std::string doing;
  std::string blocked;
  std::string need;

  /// Why it cannot be filed; missing when it can.
  std::optional<std::string> refusal(const CorePolicy& policy) const;
  bool operator==(const NeedDraft&) const = default;
};

/// A need could not be closed; `what()` tells why.
struct NeedError : std::runtime_error {
  using std::runtime_error::runtime_error;
  static NeedError noSuchNeed(const std::string& id);
  static NeedError emptyAnswer();
};

/// The needs, newest first. Any thread may use it. `save` is called after each change, in the order of the changes, and
/// may read the book but not change it. What it throws undoes the change and goes to the caller.
class PlimNeeds {
 public:
  using Save = std::function<void(const std::vector<PlimNeed>& all)>;

  /// Keeps at most `kept` needs, of `saved` the first.
  PlimNeeds(size_t kept, std::vector<PlimNeed> saved = {}, Save save = {});
  /// Each new id gets a higher number than `taken` gives then.
  void goOnAfter(std::function<int64_t()> taken) { book_.goOnAfter(std::move(taken)); }

  std::vector<PlimNeed> all() const { return book_.all(); }
  std::vector<PlimNeed> open() const;  ///< oldest first
  /// Takes the draft as it is; ask for its `refusal` first. `at` is in seconds since 1970, here and below.
  PlimNeed add(NeedDraft draft, double at);
  /// Throws NeedError.
  PlimNeed close(const std::string& id, std::string_view answer, double at);

 private:
  NumberedBook<PlimNeed> book_;
};

}  // namespace PlimCore
