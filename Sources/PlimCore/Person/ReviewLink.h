#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "PlimCore/Person/PinComment.h"

/// A review device runs an app that the person is building, and sends the comments that they write in it. It is linked
/// by a code; after that each comment travels in a sealed letter.
namespace PlimCore {

struct CorePolicy;

struct ReviewCode {
  std::string text;  ///< eight digits

  static constexpr size_t digits = 8;
  /// `digit` draws one from 0 to 9, each as likely.
  static ReviewCode drawn(const std::function<int()>& digit);
  /// From the system's secure source.
  static ReviewCode drawn();
  /// As a person typed it: spaces and "-" do not matter.
  static std::optional<ReviewCode> typed(std::string_view text);

  std::string shown() const;
  /// Both sides derive the keys of their link from it.
  std::string seed() const;

  bool operator==(const ReviewCode&) const = default;
};

/// What this machine tells the new device.
struct ReviewInvite {
  std::string host;  ///< the fingerprint of its host key
  Base::Data mac;    ///< its public review key in X9.63 form
  std::string name;
  bool operator==(const ReviewInvite&) const = default;
};
BASE_JSON(ReviewInvite);

/// What the device answers.
struct ReviewHello {
  std::string device;
  std::optional<std::string> app;
  Base::Data key;  ///< its public review key
  bool operator==(const ReviewHello&) const = default;
};
BASE_JSON(ReviewHello);

struct ReviewLetter {
  Base::Data from;  ///< the device's review key
  Base::Data box;   ///< a sealed ReviewSent
  bool operator==(const ReviewLetter&) const = default;
};
BASE_JSON(ReviewLetter);

struct ReviewSent {
  PinDrop drop;
  int64_t at = 0;     ///< seconds since 1970 on the device's clock
  std::string nonce;  ///< new for each letter
  bool operator==(const ReviewSent&) const = default;
};
BASE_JSON(ReviewSent);

struct ReviewReceipt {
  std::optional<std::string> id;  ///< of the comment
  std::optional<std::string> refused;
  bool operator==(const ReviewReceipt&) const = default;
};
BASE_JSON(ReviewReceipt);

/// A linked device.
struct ReviewDevice {
  Base::Data key;
  std::string device;
  std::optional<std::string> app;
  double at = 0;  ///< when it was linked, since 1970
  bool operator==(const ReviewDevice&) const = default;
};
BASE_JSON(ReviewDevice);

enum class ReviewRefusal { notPaired, unsealed, stale, again, empty, notKept };
constexpr auto textsOf(ReviewRefusal) {
  using enum ReviewRefusal;
  return Base::texts<ReviewRefusal>({{notPaired, "not paired"},
                                     {unsealed, "the box does not open"},
                                     {stale, "too old"},
                                     {again, "sent before"},
                                     {empty, "no words"},
                                     {notKept, "the comment could not be kept; send it again"}});
}

/// A letter was refused.
struct ReviewRefused : std::runtime_error {
  explicit ReviewRefused(ReviewRefusal why) : std::runtime_error(std::string(Base::textOf(why))), why(why) {}
  ReviewRefusal why;
};

/// The letters of the last minutes: until when, in seconds since 1970, the nonce of each has to be known.
using ReviewNonces = std::map<std::string, int64_t>;

/// Takes each letter once, and none whose time is far from this machine's. Missing when it may be taken; it stands in
/// `seen` then. `now` is in whole seconds since 1970.
std::optional<ReviewRefusal> checkLetter(const ReviewSent& sent, int64_t now, ReviewNonces& seen,
                                         const CorePolicy& policy);

}  // namespace PlimCore
