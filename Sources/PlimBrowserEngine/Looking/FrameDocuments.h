#pragma once

#include <memory>
#include <string>

#include "PlimBrowserEngine/Tabs/Tabs.h"

namespace PlimBrowserEngine {

/// What the frames of a tab show now, as the browser itself tells: a script in the page could name any site. Both leave
/// out what has just gone.
PageDocuments documentsOf(Tabs& tabs, const Tab& tab);
/// The same for one frame that runs in that session; missing when it is gone.
std::shared_ptr<const PageDocument> documentIn(Tabs& tabs, const Tab& tab, const std::string& session,
                                               const std::string& frame);

}  // namespace PlimBrowserEngine
