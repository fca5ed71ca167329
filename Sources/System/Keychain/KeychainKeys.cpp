#include "System/Keychain/KeychainKeys.h"

#include <openssl/evp.h>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Time/Clock.h"
#include "System/Crypto/Digest.h"
#include "System/Crypto/OpenSSL.h"
#include "System/Crypto/Seal.h"
#include "System/Keychain/Keychain.h"

namespace System {
namespace {

// A sealed file: this text, the cost in a byte, the salt, a digest by which the key is known, and the key in a box.
constexpr std::string_view sealedMark = "plim key 1\n";
constexpr size_t saltSize = 16, digestSize = 16, headerSize = sealedMark.size() + 1 + saltSize + digestSize;
constexpr char highestCost = 20;  // 1 GiB

constexpr double silence = 1;  // seconds after which a locked keyring is looked at again

std::string digestOf(std::string_view key) { return sha256("plim key " + std::string(key)).substr(0, digestSize); }

/// By scrypt (RFC 7914) with N = 2^cost, r = 8 and p = 1.
std::string stretched(std::string_view password, char cost, std::string_view salt) {
  OpenSSL::check(cost > 0 && cost <= highestCost, "A key cannot be made at this cost");
  const uint64_t n = uint64_t(1) << cost, r = 8, p = 1, memory = 2 * 128 * n * r;
  std::string key(KeychainKeys::keySize, '\0');
  OpenSSL::check(EVP_PBE_scrypt(password.data(), password.size(), OpenSSL::bytes(salt), salt.size(), n, r, p, memory,
                                OpenSSL::bytes(key), key.size()) == 1,
                 "A key cannot be made from a password");
  return key;
}

std::string sealed(std::string_view key, std::string_view password, char cost) {
  const std::string salt = Base::randomBytes(saltSize), header = std::string(sealedMark) + cost + salt + digestOf(key);
  return header + aesSeal(stretched(password, cost, salt), key, header);
}

/// Missing when it is another password.
std::optional<std::string> unsealed(std::string_view file, std::string_view password) {
  try {
    const std::string_view header = file.substr(0, headerSize);
    const std::string_view salt = header.substr(sealedMark.size() + 1, saltSize);
    return aesOpen(stretched(password, header[sealedMark.size()], salt), file.substr(headerSize), header);
  } catch (const CryptoError&) {
    return std::nullopt;
  }
}

struct Lying {
  std::string open, sealed;  // one of both, or none
};

Lying lyingIn(const Base::Path& file) {
  std::string bytes = Base::readFile(file).value_or("");
  if (bytes.size() == KeychainKeys::keySize) return {std::move(bytes), {}};
  if (bytes.starts_with(sealedMark) && bytes.size() > headerSize) return {{}, std::move(bytes)};
  return {};
}

/// Neither where the file cannot be read now.
Lying readable(const Base::Path& file) {
  try {
    return lyingIn(file);
  } catch (const Base::FileError&) {
    return {};
  }
}

/// Whether that key is the one in the sealed file; any could be where there is none.
bool isOf(std::string_view sealed, std::string_view key) {
  return key.size() == KeychainKeys::keySize &&
         (sealed.empty() || sealed.substr(headerSize - digestSize, digestSize) == digestOf(key));
}

std::shared_ptr<KeychainKeys::Safe>& ownSafe() {
  static std::shared_ptr<KeychainKeys::Safe> safe;
  return safe;
}

}  // namespace

/// As the keyring has it: the key, and the start of the computer in which it came there.
struct KeychainKeys::Shared {
  std::string key, start;
};

KeychainKeys& KeychainKeys::own() {
  static KeychainKeys keys(Keychain::standardFile().parent_path(),
                           std::string(Base::trimmed(Base::readFile("/proc/sys/kernel/random/boot_id").value_or(""))),
                           ownSafe());
  return keys;
}

void KeychainKeys::useSafe(std::shared_ptr<Safe> safe) { ownSafe() = std::move(safe); }

Base::Path KeychainKeys::file(const std::string& id) const { return folder_ / (Base::hex(id) + ".key"); }

std::string KeychainKeys::key(const std::string& id) {
  const Lying lying = lyingIn(file(id));
  {
    Base::Monitor::Hold hold(monitor_);
    const std::string& known = known_[id];
    if (!lying.open.empty()) return lying.open;
    if (!known.empty()) return known;
  }
  if (auto key = quietly(id, lying.sealed)) {
    remember(id, *key);
    return *std::move(key);
  }
  throw std::runtime_error(lying.sealed.empty()
                               ? "it is not in " + file(id).string()
                               : "it waits for your login password, as the desktop's keyring is locked "
                                 "or another one");
}

void KeychainKeys::add(const std::string& id, const std::string& key) { Base::writeFile(file(id), key); }

void KeychainKeys::remember(const std::string& id, const std::string& key) {
  Base::Monitor::Hold hold(monitor_);
  known_[id] = key;
}

std::map<std::string, std::string> KeychainKeys::asked() {
  Base::Monitor::Hold hold(monitor_);
  return known_;
}

/// What the keyring has. Throws where it cannot be asked now.
std::optional<KeychainKeys::Shared> KeychainKeys::shared(const std::string& id) {
  if (!safe_) throw std::runtime_error("there is no keyring");
  const std::optional<std::string> text = safe_->find(id);
  if (!text) return std::nullopt;
  const size_t end = std::min(text->find(' '), text->size());
  return Shared{Base::fromHex(text->substr(0, end)).value_or(""), text->substr(std::min(end + 1, text->size()))};
}

/// The key from the keyring, if that gives the one that is sealed in the file.
std::optional<std::string> KeychainKeys::quietly(const std::string& id, std::string_view sealed) {
  const double now = Base::monotonicClock().now();
  {
    Base::Monitor::Hold hold(monitor_);
    if (now < silentUntil_) return std::nullopt;
  }
  try {
    std::optional<Shared> found = shared(id);
    return found && isOf(sealed, found->key) ? std::optional(std::move(found->key)) : std::nullopt;
  } catch (const std::exception&) {
    Base::Monitor::Hold hold(monitor_);
    silentUntil_ = now + silence;
    return std::nullopt;
  }
}

/// Puts the key into the keyring, and gives what was there before. Throws as `shared`.
std::optional<KeychainKeys::Shared> KeychainKeys::bring(const std::string& id, const std::string& key) {
  std::optional<Shared> found = shared(id);
  if (!found && !key.empty()) safe_->add(id, Base::hex(key) + " " + start_);
  return found;
}

/// Whether the keyring still has the key after a later start of the computer: what it was given just now a power cut
/// can take away again, and some are locked at each start.
bool KeychainKeys::isSafe(const std::string& id, const std::string& key) {
  try {
    const std::optional<Shared> found = bring(id, key);
    return found && found->key == key && found->start != start_;
  } catch (const std::exception&) {
    return false;
  }
}

bool KeychainKeys::share() {
  const std::map<std::string, std::string> all = asked();
  bool isThere = !all.empty();
  for (const auto& [id, known] : all) {
    const std::string open = readable(file(id)).open;
    try {
      isThere = bring(id, open.empty() ? known : open).has_value() && isThere;
    } catch (const std::exception&) {
      isThere = false;
    }
  }
  return isThere;
}

bool KeychainKeys::open(const std::string& password, bool keeps) {
  bool isOpen = true;
  for (const auto& [id, known] : asked()) {
    const Lying lying = readable(file(id));
    if (!lying.open.empty()) {
      if (keeps && isSafe(id, lying.open)) seal(id, lying.open, password);
    } else if (lying.sealed.empty()) {
      // What cannot be read now is left as it is. Where there is no file the keyring alone has the key.
      std::error_code ignored;
      const bool isGone = std::filesystem::status(file(id), ignored).type() == std::filesystem::file_type::not_found;
      if (keeps && isGone && !known.empty()) seal(id, known, password);
    } else if (const auto key = unsealed(lying.sealed, password)) {
      remember(id, *key);
      isSafe(id, *key);
    } else if (const auto other = isOf(lying.sealed, known) ? std::optional(known) : quietly(id, lying.sealed)) {
      if (keeps) seal(id, *other, password);
    } else {
      isOpen = false;
    }
  }
  return isOpen;
}

/// As the file was, it still opens: one that cannot be written now is sealed another time.
void KeychainKeys::seal(const std::string& id, const std::string& key, const std::string& password) {
  remember(id, key);
  try {
    Base::writeFile(file(id), sealed(key, password, cost_));
  } catch (const Base::FileError&) {
  }
}

bool KeychainKeys::waits() {
  for (const auto& [id, known] : asked()) {
    if (known.empty() && !readable(file(id)).sealed.empty()) return true;
  }
  return false;
}

}  // namespace System
