#include "PlimMCP/VaultInput/VaultInputGrant.h"

namespace PlimMCP {
namespace {

VaultInputGrant parsed(const ClosedObject& object) {
  object.fields({"v", "store_id", "mode", "item"});
  object.version();
  VaultInputGrant grant{object.text("store_id"), object.choice<VaultInputGrant::Mode>("mode"),
                        VaultInputScope::parse(object.object("item"))};
  const bool isNewLogin =
      grant.mode == VaultInputGrant::Mode::create && grant.item.kind == VaultInputScope::Kind::login;
  if (isNewLogin && grant.item.places.empty()) ClosedObject::refuse();
  return grant;
}

}  // namespace

Base::JSON recordToJSON(const VaultInputGrant& it, const Base::JSONForm&) {
  return {{"v", 1}, {"store_id", it.storeID}, {"mode", Base::textOf(it.mode)}, {"item", Base::toJSON(it.item)}};
}

void recordFromJSON(VaultInputGrant& it, const Base::JSON& json, const Base::JSONForm&) {
  it = checkedAgain([&] { return parsed(ClosedObject(json)); });
}

}  // namespace PlimMCP
