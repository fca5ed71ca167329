#include "PlimCore/Vault/PasswordMaker.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultShelf.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimCore {
namespace {

constexpr std::string_view small = "abcdefghijklmnopqrstuvwxyz";
constexpr std::string_view capitals = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";
constexpr std::string_view digits = "0123456789";
constexpr std::string_view signs = "!#$%&*+-=?@^_";

__extension__ using Wide = unsigned __int128;

/// Each number below `count` is as likely as any other.
size_t below(size_t count, const std::function<uint64_t()>& random) {
  const uint64_t leftOver = -static_cast<uint64_t>(count) % count;
  while (true) {
    const Wide product = static_cast<Wide>(random()) * count;
    if (static_cast<uint64_t>(product) >= leftOver) return static_cast<size_t>(product >> 64);
  }
}

VaultItem newItem(const std::string& name, const std::vector<KeptSecret>& items) {
  VaultItem item;
  item.name = name;
  item.setCollection(VaultShelf::home(name, items));
  return item;
}

}  // namespace

std::string PasswordMaker::make(int64_t length, bool symbols, const std::function<uint64_t()>& random) {
  std::vector<std::string_view> classes = {small, capitals, digits};
  if (symbols) classes.push_back(signs);
  std::string pool, password;
  for (std::string_view each : classes) {
    pool += each;
    password += each[below(each.size(), random)];
  }
  while (static_cast<int64_t>(password.size()) < length) password += pool[below(pool.size(), random)];
  for (size_t at = 0; at + 1 < password.size(); at++) {
    std::swap(password[at], password[at + below(password.size() - at, random)]);
  }
  return password;
}

void keepMade(SecretStore& store, const MadePassword& made, const CorePolicy& policy, double at) {
  store.asOne([&](SecretStore& store) {
    const std::vector<KeptSecret> items = store.items();
    const KeptSecret* existing = current(items, made.name);
    VaultItem item = existing ? existing->item : newItem(made.name, items);
    item.plain = false;
    if (made.collection) item.setCollection(made.collection);
    if (made.account) item.kind = VaultKind::login(*made.account);
    if (made.site) {
      const VaultPlace place{*made.site};
      if (std::ranges::find(item.places, place) == item.places.end()) item.places.push_back(place);
    }
    if (existing) return change(store, std::move(item), made.password, {}, policy, at);
    store.keep(VaultValue{.main = made.password, .changed = at}.stored(), item);
  });
}

}  // namespace PlimCore
