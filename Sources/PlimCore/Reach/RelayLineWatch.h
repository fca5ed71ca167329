#pragma once

#include <optional>
#include <string>
#include <variant>

namespace PlimCore {

struct CorePolicy;

/// Decides when the person hears that agents elsewhere cannot reach this machine, and that they can again.
class RelayLineWatch {
 public:
  struct Out {
    double seconds = 0;
    std::string why;
    bool operator==(const Out&) const = default;
  };
  struct Back {
    bool operator==(const Back&) const = default;
  };
  using Tell = std::variant<Out, Back>;

  /// The line came up or failed; `now` is in seconds. Gives what to tell, if anything.
  std::optional<Tell> line(bool in, const std::optional<std::string>& why, double now, const CorePolicy& policy);
  /// Nothing happened since; the outage may have lasted long enough by now.
  std::optional<Tell> look(double now, const CorePolicy& policy);
  bool isOut() const { return outSince_.has_value(); }
  /// Why it is out.
  const std::optional<std::string>& why() const { return why_; }

  bool operator==(const RelayLineWatch&) const = default;

 private:
  std::optional<double> outSince_;
  std::optional<std::string> why_;
  bool told_ = false;
};

}  // namespace PlimCore
