#pragma once

#include <string>
#include <variant>

#include "PlimFill/Fill/FillList.h"
#include "PlimFill/Passkeys/WebPasskeySign.h"

/// What the programs that fill forms say to the host, and what they get: one ask, one reply, each as JSON.
namespace PlimFill {

struct FillNewPasskey {
  std::string site, user;
  Base::Data userHandle;
  bool operator==(const FillNewPasskey&) const = default;
};
BASE_JSON(FillNewPasskey);

/// An ask names vault items by their names.
struct FillAsk {
  struct List {
    FillList::Asked asked;
  };
  struct Texts {};
  struct Text {
    std::string name;
  };
  struct Entry {
    std::string name;
  };
  struct Password {
    std::string name;
  };
  struct Code {
    std::string name;
  };
  /// Signs what the asking program has hashed.
  struct Assert {
    std::string name;
    Base::Data credential, clientDataHash;
  };
  struct Web {
    WebPasskeySign sign;
    bool opened = false;  ///< plim started the browser, mostly for an agent
  };
  /// The login that a new passkey would go to.
  struct Home {
    FillNewPasskey passkey;
  };
  struct Register {
    FillNewPasskey passkey;
  };
  struct AddSite {
    std::string name, site;
  };

  std::variant<List, Texts, Text, Entry, Password, Code, Assert, Web, Home, Register, AddSite> value;

  /// It hands out a secret, signs, or changes the vault: the owner has to agree first.
  bool needsOwner() const;
};
BASE_JSON(FillAsk::List);
BASE_JSON(FillAsk::Text);
BASE_JSON(FillAsk::Entry);
BASE_JSON(FillAsk::Password);
BASE_JSON(FillAsk::Code);
BASE_JSON(FillAsk::Assert);
BASE_JSON(FillAsk::Web);
BASE_JSON(FillAsk::Home);
BASE_JSON(FillAsk::Register);
BASE_JSON(FillAsk::AddSite);
BASE_JSON(FillAsk);

struct FillAssertion {
  std::string site;
  Base::Data credential, userHandle, authenticatorData, signature;
  std::optional<Base::Data> clientData;  ///< when the vault made it
  bool operator==(const FillAssertion&) const = default;
};
BASE_JSON(FillAssertion);

struct FillRegistration {
  std::string name;  ///< of the item that holds the new passkey
  std::string site;
  Base::Data credential, attestationObject;
  bool operator==(const FillRegistration&) const = default;
};
BASE_JSON(FillRegistration);

struct FillReply {
  struct List {
    FillList list;
    bool operator==(const List&) const = default;
  };
  struct Entry {
    std::optional<FillEntry> entry;
    bool operator==(const Entry&) const = default;
  };
  struct Password {
    std::string account, password;
    bool operator==(const Password&) const = default;
  };
  struct Code {
    std::string code;
    bool operator==(const Code&) const = default;
  };
  struct Text {
    std::string text;
    bool operator==(const Text&) const = default;
  };
  struct Assertion {
    FillAssertion assertion;
    bool operator==(const Assertion&) const = default;
  };
  struct Registration {
    FillRegistration registration;
    bool operator==(const Registration&) const = default;
  };
  struct Added {
    bool operator==(const Added&) const = default;
  };
  struct Refused {
    std::string why;
    bool operator==(const Refused&) const = default;
  };

  std::variant<List, Entry, Password, Code, Text, Assertion, Registration, Added, Refused> value;
  bool operator==(const FillReply&) const = default;
};
BASE_JSON(FillReply::List);
BASE_JSON(FillReply::Entry);
BASE_JSON(FillReply::Password);
BASE_JSON(FillReply::Code);
BASE_JSON(FillReply::Text);
BASE_JSON(FillReply::Assertion);
BASE_JSON(FillReply::Registration);
BASE_JSON(FillReply::Refused);
BASE_JSON(FillReply);

}  // namespace PlimFill
