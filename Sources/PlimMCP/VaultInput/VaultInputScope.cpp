#include "PlimMCP/VaultInput/VaultInputScope.h"

#include <algorithm>

namespace PlimMCP {
namespace {

using PlimCore::VaultAgents;
using PlimCore::VaultItem;
using PlimCore::VaultPlace;
using PlimCore::VaultSite;
using PlimCore::WebOrigin;

std::string collectionOf(const Base::JSON& json) {
  const std::string& name = saidIn(json);
  if (VaultItem::collectionName(name) != name) ClosedObject::refuse();
  return name;
}

VaultPlace placeOf(const Base::JSON& json) {
  const ClosedObject place(json);
  if (place.has("app") && place["app"].string()) {
    place.fields({"app"});
    const std::string& app = place.text("app");
    if (!VaultPlace::isBundleID(app)) ClosedObject::refuse();
    return VaultPlace::app(app);
  }
  place.fields({"site", "match"});
  const std::string& site = place.text("site");
  std::optional<WebOrigin> origin = WebOrigin::of(site);
  if (!origin || origin->text() != site) ClosedObject::refuse();
  return VaultPlace::site(std::move(*origin), place.choice<VaultSite::Match>("match"));
}

template <class T, class Key>
std::vector<T> inOrder(const Base::JSON::Array& list, T (*read)(const Base::JSON&), Key key) {
  std::vector<T> found;
  for (const Base::JSON& each : list) found.push_back(read(each));
  std::ranges::sort(found, {}, key);
  if (std::ranges::adjacent_find(found) != found.end()) ClosedObject::refuse();
  return found;
}

Base::JSON jsonOf(const VaultPlace& place) {
  if (const std::string* app = place.bundleID()) return {{"app", *app}};
  return {{"site", place.site()->origin.text()}, {"match", Base::textOf(place.site()->match)}};
}

}  // namespace

std::string VaultInputScope::sortKey(const VaultPlace& place) {
  if (const std::string* app = place.bundleID()) return "app:" + *app;
  return "site:" + place.site()->origin.text() + ":" + std::string(Base::textOf(place.site()->match));
}

VaultInputScope VaultInputScope::parse(const ClosedObject& object, bool accountReference) {
  if (accountReference) {
    object.fields({"name", "kind", "collections", "places", "agents"}, {"account_ref"});
  } else {
    object.fields({"name", "kind", "collections", "places", "agents"});
  }
  VaultInputScope scope{.name = object.name("name"),
                        .kind = object.choice<Kind>("kind"),
                        .collections = inOrder(object.list("collections"), collectionOf, std::identity()),
                        .places = inOrder(object.list("places"), placeOf, sortKey),
                        .agents = object.choice<VaultAgents>("agents")};
  if (scope.agents == VaultAgents::none) ClosedObject::refuse();
  return scope;
}

Base::JSON recordToJSON(const VaultInputScope& it, const Base::JSONForm&) {
  Base::JSON::Array places;
  for (const VaultPlace& each : it.places) places.push_back(jsonOf(each));
  return {{"name", it.name},
          {"kind", Base::textOf(it.kind)},
          {"collections", Base::toJSON(it.collections)},
          {"places", std::move(places)},
          {"agents", Base::textOf(it.agents)}};
}

void recordFromJSON(VaultInputScope& it, const Base::JSON& json, const Base::JSONForm&) {
  it = checkedAgain([&] { return VaultInputScope::parse(ClosedObject(json)); });
}

}  // namespace PlimMCP
