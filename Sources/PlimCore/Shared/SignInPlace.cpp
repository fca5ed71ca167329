#include "PlimCore/Shared/SignInPlace.h"

namespace PlimCore {

std::string SignInPlace::text() const {
  const WebOrigin* page = origin();
  if (!page) return *bundleID();
  return page->scheme == WebOrigin::Scheme::https && !page->port ? page->host : page->text();
}

}  // namespace PlimCore
