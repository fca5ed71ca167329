#pragma once

#include <string>
#include <string_view>

#include "PlimWords/Phrase.h"

/// The pages that a browser shows while a remote agent signs in.
namespace PlimMCP::SignInPage {

struct Waiting {
  std::string key;  ///< of the sign-in
  std::string asker;
  std::string number;    ///< for the person to compare
  bool isTyped = false;  ///< the person types it into a card of plim's, as too many others wait
  double left = 0;       ///< seconds
  double life = 0;       ///< of the whole sign-in, in seconds
};

/// What a browser reads that asks with that header "Accept-Language".
PlimWords::Lang languageOf(std::string_view accepted);

// `fonts` is the address of the service that has the fonts.

/// Asks for itself again every two seconds.
std::string waiting(const Waiting& now, PlimWords::Lang lang, const std::string& fonts);

enum class End {
  timedOut,
  unknown  ///< nothing is known of the sign-in: it came to its end before, or the host has restarted since
};
std::string ended(End end, PlimWords::Lang lang, const std::string& fonts);

}  // namespace PlimMCP::SignInPage
