#pragma once

#include <functional>
#include <string>

namespace PlimCore {

class SecretStore;
struct TypedItem;

/// The name for a note that was changed: its own, or one beside it where the vault holds a text by now that whoever
/// changed it had not read. `isTheirs` gets the name of a note and its text, and tells whether that is what they
/// changed.
std::string nameOfChanged(SecretStore& store, const TypedItem& note,
                          const std::function<bool(const std::string&, const std::string&)>& isTheirs);

}  // namespace PlimCore
