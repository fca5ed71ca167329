#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "PlimCore/Browser/Block.h"
#include "PlimWords/Phrase.h"

namespace PlimBrowserEngine {

/// How the agent browser reaches the person. Any thread may call.
struct BrowserPerson {
  /// Chooses how a block is met, at once.
  std::function<PlimCore::Way(const PlimCore::Block&)> way;
  /// Asks on a card; missing when nobody chose within so many seconds.
  std::function<std::optional<PlimCore::AskChoice>(const PlimWords::Phrase& question,
                                                   const std::vector<PlimCore::AskChoice>& choices, double wait)>
      ask;
  /// Holds the text of a private key that a page gave; the reference for it, or nothing for other texts.
  std::function<std::optional<std::string>(const std::string& text)> holdKey;
};

}  // namespace PlimBrowserEngine
