#pragma once

#include <functional>
#include <optional>
#include <string>

#include "Base/Threads/Monitor.h"
#include "PlimProtocol/Messages/Fill.h"
#include "PlimProtocol/Messages/Keeping.h"
#include "PlimWords/Phrase.h"

namespace PlimCore {
class SecretFilter;
class SecretStore;
class VaultGate;
}  // namespace PlimCore

namespace plim_host {

class AXReader;
class InputPoster;
struct FocusedField;

/// Puts values of the vault into the field that has the keyboard, for a person who picks them on a device. The values
/// stay on this machine. Any thread; one filling at a time.
class FieldFill {
 public:
  /// References outlive the object.
  struct Services {
    AXReader& reader;
    InputPoster& input;
    PlimCore::SecretStore& vault;
    PlimCore::SecretFilter& filter;
    PlimCore::VaultGate& gate;
    std::function<void(const std::string& line)> log;
  };
  explicit FieldFill(Services services) : services_(std::move(services)) {}

  PlimProtocol::FillTarget target(PlimWords::Lang lang) const;
  /// `device` picked it. The answer also tells what came of it.
  PlimProtocol::FillTarget fill(const PlimProtocol::FillValue& pick, const std::string& device, PlimWords::Lang lang);

  /// The text of a note, for a person to read.
  PlimProtocol::NoteText note(const std::string& name, const std::string& device, PlimWords::Lang lang) const;

 private:
  struct Done {
    PlimWords::Phrase said;
    bool filled = false;
  };
  Done put(const PlimProtocol::FillValue& pick, const std::string& device);
  Done signIn(const PlimProtocol::FillValue& pick, const FocusedField& from, const std::string& device);
  /// What has the keyboard, once it is sure whether it hides what is typed.
  std::optional<FocusedField> triedField();
  /// What kept the value from going in; missing when it is in.
  std::optional<PlimWords::Phrase> putValue(const std::string& name, const FocusedField& into);
  /// `isAll`: a field of one line then holds nothing else.
  std::optional<PlimWords::Phrase> enter(const std::string& text, const FocusedField& into, bool isAll);
  PlimWords::Phrase unread(const std::exception& error) const;

  const Services services_;
  Base::Monitor filling_;
};

}  // namespace plim_host
