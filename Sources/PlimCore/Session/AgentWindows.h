#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "PlimCore/Session/Interfaces.h"

namespace PlimCore {

/// In which window of an application each agent works. Keys go to whatever window their application has in front, and
/// where the person has one there too, what an agent types would end up in theirs.
class AgentWindows {
 public:
  /// An agent, by its identity, and the application in which it works.
  using Place = std::pair<std::string, std::string>;
  /// A step that an agent has done.
  struct Step {
    double began = 0;
    AppWindows before;
    AppWindows after;
    std::optional<uint32_t> aimed = {};  ///< the window of the element or point that it was done to
    bool opens = false;                  ///< a document or page, in whatever window

    /// The one window that it opened; missing where there are none or several.
    std::optional<uint32_t> opened() const;
  };

  /// Throws FocusChanged when keys for the application would go into another window than the agent means: that of its
  /// last step there, or one that has come up since.
  void check(const Place& place, const AppWindows& now) const;
  /// The same for an element in that window, of a step that goes on from the last one.
  void check(const Place& place, const AppWindows& now, uint32_t window) const;
  void note(const Place& place, const Step& step, double at);
  /// That of its last step there, as long as it is among these.
  std::optional<uint32_t> last(const Place& place, const AppWindows& now) const;

 private:
  struct Work {
    uint32_t window = 0;  ///< in which the last step ended
    double at = 0;
    std::set<uint32_t> others;         ///< that were there too
    std::map<uint32_t, double> steps;  ///< when the agent last did something in each

    /// Whether the person was the last to do something there.
    bool isPersons(uint32_t window, const AppWindows& now) const;
  };

  std::map<Place, Work> works_;
};

}  // namespace PlimCore
