#pragma once

#include <functional>
#include <string>

namespace plim_host {

/// One window with a text and a button that closes it, in the person's language.
struct ReviewAlert {
  std::string title;
  std::string text;
  std::string code;  ///< large below the text; empty for none
  std::string close;
};

/// The windows of review pairing. Calls come from any thread, return at once and are followed in their order.
class ReviewAlerts {
 public:
  virtual ~ReviewAlerts() = default;

  /// Shows it in front until the person closes it. One with a code takes the place of the last such.
  virtual void show(const ReviewAlert& alert) = 0;
  /// Asks in place of the code, with a second button `yes`; `answered` hears what the person pressed, and false when
  /// the window was closed.
  virtual void ask(const ReviewAlert& question, const std::string& yes, std::function<void(bool)> answered) = 0;
  /// Closes the window with the code, or the question that took its place, if it is still there.
  virtual void closeCode() = 0;
};

}  // namespace plim_host
