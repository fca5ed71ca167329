#pragma once

#include <map>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>

namespace Desktop {

struct KeyringError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// Where the programs of the desktop keep their secrets (Secret Service). An item is found by attributes that it has,
/// whatever others it has too. A locked keyring asks the person to open it. Everything throws KeyringError, also when
/// several items have the attributes. Any thread.
class Keyring {
 public:
  using Attributes = std::map<std::string, std::string>;
  struct Item {
    std::string value;
    std::string revision;  ///< another one when it is another item or changed in another second
    bool operator==(const Item&) const = default;
  };

  virtual ~Keyring() = default;

  virtual bool has(const Attributes& attributes) = 0;
  virtual std::optional<Item> find(const Attributes& attributes) = 0;
  /// False, and nothing changes, when there is one that may not be replaced.
  virtual bool put(const Attributes& attributes, const std::string& label, const std::string& value, bool replace) = 0;
  virtual void remove(const Attributes& attributes) = 0;
};

/// The person has so many seconds to open a locked keyring. With 0 they are not asked: it throws at once then, also
/// where there is no keyring yet.
std::unique_ptr<Keyring> makeKeyring(double patience = 60);

}  // namespace Desktop
