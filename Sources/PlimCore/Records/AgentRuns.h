#pragma once

#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "PlimCore/Records/CardAnswers.h"

/// The history as stories: what one agent did without a long pause is a run, each thing it said it does is a chapter.
namespace PlimCore {

/// One deed, or the same one several times in a row.
struct RunStep {
  AgentDeed deed;
  std::vector<double> times;       ///< when each of them was, the first is the deed's own
  std::optional<CardAnswer> card;  ///< the card that belonged to it
  bool operator==(const RunStep&) const = default;
};

struct RunChapter {
  std::optional<std::string> said;  ///< the summary that opened it; none before the first
  std::vector<RunStep> steps;
  bool operator==(const RunChapter&) const = default;
};

struct AgentRun {
  AgentDoor door = AgentDoor::local;
  std::optional<std::string> client;
  std::vector<AgentDeed> deeds;   ///< oldest first
  std::vector<CardAnswer> cards;  ///< oldest first

  double start() const { return deeds.empty() ? 0 : deeds.front().at; }
  double end() const { return deeds.empty() ? 0 : deeds.back().at; }
  std::string id() const;
  /// The card that belongs to a deed, by the deed's place in the list.
  std::map<size_t, CardAnswer> cardsByDeed() const;
  std::vector<RunChapter> chapters() const;

  bool operator==(const AgentRun&) const = default;
};

namespace AgentRuns {
struct Cut {
  std::vector<AgentRun> runs;     ///< the one that ended last comes first
  std::vector<CardAnswer> loose;  ///< cards that belong to none, newest first
};
/// A pause of more than `gap` seconds ends a run.
Cut runs(std::vector<AgentDeed> deeds, std::vector<CardAnswer> cards, double gap);
}  // namespace AgentRuns

enum class DeedKind { read, command, app, link, pointer, typing, file, vault, other };
constexpr auto textsOf(DeedKind) {
  using enum DeedKind;
  return Base::texts<DeedKind>({{read, "read"},
                                {command, "command"},
                                {app, "app"},
                                {link, "link"},
                                {pointer, "pointer"},
                                {typing, "typing"},
                                {file, "file"},
                                {vault, "vault"},
                                {other, "other"}});
}
/// By the name in the deed's ask.
DeedKind deedKind(std::string_view name);

}  // namespace PlimCore
