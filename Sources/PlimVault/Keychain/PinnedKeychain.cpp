#include "PlimVault/Keychain/PinnedKeychain.h"

#include <sys/stat.h>

#include <cerrno>

#include "Base/Random.h"
#include "Base/Text/Text.h"
#include "PlimVault/Keychain/KeychainError.h"
#include "PlimVault/Keychain/KeychainStore.h"

namespace PlimVault::PinnedKeychain {
namespace {

const std::string marks = "app.plim.vault-input.identity.v1", mark = "identity";

std::shared_ptr<const System::Keychain> opened(const std::string& path) {
  struct stat about;
  if (!path.starts_with('/') || path.find('\0') != std::string::npos || stat(path.c_str(), &about) < 0) {
    throw Failure(Failure::Kind::invalidPath);
  }
  if (lstat(path.c_str(), &about) < 0) throw Base::FileError("could not be looked at", path, errno);
  if (!S_ISREG(about.st_mode)) throw Failure(Failure::Kind::invalidIdentity);
  return std::make_shared<const System::Keychain>(path);
}

}  // namespace

BASE_FIELDS(Identity) {
  field("path", it.path);
  field("storeID", it.storeID);
}

Failure::Failure(Kind kind) : std::runtime_error(std::string(Base::textOf(kind))), kind(kind) {}

Identity register_(const std::string& path) {
  const auto keychain = opened(path);
  const Identity identity{path, Base::lower(Base::randomUUID())};
  inKeychain("register vault keychain", [&] {
    keychain->change([&](System::Keychain::Draft& draft) {
      if (draft.find(marks, mark)) throw Failure(Failure::Kind::alreadyRegistered);
      draft.put({marks, mark, {}, {}, {}, {}, {}, {}}, identity.storeID);
    });
  });
  open(identity);
  return identity;
}

std::shared_ptr<KeychainStore> open(const Identity& identity) {
  if (!Base::isUUID(identity.storeID)) throw Failure(Failure::Kind::invalidIdentity);
  const auto keychain = opened(identity.path);
  const std::string doing = "verify vault keychain identity";
  try {
    const auto items = keychain->items();
    const System::KeychainItem* found = System::Keychain::find(*items, marks, mark);
    if (!found) throw KeychainError(System::keychainNotFound, doing, "it carries no mark");
    if (keychain->value(*found) != identity.storeID) throw Failure(Failure::Kind::changed);
  } catch (const System::KeychainProblem& problem) {
    if (problem.status == System::keychainLocked) throw Failure(Failure::Kind::locked);
    throw KeychainError(problem.status, doing, problem.what());
  }
  return std::make_shared<KeychainStore>(keychain, KeychainStore::Place::own);
}

}  // namespace PlimVault::PinnedKeychain
