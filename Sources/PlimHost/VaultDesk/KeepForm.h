#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>

#include "PlimHost/VaultDesk/VaultPane.h"
#include "PlimProtocol/Messages/Options.h"

namespace plim_host {

/// What stands in the fields of the form for a value, a login or a note. It carries secrets.
struct KeepTyped {
  enum class Kind { value, login, note };
  Kind kind = Kind::value;
  std::string name, account, value, sites, oneTime, note;
  std::optional<bool> thisHostOnly = false;  ///< missing where it stays with each site as it was
  bool dropsOneTime = false;
};

/// The form in which the person at this desktop types something for the vault: what it says and what comes of it. It
/// never changes; any thread may ask.
class KeepForm {
 public:
  using Keep = std::function<void(const PlimProtocol::KeepValue&, const Reply&)>;
  /// Something new; `kept` are the names in the vault.
  static std::shared_ptr<const KeepForm> ofNew(const PlimProtocol::HostOption::Choice& button,
                                               std::set<std::string> kept, PlimWords::Lang lang, Keep keep);
  /// A login, or a value that becomes one.
  static std::shared_ptr<const KeepForm> ofLogin(const std::string& name, const PlimProtocol::KeepLogin& login,
                                                 PlimWords::Lang lang, Keep keep);
  static std::shared_ptr<const KeepForm> ofNote(const std::string& name, const std::string& text, PlimWords::Lang lang,
                                                Keep keep);

  /// What the form says beside its fields.
  struct Hint {
    std::string text = {};
    bool isFault = false;  ///< what was typed cannot be kept
  };
  struct Hints {
    Hint name, value, sites, oneTime;
    bool isReady = false;  ///< it can be kept
  };

  virtual ~KeepForm() = default;
  /// Of a label, by its Korean text.
  virtual std::string text(const char* korean) const = 0;
  virtual Hints hints(const KeepTyped& typed) const = 0;
  /// What the button does, with a question where something else would be lost.
  virtual VaultCommand keeping(const KeepTyped& typed) const = 0;

  std::string title, details, button;
  KeepTyped first;    ///< what the fields hold at first
  bool isNew = true;  ///< else its kind and name stay
  bool mayDropOneTime = false;

 protected:
  KeepForm() = default;
};

}  // namespace plim_host
