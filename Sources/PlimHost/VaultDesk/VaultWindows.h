#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace plim_host {

/// What the window of the shared vault's words shows. All texts are in the person's language.
struct VaultPage {
  std::string window;  ///< its title, by which it stays out of all pictures
  std::string heading;
  std::string said;
  std::vector<std::string> words = {};   ///< to write down, in their order
  std::vector<std::string> fields = {};  ///< the labels of fields for a word each
  size_t typed = 0;                      ///< so many words go into one field
  std::string entry = {};                ///< what is in that field already
  std::string problem = {};
  // Buttons; those without a text are not there.
  std::string close = {};
  std::string back = {};
  std::string next = {};
};

/// The window in which the words of the shared vault are shown and typed; there is one at a time. Calls come from any
/// thread, return at once and are followed in their order.
class VaultWindows {
 public:
  struct Answer {
    bool next = false;  ///< else back
    std::vector<std::string> typed;
  };
  /// Nothing once the page is gone: the person closed it, or another came in its place.
  using Told = std::function<void(std::optional<Answer>)>;

  virtual ~VaultWindows() = default;
  /// In place of the page before; `told` may be called more than once.
  virtual void show(const VaultPage& page, Told told) = 0;
};

}  // namespace plim_host
