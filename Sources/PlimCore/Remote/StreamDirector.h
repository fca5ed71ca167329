#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <variant>
#include <vector>

namespace PlimCore {

struct CorePolicy;

/// Decides what the one screen capture shows to the devices that watch. It is told what happens and answers with what
/// is to be done; its owner does it. Times are seconds on one monotonic clock.
class StreamDirector {
 public:
  struct Source {
    enum class Kind { display, window };

    Kind kind = Kind::display;
    uint32_t id = 0;

    static Source display(uint32_t id) { return {Kind::display, id}; }
    static Source window(uint32_t id) { return {Kind::window, id}; }
    bool operator==(const Source&) const = default;
  };
  struct Window {
    uint32_t id = 0;
    std::optional<std::string> bundleID;
    bool operator==(const Window&) const = default;
  };

  /// Bring the window to the front for somebody.
  struct Focus {
    uint32_t window;
    std::string by;
    bool operator==(const Focus&) const = default;
  };
  struct Show {
    Source source;
    bool operator==(const Show&) const = default;
  };
  /// Call `wake` at that time.
  struct Wake {
    double at;
    bool operator==(const Wake&) const = default;
  };
  /// Launch the application for somebody.
  struct Open {
    std::string bundleID;
    std::string by;
    bool operator==(const Open&) const = default;
  };
  struct Stop {
    bool operator==(const Stop&) const = default;
  };
  using Effect = std::variant<Focus, Show, Wake, Open, Stop>;
  using Effects = std::vector<Effect>;

  StreamDirector(const CorePolicy& policy, uint32_t main);

  uint32_t main() const { return main_; }
  const Source& active() const { return active_; }
  bool watched() const { return watched_; }

  /// Somebody chose what to see.
  Effects pick(const Source& source, const std::string& by);
  /// Somebody asked for an application: its window is shown once it is there.
  Effects launch(const std::string& bundleID, const std::string& by, double now);
  /// The windows that can be shown now.
  Effects listed(std::vector<Window> windows, double now);
  Effects displays(const std::vector<uint32_t>& ids, uint32_t main);
  Effects gone(uint32_t window);
  /// The capture shows this now.
  void started(const Source& source);
  Effects failed(const Source& source, double now);
  /// Whether any device watches.
  Effects watch(bool watched);
  /// The capture ended by itself.
  Effects captureStopped(double now);
  Effects wake(double now);

 private:
  struct Restart {
    Source source;
    double at;
  };
  struct Launch {
    std::string bundleID;
    std::string by;
    double until;
  };

  Effects choose(const Source& source, const std::string& by);
  Effects fallBack();
  Effects restartLater(const Source& source, double now);
  Effects visible(Effects effects) const;

  const CorePolicy& policy_;
  uint32_t main_;
  Source active_;                 // what the capture shows
  std::optional<Source> wanted_;  // what it was asked to show and does not yet
  std::vector<Window> windows_;
  std::optional<std::set<uint32_t>> displays_;  // missing until they were told
  uint32_t home_;                               // the display to go back to
  std::optional<Restart> restart_;
  std::optional<Launch> launching_;
  bool watched_ = false;
};

}  // namespace PlimCore
