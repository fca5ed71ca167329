#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "Base/Text/Pattern.h"
#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Secrets/SecretUse.h"
#include "PlimCore/Secrets/SecretWhy.h"
#include "PlimCore/Secrets/ShownValue.h"
#include "PlimCore/Secrets/TextSource.h"
#include "PlimCore/Shared/Passkey.h"

namespace PlimCore {

/// Whether an agent may ask the person to show it a hidden value.
struct Reveal {
  /// It is a secret whatever the person would say.
  struct Refused {
    SecretWhy why;
    bool operator==(const Refused&) const = default;
  };
  struct Ask {
    std::string value;
    std::optional<SecretWhy> why;
    std::optional<TextSource> source;
    bool operator==(const Ask&) const = default;
  };
  /// The value is not held, or no longer.
  struct Unknown {
    bool operator==(const Unknown&) const = default;
  };
  /// The person takes no such requests.
  struct Off {
    bool operator==(const Off&) const = default;
  };

  std::variant<Refused, Ask, Unknown, Off> value;

  template <class Case>
  const Case* as() const {
    return std::get_if<Case>(&value);
  }
  bool operator==(const Reveal&) const = default;
};

/// Every text that leaves for an agent passes it, and every reference that an agent gives back is resolved by it. Any
/// thread may call. Reading a text never fails; what reaches the vault may throw.
class SecretFilter {
 public:
  /// Finds where an action's values would land; called only when it matters.
  using PlaceOf = std::function<std::optional<SignInPlace>()>;

  virtual ~SecretFilter() = default;

  /// Whether it does not know what the person keeps, so that nothing may leave. Waits for the first look at that.
  virtual bool isBlind() const { return false; }

  /// The text with each secret replaced by its reference.
  virtual std::string hide(std::string_view text, const TextSource& from) const = 0;
  /// Where the secrets of a text stand, in bytes, in order and without overlaps.
  virtual std::vector<Base::Range> spans(std::string_view text, const TextSource& from) const = 0;
  /// The same for text read in a picture, where a letter may have been misread.
  virtual std::vector<Base::Range> runs(std::string_view read, const TextSource& from) const = 0;
  /// The text as the person reads it who is asked about it: only what is a secret wherever it stands is replaced.
  virtual std::string veil(std::string_view text) const = 0;
  /// The hidden values that the text refers to, in order.
  virtual std::vector<HiddenSecret> hidden(std::string_view text) const = 0;

  /// Reads what the action refers to, which may take as long as a server does. As long as the result lives, resolving
  /// the action on the same thread waits for nobody, unless the vault changed since. Never fails.
  virtual std::shared_ptr<const void> fetch(const Action&) { return {}; }
  /// Puts the values in. Throws SecretUnknown, SecretRefused or VaultLocked.
  virtual Resolved resolve(const Action& action, const SecretUse& use) = 0;
  /// An agent has pasted there what it is not to read.
  virtual void pasted(const SignInPlace& /*at*/) {}
  virtual Reveal reveal(const SecretRef& ref) const = 0;
  /// Stops hiding a value. Throws NotRevealable.
  virtual ShownValue showForGood(const SecretRef& ref) = 0;

  /// What a reference in a command stands for, for the person alone; missing for what the vault keeps, and what is
  /// held no more.
  virtual std::optional<std::string> seenAs(const SecretRef& ref) const = 0;

  /// Whether the person's earlier approval covers the action, so that nobody need ask again.
  virtual bool held(const Action& action, const Actor& by, const PlaceOf& at) = 0;
  /// The vault values that the action would take out of the places they are kept for. Throws SecretUnknown when a
  /// reference stands for nothing that an agent could get.
  virtual std::vector<VaultLeave> leaving(const Action& action, AgentDoor door, const PlaceOf& at) = 0;
  /// Remembers that the person approved the action.
  virtual void approved(const Action& action, const Actor& by, const PlaceOf& at) = 0;
};

/// Codes that the person gives an agent to put in without seeing them.
class GivenCodes {
 public:
  virtual ~GivenCodes() = default;
  /// The reference stands for the code until it is dropped, and only at that place.
  virtual SecretRef give(const std::string& code, const SignInPlace& at) = 0;
  virtual void drop(const SecretRef& given) = 0;
  /// An account that may be written as one "{{vault:NAME}}". Throws SecretUnknown.
  virtual std::string account(const std::string& text, const SecretUse& use) = 0;
};

class PasskeySource {
 public:
  virtual ~PasskeySource() = default;
  /// The passkey of a vault item with its key. Throws SecretUnknown or VaultLocked.
  virtual PasskeyKey passkey(const std::string& name, const std::string& credential, const SecretUse& use) = 0;
};

class KeyFileHolder {
 public:
  virtual ~KeyFileHolder() = default;
  /// The reference under which the text of a private key is held from now on; nothing for other texts.
  virtual std::optional<std::string> hold(const std::string& keyFile) = 0;
};

}  // namespace PlimCore
