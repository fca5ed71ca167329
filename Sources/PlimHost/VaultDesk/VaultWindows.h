#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace plim_host {

class KeepForm;
class VaultBrowser;

/// What the window of the shared vault's words shows. All texts are in the person's language.
struct VaultPage {
  std::string window;  ///< its title
  std::string heading;
  std::string said;
  std::vector<std::string> words = {};    ///< to write down, in their order
  std::string unheard = {};               ///< for who sees none of these
  std::vector<std::string> fields = {};   ///< the labels of fields for a word each
  size_t typed = 0;                       ///< so many words go into one field
  std::vector<std::string> entries = {};  ///< what is in the fields already
  std::string problem = {};
  std::string foot = {};
  bool isBusy = false;  ///< the host works or waits
  double seconds = 0;   ///< that count down before the text `left`
  std::string left = {};
  // Buttons; those without a text are not there.
  std::string close = {};
  std::string back = {};
  std::string next = {};
};

/// A value that its owner asked to see.
struct RevealedItem {
  std::string window;  ///< its title
  struct Part {
    std::string label;
    std::string value;
  };
  std::string name;
  std::string said;
  std::vector<Part> parts;
  std::string unheard;              ///< for who sees no value
  std::string copy, copied, close;  ///< on buttons
  double clears = 0;                ///< after so many seconds a copy leaves the clipboard
};

/// All windows that show something of the vault. Calls come from any thread, return at once and are followed in their
/// order.
class VaultWindows {
 public:
  struct Answer {
    bool next = false;  ///< else back
    std::vector<std::string> typed;
  };
  /// Nothing once the page is gone: the person closed it, or another came in its place.
  using Told = std::function<void(std::optional<Answer>)>;
  /// The browser's window came to the front, and wants to know how things stand.
  using Wanted = std::function<void()>;

  virtual ~VaultWindows() = default;
  /// The one window of the shared vault's words. In place of the page before; `told` may be called more than once.
  virtual void show(const VaultPage& page, Told told) = 0;

  /// The one window in which the person looks through the vault. `wanted` is the first call's.
  virtual void browse(std::shared_ptr<const VaultBrowser> browser, Wanted wanted) = 0;
  /// Things changed; nothing happens while that window is closed.
  virtual void update(std::shared_ptr<const VaultBrowser> browser) = 0;

  virtual void reveal(const RevealedItem& item) = 0;
  virtual void ask(std::shared_ptr<const KeepForm> form) = 0;
};

}  // namespace plim_host
