#pragma once

#include <sys/types.h>

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Base/Files/Files.h"
#include "PlimCore/Browser/ScreenShape.h"
#include "PlimCore/Outline/AXNode.h"
#include "PlimCore/Secrets/TextSource.h"

namespace PlimCore {
struct BrowserPolicy;
class SecretFilter;
}  // namespace PlimCore

/// What the agent browser asks of the desktop that it runs on. Any thread.
namespace PlimBrowserEngine {

class ChromeHost {
 public:
  struct Program {
    std::string path;
    std::optional<std::string> version;
  };

  virtual ~ChromeHost() = default;

  /// The browser to start. Throws PlimCore::BrowserUnavailable when none is installed.
  virtual Program executable(const PlimCore::BrowserPolicy& policy) = 0;
  /// Missing without a display.
  virtual std::optional<PlimCore::ScreenShape> screen() = 0;
  virtual bool isChrome(pid_t pid) = 0;
  virtual std::vector<std::string> extraArguments() { return {}; }
  /// Called each time before the browser is started with that profile.
  virtual void beforeStart(const Base::Path& profile, const PlimCore::BrowserPolicy& policy) = 0;
  virtual void bringToFront(pid_t pid) = 0;
  /// Whether the request reached it.
  virtual bool askToQuit(pid_t pid) = 0;
  /// The number of its window.
  virtual std::optional<uint32_t> window(pid_t pid) = 0;
};

/// Covers the secrets in pictures of the agent browser's pages.
class ShotPainter {
 public:
  struct Covered {
    std::string png;
    int width = 0, height = 0;
    int64_t hidden = 0;  ///< how many secrets
  };
  /// The boxes of the secret fields that the browser knows of, for a picture of that size in pixels.
  using Known = std::function<std::vector<PlimCore::AXNode::Rect>(int width, int height)>;

  virtual ~ShotPainter() = default;
  /// `at` is the page that shows. Throws when it cannot tell where the secrets are: then nobody may see the picture.
  virtual Covered covered(const std::string& png, const Known& known, const PlimCore::TextPlace& at,
                          const PlimCore::BrowserPolicy& policy, const PlimCore::SecretFilter& filter) = 0;
};

}  // namespace PlimBrowserEngine
