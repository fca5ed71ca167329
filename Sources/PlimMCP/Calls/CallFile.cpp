#include "PlimMCP/Calls/CallFile.h"

#include "Base/Text/Text.h"
#include "PlimCore/Files/PlimFolder.h"

namespace PlimMCP {
namespace {

using PlimCore::AgentCall;

std::string lineOf(const AgentCall& call) {
  return Base::toJSON(call).encoded({.escapeSlash = true, .exactWholes = true});
}

}  // namespace

CallFile::CallFile() : CallFile(PlimCore::PlimFolder::path() / "agent-calls.jsonl") {}

std::vector<AgentCall> CallFile::read() const {
  std::vector<AgentCall> calls;
  std::string bytes = Base::readFile(path_).value_or("");
  for (std::string_view line : Base::split(bytes, '\n')) {
    try {
      calls.push_back(Base::fromJSON<AgentCall>(Base::JSON::parse(line)));
    } catch (const Base::JSONError&) {  // a torn line
    }
  }
  return calls;
}

void CallFile::add(const std::vector<AgentCall>& calls) const {
  std::vector<std::string> lines;
  for (const AgentCall& call : calls) lines.push_back(lineOf(call));
  if (!lines.empty()) Base::appendLine(path_, Base::joined(lines, "\n"));  // all of them in one write
}

int64_t CallFile::trim(double now, double days, size_t most) const {
  std::vector<AgentCall> calls = read();
  size_t before = calls.size();
  std::vector<AgentCall> kept = AgentCall::kept(std::move(calls), now, days, most);
  if (kept.size() == before) return 0;
  std::string bytes;
  for (const AgentCall& call : kept) bytes += lineOf(call) + "\n";
  Base::writeFile(path_, bytes);
  return static_cast<int64_t>(before - kept.size());
}

}  // namespace PlimMCP
