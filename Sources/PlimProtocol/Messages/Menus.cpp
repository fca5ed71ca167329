#include "PlimProtocol/Messages/Menus.h"

namespace PlimProtocol {

BASE_FIELDS(MenuRequest) { field("path", it.path); }

BASE_FIELDS(MacMenuItem) {
  field("path", it.path);
  field("enabled", it.enabled);
  field("shortcut", it.shortcut);
  field("submenu", it.submenu);
}

BASE_FIELDS(MacMenu) {
  field("app", it.app);
  field("path", it.path);
  field("items", it.items);
  field("problem", it.problem);
}

}  // namespace PlimProtocol
