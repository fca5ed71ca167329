#include "PlimMCP/Observe/AnswerParts.h"

namespace PlimMCP {

JSON frameJSON(const PlimCore::AXNode::Rect& frame) {
  return {{"x", frame.x}, {"y", frame.y}, {"width", frame.width}, {"height", frame.height}};
}

void addMissing(JSON::Object& answer, const JSON& more) {
  if (!more.object()) return;
  for (const auto& [key, value] : *more.object()) {
    if (!answer.contains(key)) answer[key] = value;
  }
}

}  // namespace PlimMCP
