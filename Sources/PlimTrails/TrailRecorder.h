#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "PlimTrails/Trail.h"

namespace PlimTrails {

/// How much of a text may have gone into a password field, so that no trail may hold it.
enum class TrailSecret { none, behindTab /*or a Return*/, all };

/// What was seen of a step that no trail keeps, but its making needs.
struct TrailSeen {
  TrailSecret secret = TrailSecret::none;
  std::optional<TrailRowSeen> row = {};          ///< the one around the element
  std::string element = {};                      ///< its id, which tells what the agent had seen of it
  std::vector<TrailField> fields = {};           ///< those before the element
  std::string held = {};                         ///< what stood in the field of one line that a text went into
  std::optional<TrailOffer> offer = {};          ///< of the element
  std::shared_ptr<const TrailNode> window = {};  ///< the texts of the window before the step, as far as they were seen
  bool operator==(const TrailSeen&) const = default;
};

/// A tool call that was noted: a step that can be played again, or why it cannot.
struct TrailDeed {
  int64_t number = 0;
  std::optional<TrailStep> step;
  std::optional<std::string> refusal;
  std::optional<TrailStart> before;  ///< where a trail that begins with it starts
  TrailSeen seen = {};
  bool operator==(const TrailDeed&) const = default;
};

/// What an agent reads that cannot keep or run a trail.
struct TrailRefusal {
  std::string code;
  std::string message;
  bool operator==(const TrailRefusal&) const = default;
};

/// Remembers an agent's recent tool calls and makes trails of them. A plain value: its owner puts calls in order.
class TrailRecorder {
 public:
  explicit TrailRecorder(TrailPolicy policy) : policy_(std::move(policy)) {}

  const std::vector<TrailDeed>& deeds() const { return deeds_; }  ///< oldest first, numbered without gaps

  /// Both give the number of the deed.
  int64_t note(TrailStep step, std::optional<TrailStart> before, TrailSeen seen = {});
  int64_t noteUnkept(const std::string& tool, const std::string& why);

  struct Wish {
    std::string name;
    std::string about;
    int64_t from = 0;  ///< the number of the first deed
    TrailCheck check;
    TrailParameters params;  ///< with the texts that were used this time
  };
  /// A trail of the deeds from one on. `screen`: the checked application as it is now.
  std::variant<Trail, TrailRefusal> keep(const Wish& wish, const std::optional<TrailNode>& screen, Base::Date at) const;

 private:
  int64_t add(TrailDeed deed);
  std::optional<TrailRefusal> refusalOf(const Wish& wish) const;
  std::optional<TrailRefusal> refusalOf(const Wish& wish, size_t first) const;
  std::optional<TrailRefusal> refusalOf(const Wish& wish, std::span<const TrailDeed> deeds,
                                        const TrailNode& screen) const;

  TrailPolicy policy_;
  std::vector<TrailDeed> deeds_;
  int64_t next_ = 1;
};

}  // namespace PlimTrails
