#include "PlimCore/Vault/ChangedNote.h"

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimCore {

std::string nameOfChanged(SecretStore& store, const TypedItem& note,
                          const std::function<bool(const std::string&, const std::string&)>& isTheirs) {
  const std::vector<KeptSecret> items = store.items();
  std::string name = note.name;
  for (int number = 2; const KeptSecret* kept = current(items, name); number++) {
    if (kept->item.kind.isNote()) {
      const std::string text = VaultValue::of(store.value(name).value_or("")).main;
      if (text == note.secret || isTheirs(name, text)) break;
    }
    const std::string end = "-" + std::to_string(number);
    name = std::string(Base::first(note.name, SecretRef::maxName - end.size())) + end;
  }
  return name;
}

}  // namespace PlimCore
