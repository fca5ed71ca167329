#pragma once

#include <string>

/// The pages that a browser shows while a remote agent signs in.
namespace PlimMCP::SignInPage {

struct Waiting {
  std::string key;  ///< of the sign-in
  std::string asker;
  std::string number;  ///< for the person to compare
  double left = 0;     ///< seconds
  double life = 0;     ///< of the whole sign-in, in seconds
};

/// Asks for itself again every two seconds. `fonts` is the address of the service that has the fonts.
std::string waiting(const Waiting& now, const std::string& fonts);
std::string timedOut(const std::string& fonts);

}  // namespace PlimMCP::SignInPage
