#pragma once

#include <optional>
#include <string>

#include "PlimBrowserEngine/Tabs/Tabs.h"
#include "PlimCore/SignIn/SignInLook.h"

namespace PlimBrowserEngine {

/// How the page looks to somebody who signs in, with up to so many of its frames; missing when it cannot be told.
std::optional<PlimCore::SignInLook> lookAtSignIn(Tabs& tabs, const std::string& tab, int64_t frames);

}  // namespace PlimBrowserEngine
