#pragma once

#include <functional>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "PlimFill/Fill/FillMessages.h"
#include "PlimWords/Phrase.h"

namespace PlimFill {

/// What a program wants to be filled in, as it tells plim-autofill.
struct FillWish {
  struct Password {
    std::vector<std::string> sites;
  };
  struct Code {
    std::vector<std::string> sites;
  };
  /// What the person has chosen already, among the identities that the host tells.
  struct Record {
    std::string name;
    bool code = false;
  };
  struct Passkey {
    std::string site;
    std::vector<Base::Data> allowed;
    Base::Data clientDataHash;
    std::vector<std::string> sites;
    std::optional<std::string> record;  ///< chosen already
  };
  struct Register {
    FillNewPasskey passkey;
    Base::Data clientDataHash;
    std::vector<Base::Data> excluded;  ///< passkeys beside which there may be no other
    std::vector<int64_t> algorithms;   ///< that the site takes, by their numbers
  };

  std::variant<Password, Code, Record, Passkey, Register> value;

  bool wantsCode() const;
};
BASE_JSON(FillWish::Password);
BASE_JSON(FillWish::Code);
BASE_JSON(FillWish::Record);
BASE_JSON(FillWish::Passkey);
BASE_JSON(FillWish::Register);
BASE_JSON(FillWish);

/// Gets a program what it wishes, with the person's choices. Each call waits for the host; one at a time.
class FillRequest {
 public:
  using Request = std::function<FillReply(const FillAsk&)>;

  /// What the person can choose from.
  struct Offer {
    FillList list;
    std::optional<FillEntry> chosen;  ///< already, so that it is filled at once
  };
  /// A new passkey can be kept, with the login `home` or as a new one.
  struct Saving {
    std::optional<std::string> home;
  };
  /// There is a passkey that the site does not want another one beside.
  struct Excluded {};
  using Start = std::variant<Offer, Saving, Excluded>;

  /// Nothing can be filled, or this did not work.
  struct Failed : PlimWords::SpokenError {
    using SpokenError::SpokenError;
  };

  FillRequest(FillWish wish, Request request) : wish_(std::move(wish)), request_(std::move(request)) {}

  // All throw Failed.
  Start start() const;
  /// The reply to hand on.
  FillReply take(const FillEntry& entry) const;
  FillReply save() const;

  const FillWish& wish() const { return wish_; }

 private:
  Start startOf(const FillWish::Password& wish) const;
  Start startOf(const FillWish::Code& wish) const;
  Start startOf(const FillWish::Record& wish) const;
  Start startOf(const FillWish::Passkey& wish) const;
  Start startOf(const FillWish::Register& wish) const;
  /// Never a refusal: that is thrown, behind `failure` where there is one.
  FillReply call(const FillAsk& ask, const char* failure = nullptr) const;
  FillList list(const FillAsk::List& ask) const;
  FillEntry entry(const std::string& name) const;
  template <class Wanted>
  FillReply get(const FillAsk& ask, const char* failure) const;

  const FillWish wish_;
  const Request request_;
};

}  // namespace PlimFill
