#include "PlimMCP/Calls/CallFile.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

#include "Base/Text/Text.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Records/NewestKept.h"

namespace PlimMCP {
namespace {

using PlimCore::AgentCall;

std::string lineOf(const AgentCall& call) {
  return Base::toJSON(call).encoded({.escapeSlash = true, .exactWholes = true});
}

/// A call as it stands in the file. A month of whole records would take more memory than all else that the host holds.
struct Line {
  double at = 0;
  std::string_view text;
};

/// Those that are whole.
std::vector<Line> linesOf(std::string_view bytes) {
  std::vector<Line> lines;
  for (std::string_view text : Base::split(bytes, '\n')) {
    try {
      const Base::JSON call = Base::JSON::parse(text);
      if (const Base::JSON* at = call["at"]) lines.push_back({at->number().value_or(0), text});
    } catch (const Base::JSONError&) {  // a torn line
    }
  }
  return lines;
}

void flush(const Base::Path& path) {
  const Base::Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
  if (!file || fdatasync(file.get()) < 0) throw Base::FileError("could not be flushed to the disk", path, errno);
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
  if (lines.empty()) return;
  const bool isNew = !Base::changeDate(path_);
  Base::appendLine(path_, Base::joined(lines, "\n"));  // all of them in one write
  flush(path_);
  if (isNew) Base::flushFolder(path_.parent_path());
}

int64_t CallFile::trim(double now, double days, size_t most) const {
  const std::string bytes = Base::readFile(path_).value_or("");
  const std::vector<Line> lines = linesOf(bytes);
  const std::vector<Line> kept = PlimCore::newestKept(lines, now, days, most);
  if (kept.size() == lines.size()) return 0;
  std::string rest;
  rest.reserve(bytes.size());
  for (const Line& line : kept) rest.append(line.text) += '\n';
  Base::writeFile(path_, rest);
  return static_cast<int64_t>(lines.size() - kept.size());
}

}  // namespace PlimMCP
