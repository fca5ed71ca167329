#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Desktop/Geometry.h"
#include "Desktop/Picture.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Secrets/TextSource.h"
#include "PlimHost/Reader/SecretFrames.h"
#include "PlimMCP/Runner/Shot.h"

namespace Desktop {
class Apps;
class Capture;
class TextReader;
}  // namespace Desktop
namespace PlimCore {
struct Policy;
class SecretFilter;
}  // namespace PlimCore

namespace plim_host {

/// Takes the pictures that agents see. None leaves it before every secret in it is covered.
class AgentCapture {
 public:
  /// All of it outlives this object.
  struct Services {
    const PlimCore::Policy& policy;
    const PlimCore::SecretFilter& filter;
    Desktop::Capture& capture;
    Desktop::TextReader& reader;
    Desktop::Windows& windows;
    Desktop::Apps& apps;
    /// What to cover in that part of the screen, or of that window wherever it is.
    std::function<Covers(const Desktop::Rectangle&, std::optional<uint32_t> window)> covers;
  };

  struct Still {
    Desktop::Picture picture;
    PlimMCP::ShotGeometry geometry;
    int64_t hidden = 0;      ///< how many secrets are covered
    bool unchecked = false;  ///< windows that could not be looked through are covered whole
    bool moved = false;      ///< windows seemed to move meanwhile
  };

  explicit AgentCapture(Services services) : services_(std::move(services)) {}

  /// The region is in points of the screen; the picture's longer side has at most `longEdge` pixels. `pointer`: it is
  /// drawn into the picture. Waits for windows that move, as one does that is being minimized. Throws.
  Still still(const PlimMCP::ShotSource& source, const std::optional<Desktop::Rectangle>& region, int64_t longEdge,
              bool pointer = true) const;
  /// What a window shows, with its secrets: only to be compared with, never for an agent. Throws.
  struct Plain {
    Desktop::Picture picture;
    Desktop::Point corner;
  };
  Plain plain(uint32_t window) const;
  /// The application's window that lies in front of its others.
  std::optional<uint32_t> frontWindow(const std::string& bundleID) const;

 private:
  struct Subject;
  Still once(const Subject& subject, const PlimMCP::ShotSource& source, const std::optional<Desktop::Rectangle>& region,
             int64_t longEdge, bool pointer) const;
  /// Where the window lies, or all that show.
  std::map<uint32_t, Desktop::Rectangle> framesOf(std::optional<uint32_t> window) const;
  Subject subjectOf(const PlimMCP::ShotSource& source, const std::optional<Desktop::Rectangle>& region) const;
  std::optional<Desktop::Point> frontCenter() const;
  /// The open menus and tips of a window's application that lie before it, and the area of all together.
  struct Over {
    std::vector<Desktop::Window> popups;
    Desktop::Rectangle area;
  };
  Over popupsOver(uint32_t window, const Desktop::Rectangle& frame) const;
  struct Place {
    PlimCore::TextPlace text;
    std::optional<double> right;  ///< where the window ends, in points of the screen
  };
  Place placeAt(const std::vector<Desktop::Window>& shown, std::optional<uint32_t> only, Desktop::Point point) const;
  Desktop::Picture picturing(const Subject& subject, const Over& over) const;
  std::optional<std::vector<PlimCore::AXNode::Rect>> secretsIn(const Desktop::Window& window,
                                                               const Desktop::Rectangle& slit,
                                                               const Desktop::Picture& picture,
                                                               const Desktop::Rectangle& area) const;

  const Services services_;
};

}  // namespace plim_host
