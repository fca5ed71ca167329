#include "PlimDevice/Reach/LinkWay.h"

#include "PlimCore/Reach/NATPMP.h"

namespace PlimCore {

using PlimWords::phrase;

LinkRoute routeOf(const std::string& address, PathKind kind) {
  if (kind == PathKind::relay) return LinkRoute::relay;
  return NATPMP::isPublic(address) ? LinkRoute::outside : LinkRoute::near;
}

std::string nameOf(LinkRoute route, PlimWords::Lang lang) {
  const PlimWords::Phrase names[] = {phrase("같은 네트워크"), phrase("밖에서 바로"), phrase("릴레이")};
  return say(names[static_cast<size_t>(route)], lang);
}

std::string nameOf(LinkTry trying, PlimWords::Lang lang) {
  const PlimWords::Phrase names[] = {phrase("바로 잇기"), phrase("길 뚫기"), phrase("릴레이")};
  return say(names[static_cast<size_t>(trying)], lang);
}

std::string doing(LinkTry trying, PlimWords::Lang lang) {
  const PlimWords::Phrase texts[] = {phrase("Mac의 주소로 다시 잇는 중"), phrase("Mac과 길을 뚫는 중"),
                                     phrase("릴레이로 잇는 중")};
  return say(texts[static_cast<size_t>(trying)], lang);
}

}  // namespace PlimCore
