#pragma once

#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "PlimFill/Import/ImportRead.h"
#include "PlimWords/Phrase.h"

namespace PlimCore {
struct FillPolicy;
}

namespace PlimFill::ImportFile {

/// The whole file cannot be taken in; the phrase tells the person why.
struct Refusal : PlimWords::SpokenError {
  using SpokenError::SpokenError;
};

/// Reads the file that a password manager exported: comma-separated, the first row naming the columns. Throws Refusal.
ImportRead read(std::string_view bytes, const PlimCore::FillPolicy& policy);

/// Throws Refusal for more than the vault can hold.
void checkCount(size_t entries, const PlimCore::FillPolicy& policy);
/// The fields of each row of a comma-separated text (RFC 4180), without empty rows.
std::vector<std::vector<std::string>> rows(std::string_view text);

}  // namespace PlimFill::ImportFile
