#include "PlimCore/Shared/SignInPlace.h"

namespace PlimCore {

std::string SignInPlace::text() const {
  const WebOrigin* page = origin();
  if (!page) return *bundleID();
  return page->scheme == WebOrigin::Scheme::https && !page->port ? page->host : page->text();
}

std::string SignInPlace::shown() const {
  const App* its = std::get_if<App>(&value);
  return its && !its->window.empty() ? its->bundleID + " (" + its->window + ")" : text();
}

}  // namespace PlimCore
