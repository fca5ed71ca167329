#include "PlimCore/Vault/KeyFile.h"

#include "Base/JSON/JSON.h"
#include "Base/Text/Text.h"
#include "PlimCore/Secrets/PrivateKeys.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore::KeyFile {

std::string text(std::string_view bytes, const CorePolicy& policy) {
  if (bytes.empty()) throw NotKept("the file is empty");
  if (bytes.size() > static_cast<size_t>(policy.vaultFileMaxBytes)) {
    throw NotKept("the file is over " + std::to_string(policy.vaultFileMaxBytes) + " bytes, larger than a key file");
  }
  if (!Base::isValidUTF8(bytes) || bytes.find('\0') != std::string_view::npos) {
    throw NotKept("the file is not text (a binary key such as .p12 cannot be kept as a value)");
  }
  if (Base::trimmed(bytes).empty()) throw NotKept("the file is empty");
  return std::string(bytes);
}

bool isKey(std::string_view text) {
  if (PrivateKeys::hasFirstLine(text)) return true;
  if (!Base::trimmed(text).starts_with('{')) return false;
  try {
    return !Base::JSON::parse(text).textAt("private_key").value_or("").empty();
  } catch (const Base::JSONError&) {
    return false;
  }
}

}  // namespace PlimCore::KeyFile
