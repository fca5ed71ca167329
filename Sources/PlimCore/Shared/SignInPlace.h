#pragma once

#include <string>
#include <utility>
#include <variant>

#include "PlimCore/Shared/WebOrigin.h"

namespace PlimCore {

/// Where a login is used or a value lands: a web page or an application.
struct SignInPlace {
  struct App {
    std::string bundleID;
    std::string window = {};  ///< the title of its window, for people; it changes with what the window shows
    bool operator==(const App& other) const { return bundleID == other.bundleID; }
  };

  std::variant<WebOrigin, App> value;

  static SignInPlace page(WebOrigin origin) { return {std::move(origin)}; }
  static SignInPlace app(std::string bundleID, std::string window = {}) {
    return {App{std::move(bundleID), std::move(window)}};
  }

  const WebOrigin* origin() const { return std::get_if<WebOrigin>(&value); }
  const std::string* bundleID() const {
    const App* app = std::get_if<App>(&value);
    return app ? &app->bundleID : nullptr;
  }
  /// As people and agents read it: the bundle id, or the page's origin, of which an ordinary https page shows the host.
  std::string text() const;
  /// For a card: with the title of the window.
  std::string shown() const;

  bool operator==(const SignInPlace&) const = default;
};

}  // namespace PlimCore
