#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "PlimMCP/Door/HTTPResponse.h"
#include "PlimMCP/Handoff/HandoffCard.h"
#include "PlimMCP/Server/ToolRunner.h"

namespace PlimMCP::Handoff {

/// A move that somebody asked for.
struct Request {
  Source source;
  Place to;
  bool replace = false;             ///< what is kept there may be written over
  std::optional<std::string> note;  ///< the asker's own words for the person
  std::optional<std::string> mac;   ///< the machine of the person for whose door an agent key is made

  /// Reads the members "from", "to", "replace" and "note"; or gives the answer that says what is wrong with them.
  static std::variant<Request, HTTPResponse> read(const JSON::Object& body);

  bool operator==(const Request&) const = default;
};

/// The member "keychain" of the value; or the answer that says what is wrong with it.
std::variant<Address, HTTPResponse> readAddress(const JSON* value);
/// A group of programs that share items of the keychain: ten capital letters and digits, a dot and a name.
bool isGroup(std::string_view text);

}  // namespace PlimMCP::Handoff
