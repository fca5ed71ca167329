#pragma once

#include <cstdint>
#include <variant>

namespace PlimCore {

/// Which card an answer is for. On the wire it is one signed number, so that one message answers every kind of card.
struct PersonCardID {
  /// A prompt of the system, from 1 on.
  struct Prompt {
    int64_t number;
    bool operator==(const Prompt&) const = default;
  };
  /// Somebody wants to sign in, from 1 to 999,999.
  struct SignIn {
    int64_t number;
    bool operator==(const SignIn&) const = default;
  };
  /// A card of the phone confirmer, from `confirmBase` on.
  struct Confirm {
    int64_t number;
    bool operator==(const Confirm&) const = default;
  };
  /// The one card that asks to unlock the screen.
  struct Unlock {
    bool operator==(const Unlock&) const = default;
  };

  std::variant<Prompt, SignIn, Confirm, Unlock> value;

  static PersonCardID signIn(int64_t number) { return {SignIn{number}}; }
  static PersonCardID confirm(int64_t number) { return {Confirm{number}}; }

  int64_t wire() const;
  static PersonCardID of(int64_t wire);

  static constexpr int64_t confirmBase = 1'000'000;
  static constexpr int64_t unlockWire = -2'000'000'000;

  bool operator==(const PersonCardID&) const = default;
};

}  // namespace PlimCore
