#pragma once

#include <cstddef>
#include <optional>
#include <set>
#include <string>
#include <variant>
#include <vector>

namespace PlimCore {

/// Dials several addresses of one host and keeps the first link that opens. It does nothing itself: each event gives
/// what is to be done. Dials are named by the place of their address.
class DialRace {
 public:
  struct Dial {
    size_t index;
    bool operator==(const Dial&) const = default;
  };
  struct Adopt {
    size_t index;
    bool operator==(const Adopt&) const = default;
  };
  struct Close {
    size_t index;
    bool operator==(const Close&) const = default;
  };
  /// There will be no link.
  struct Lost {
    std::string reason;
    bool operator==(const Lost&) const = default;
  };
  using Effects = std::vector<std::variant<Dial, Adopt, Close, Lost>>;

  /// The address that worked last is tried first.
  DialRace(const std::vector<std::string>& addresses, const std::optional<std::string>& lastGood);

  Effects start();
  /// Time has passed without a link: the next one is tried beside those under way.
  Effects stagger();
  Effects opened(size_t index);
  Effects closed(size_t index, const std::string& reason);

  const std::vector<std::string>& addresses() const { return addresses_; }

 private:
  Effects dialNext();
  Effects lose(const std::string& reason);

  std::vector<std::string> addresses_;
  std::optional<size_t> winner_;
  size_t dialed_ = 0;
  std::set<size_t> closed_;
  bool over_ = false;
};

}  // namespace PlimCore
