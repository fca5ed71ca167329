#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimFill/SignIn/KeptPasskey.h"
#include "PlimFill/SignIn/LoginMerge.h"

namespace PlimFill {

/// One thing that can be filled in. It holds no value: that is asked for by the name.
struct FillEntry {
  std::string name;
  std::string account;                    ///< of a login or passkey
  bool downgraded = false;                ///< kept for protected pages, and this one is not
  bool codes = false;                     ///< there are one-time codes
  std::optional<Base::Data> credential;   ///< the passkey that the entry stands for
  std::optional<std::string> collection;  ///< its first
  std::vector<std::string> places;
  std::optional<std::string> icon;  ///< the origin whose icon it shows
  bool signs = false;               ///< it holds a passkey too
  bool check = false;               ///< the person should look at it
  bool note = false;
  bool hidden = false;  ///< kept from agents: while one may be looking, a page shows neither name nor account

  static FillEntry of(const PlimCore::VaultItem& item, bool downgraded = false, bool check = false);
  static FillEntry of(const KeptPasskey& passkey);
  bool operator==(const FillEntry&) const = default;
};
BASE_JSON(FillEntry);

struct FillList {
  std::vector<FillEntry> passkeys;  ///< that may sign for the asked site
  std::vector<FillEntry> fit;       ///< logins for the page, the best first
  std::vector<FillEntry> rest;
  std::optional<std::string> page;  ///< the first asked one's origin

  struct Asked {
    std::vector<std::string> sites;
    bool codes = false;                      ///< one-time codes, else passwords
    std::optional<std::string> passkeySite;  ///< when passkeys are asked for too
    std::vector<Base::Data> allowed;         ///< passkeys; any when empty
  };
  /// `twins` are the logins that are kept twice.
  static FillList of(const std::vector<PlimCore::KeptSecret>& items, const Asked& asked,
                     const LoginMerge::Groups& twins, const PlimCore::PublicSuffixes& suffixes);
  /// Notes and values.
  static FillList texts(const std::vector<PlimCore::KeptSecret>& items);

  bool isEmpty() const { return passkeys.empty() && fit.empty() && rest.empty(); }
  std::optional<std::string> host() const;
  /// What a search finds by name, account, collection or place; a blank one finds all.
  std::vector<FillEntry> matching(std::string_view query) const;

  struct Section {
    std::optional<std::string> collection;
    std::vector<FillEntry> rows;
    bool operator==(const Section&) const = default;
  };
  /// The rest by collection, what has none last.
  std::vector<Section> sections() const;

  bool operator==(const FillList&) const = default;
};
BASE_JSON(FillList);

}  // namespace PlimFill
