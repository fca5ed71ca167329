#pragma once

#include <string>
#include <variant>
#include <vector>

#include "PlimCore/Shared/Passkey.h"

namespace PlimFill {

/// A login or a note as another manager had it, nothing of it read yet but cut apart.
struct ImportedEntry {
  std::string title;
  std::string account;
  std::string password;  ///< exactly as written
  std::vector<std::string> sites;
  std::string oneTime;
  std::string note;
  int line = 0;  ///< its number among the entries of its source, from 1
  bool operator==(const ImportedEntry&) const = default;
};

struct ImportedPasskey {
  PlimCore::Passkey passkey;
  std::string key;  ///< the private one
  std::string title;
  int line = 0;
  bool operator==(const ImportedPasskey&) const = default;
};

/// What another manager handed over.
struct ImportRead {
  /// An app that hands its passwords over.
  struct Exchange {
    std::string from;
    bool operator==(const Exchange&) const = default;
  };
  struct File {
    bool operator==(const File&) const = default;
  };
  struct Skip {
    /// It is of a kind that is not taken in.
    struct OfKind {
      std::string kind;
      bool operator==(const OfKind&) const = default;
    };
    struct Empty {
      bool operator==(const Empty&) const = default;
    };
    struct UnusableKey {
      bool operator==(const UnusableKey&) const = default;
    };

    int line = 0;
    std::variant<OfKind, Empty, UnusableKey> why;
    std::string title;
    bool operator==(const Skip&) const = default;
  };

  std::vector<ImportedEntry> entries;
  std::vector<Skip> skipped;
  std::vector<ImportedPasskey> passkeys;
  std::variant<Exchange, File> source;
  std::vector<std::string> columns = {};  ///< names of those in a file that hold something nobody takes in
  bool operator==(const ImportRead&) const = default;
};

}  // namespace PlimFill
