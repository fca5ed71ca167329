#include "PlimMCP/Needs/NeedTool.h"

#include <algorithm>

#include "Base/Time/Date.h"
#include "PlimCore/Person/PlimNeeds.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {

using PlimCore::PlimNeed;

namespace {

JSON json(const PlimNeed& need) {
  JSON::Object json = {{"id", need.id},
                       {"at", Base::Date{need.at}.iso8601()},
                       {"door", need.door == PlimCore::AgentDoor::remote ? "remote" : "mac"},
                       {"doing", need.doing},
                       {"blocked", need.blocked},
                       {"need", need.need}};
  if (need.client) json["client"] = *need.client;
  if (need.answer) json["answer"] = *need.answer;
  if (need.answeredAt) json["answered_at"] = Base::Date{*need.answeredAt}.iso8601();
  return json;
}

JSON::Array firstOf(const std::vector<PlimNeed>& needs, size_t count) {
  JSON::Array list;
  for (size_t i = 0; i < std::min(count, needs.size()); i++) list.push_back(json(needs[i]));
  return list;
}

ToolResult file(CoreRunner& runner, const Call& call) {
  auto text = [&](std::string_view key) {
    return runner.filter.hide(ToolArguments::string(key, call.arguments), PlimCore::TextSource::summary);
  };
  PlimCore::NeedDraft draft{.client = call.caller.client, .door = runner.door};
  draft.doing = text("doing");
  draft.blocked = text("blocked");
  draft.need = text("need");
  if (auto refusal = draft.refusal(runner.policy)) throw ArgumentError(*refusal);
  const PlimNeed need = runner.needs->add(std::move(draft), runner.wall.since1970());
  return {.structured = {{"id", need.id},
                         {"open", runner.needs->open().size()},
                         {"note",
                          "kept for plim's developers, who answer it here (report_need with all: true shows answers). "
                          "Go on with the task another way, or tell the person what is in the way"}}};
}

ToolResult close(CoreRunner& runner, const JSON::Object& arguments) {
  const std::string id = ToolArguments::string("id", arguments);
  const std::string answer = ToolArguments::string("answer", arguments);
  try {
    const PlimNeed need = runner.needs->close(id, answer, runner.wall.since1970());
    return {.structured = {{"id", need.id},
                           {"state", Base::textOf(need.state)},
                           {"note", "agents read it with all: true, and the person on plim's history page"}}};
  } catch (const PlimCore::NeedError& error) {
    throw ArgumentError(error.what());
  }
}

ToolResult list(const CoreRunner& runner, bool all) {
  const auto most = static_cast<size_t>(runner.policy.needsShown);
  const std::vector<PlimNeed> open = runner.needs->open();
  std::vector<PlimNeed> closed = runner.needs->all();
  std::erase_if(closed, [](const PlimNeed& need) { return need.state != PlimNeed::State::closed; });

  JSON::Object answer = {{"open", firstOf(open, most)}, {"closed", closed.size()}};
  if (open.size() > most) answer["open_left_out"] = open.size() - most;
  if (all) answer["answers"] = firstOf(closed, most);
  answer["note"] = open.empty() ? "no open need"
                                : "oldest first. plim's developers close one they dealt with: close {id, answer}, one "
                                  "line (built in #123, already there as …, or why not)";
  return {.structured = std::move(answer)};
}

}  // namespace

ToolResult reportNeed(CoreRunner& runner, const Call& call) {
  if (!runner.needs) throw ToolFailure("failed", "this computer keeps no needs");
  const JSON::Object& arguments = call.arguments;
  if (const JSON* wish = arguments.find("close"); wish && wish->object()) return close(runner, *wish->object());
  if (arguments.contains("doing") || arguments.contains("blocked") || arguments.contains("need")) {
    return file(runner, call);
  }
  return list(runner, arguments.isTrue("all"));
}

}  // namespace PlimMCP
