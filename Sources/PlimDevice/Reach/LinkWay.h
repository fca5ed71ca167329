#pragma once

#include <optional>
#include <string>

#include "Base/JSON/Record.h"
#include "PlimCore/Reach/PathTable.h"
#include "PlimWords/Phrase.h"

/// How a device's link runs, in words for the person.
namespace PlimCore {

enum class LinkRoute { near, outside, relay };
constexpr auto textsOf(LinkRoute) {
  return Base::texts<LinkRoute>(
      {{LinkRoute::near, "near"}, {LinkRoute::outside, "outside"}, {LinkRoute::relay, "relay"}});
}

/// What is being tried, each after the one before.
enum class LinkTry { addresses, punch, relay };

struct LinkWay {
  std::optional<LinkRoute> route;  ///< missing while there is no link
  LinkTry trying = LinkTry::addresses;
  bool operator==(const LinkWay&) const = default;
};

LinkRoute routeOf(const std::string& address, PathKind kind);
std::string nameOf(LinkRoute route, PlimWords::Lang lang);
std::string nameOf(LinkTry trying, PlimWords::Lang lang);
/// What is being done, while it lasts.
std::string doing(LinkTry trying, PlimWords::Lang lang);

}  // namespace PlimCore
