#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimWords/Phrase.h"

/// Notifications for devices that are not connected.
namespace PlimProtocol {

/// A device tells under which name its push service knows it.
struct PushToken {
  std::string token;
  bool sandbox = false;  ///< the name counts in the push service's test environment

  bool isWellFormed() const;
  bool operator==(const PushToken&) const = default;
};
BASE_JSON(PushToken);

/// The host asks the rendezvous service for a notification.
struct PushRequest {
  enum class Kind { signIn, confirm, ask, notice };
  struct Button {
    std::string answer;  ///< "no", "yes" or "always"
    std::string title;
    bool operator==(const Button&) const = default;
  };

  std::string token;
  bool sandbox = false;
  Kind kind = Kind::notice;
  std::string title;  ///< in the device's language, like the body
  std::string body;
  std::optional<int64_t> card;  ///< the card that it announces
  int64_t at = 0;               ///< seconds since 1970
  int64_t life = 0;             ///< seconds for which it is worth showing

  static std::vector<Button> buttons(Kind kind, PlimWords::Lang lang);
  /// How devices sort notifications.
  static std::string category(Kind kind);
  /// For a card with so many buttons, reached by those answers: `confirm` when the notification's own buttons can press
  /// each, else `ask`.
  static Kind forCard(const std::optional<std::map<std::string, int64_t>>& answers, int64_t buttons);

  bool operator==(const PushRequest&) const = default;
};
constexpr auto textsOf(PushRequest::Kind) {
  using enum PushRequest::Kind;
  return Base::texts<PushRequest::Kind>({{signIn, "signin"}, {confirm, "confirm"}, {ask, "ask"}, {notice, "notice"}});
}
BASE_JSON(PushRequest);

}  // namespace PlimProtocol
