#pragma once

#include <functional>
#include <stdexcept>
#include <string>
#include <vector>

#include "PlimCore/Person/PinComment.h"
#include "PlimCore/Shared/NumberedBook.h"

namespace PlimCore {

/// A comment could not be answered; `what()` tells the agent why.
struct PinError : std::runtime_error {
  using std::runtime_error::runtime_error;
  static PinError noSuchComment(const std::string& id);
  static PinError emptyAnswer();
};

/// The person's comments, newest first. Any thread may use it. The hooks are called after each change, in the order of
/// the changes, and may read the book but not change it. What `save` throws undoes the change and goes to the caller.
class PinComments {
 public:
  struct Hooks {
    std::function<void(const std::vector<PinComment>& all)> save;
    std::function<void(const std::vector<std::string>& pictures)> dropped;  ///< files of comments that are gone
  };

  /// Keeps at most `kept` comments, of `saved` the first.
  PinComments(size_t kept, std::vector<PinComment> saved = {}, Hooks hooks = {});
  /// Each new id gets a higher number than `taken` gives then.
  void goOnAfter(std::function<int64_t()> taken) { book_.goOnAfter(std::move(taken)); }

  std::vector<PinComment> all() const { return book_.all(); }
  std::vector<PinComment> open() const;  ///< oldest first
  /// `at` is in seconds since 1970, here and below.
  PinComment add(PinDraft draft, double at);
  /// Throws PinError.
  PinComment answer(const std::string& id, std::string_view answer, double at);

 private:
  NumberedBook<PinComment> book_;
};

}  // namespace PlimCore
