#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/JSON.h"

namespace PlimTrails {

/// An argument of a kept tool call. Its texts may hold marks, "{{param:file}}", that stand for what is given at each
/// run.
using TrailValue = Base::JSON;
using TrailParameters = std::map<std::string, std::string>;  ///< name to text

namespace TrailParams {
bool validName(std::string_view name);
std::string mark(std::string_view name);
/// Whether a text has words of its own beside marks and {{vault:…}}.
bool tells(std::string_view text);
/// Whether a text names a file with its folder.
bool isPath(std::string_view text);
/// The parameters, and of each what a window says of a file with that address or path: its path, and its name with and
/// without the ending. All are the text itself where that is none.
TrailParameters withFiles(TrailParameters params);
}  // namespace TrailParams

/// Every text in the value; keys are none.
std::vector<std::string> strings(const TrailValue& value);
/// A short form for people and agents: "\"hi\"", "3", "File > Export", "{…}".
std::string shown(const TrailValue& value);
/// The value with the given texts in place of their marks.
TrailValue filled(const TrailValue& value, const TrailParameters& params);
/// The value with marks in place of the texts that are one of the given as a whole.
TrailValue marked(const TrailValue& value, const TrailParameters& params);

/// The same for an argument of a tool by its name: marks stand also within its texts, where a parameter is a word of
/// them, and in addresses parameters are written as these have them.
TrailValue filledArgument(const std::string& name, const TrailValue& value, const TrailParameters& params);
TrailValue markedArgument(const std::string& name, const TrailValue& value, const TrailParameters& params);

}  // namespace PlimTrails
