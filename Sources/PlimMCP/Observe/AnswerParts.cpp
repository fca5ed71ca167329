#include "PlimMCP/Observe/AnswerParts.h"

#include <cmath>
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Texts/AgentText.h"

namespace PlimMCP {

JSON frameJSON(const PlimCore::AXNode::Rect& frame) {
  // A part of a point tells an agent nothing, and pages have many.
  return {{"x", std::round(frame.x)},
          {"y", std::round(frame.y)},
          {"width", std::round(frame.width)},
          {"height", std::round(frame.height)}};
}

std::optional<std::string> gapIn(const PlimCore::AXSnapshot& snapshot) {
  if (!snapshot.answered) return snapshot.app + " was busy and did not tell all of it; look again";
  if (snapshot.loading) return "a page is still loading; look again for the rest";
  if (!snapshot.truncated || snapshot.searched == true) return std::nullopt;
  return snapshot.searched ? "it holds more than could be looked through; narrow it down, or use its own search"
                           : "it holds more than is read at once; find with text looks through all of it";
}

void addMissing(JSON::Object& answer, const JSON& more) {
  if (!more.object()) return;
  for (const auto& [key, value] : *more.object()) {
    if (!answer.contains(key)) answer[key] = value;
  }
}

PlimCore::TextSource shownBy(const std::optional<std::string>& app) {
  return PlimCore::TextSource::element("AXWindow", {.app = app});
}

JSON::Array notesJSON(const std::vector<std::string>& notes, const std::optional<std::string>& app,
                      const CoreRunner& runner) {
  JSON::Array all;
  for (const std::string& each : notes) {
    const std::string shown = runner.filter.hide(each, shownBy(app));
    all.push_back(PlimCore::AgentText::cut(shown, static_cast<size_t>(runner.policy.agentTextChars)));
  }
  return all;
}

}  // namespace PlimMCP
