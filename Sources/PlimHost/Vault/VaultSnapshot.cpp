#include "PlimHost/Vault/VaultSnapshot.h"

#include "PlimCore/Vault/PublicSuffixes.h"

namespace plim_host {
namespace {

template <class Read>
auto tried(Read read) {
  using Result = VaultRead<decltype(read())>;
  try {
    return Result{read()};
  } catch (const std::exception& error) {
    return Result{typename Result::Failed{PlimWords::whyOf(error)}};
  }
}

}  // namespace

VaultSnapshot VaultSnapshot::of(PlimCore::SecretStore& store, PlimVault::E2EStore* shared) {
  VaultSnapshot snapshot;
  snapshot.names = tried([&] { return store.items(); });
  const auto earlier = tried([&] { return earlierPasswords(store); });
  if (earlier.read()) snapshot.earlier = *earlier.read();
  if (const auto* items = snapshot.names.read()) {
    const auto& suffixes = PlimCore::PublicSuffixes::standard();
    const auto twins = tried([&] { return PlimFill::LoginMerge::twins(store, *items, suffixes); });
    if (twins.read()) snapshot.twins = *twins.read();
  }
  if (!shared) return snapshot;
  snapshot.here = tried([&] { return shared->here(); });
  snapshot.seats = tried([&] { return shared->seats(); });
  snapshot.doubt = shared->doubt();
  if (snapshot.names.failed()) {
    const auto copy = tried([&] { return shared->copy(); });
    if (copy.read() && *copy.read()) snapshot.copied = (*copy.read())->items->items().size();
  }
  return snapshot;
}

}  // namespace plim_host
