#include "PlimMCP/Door/HTTPDoor.h"

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"

namespace PlimMCP {

bool HTTPDoor::isLocal(std::string_view origin) {
  std::optional<Base::URL> url = Base::URL::parse(origin);
  return url && url->host && Base::isThisMachine(*url->host);
}

std::optional<std::string> HTTPDoor::bearer(std::string_view authorization) {
  size_t space = authorization.find(' ');
  if (space == authorization.npos || Base::lower(authorization.substr(0, space)) != "bearer") return std::nullopt;
  return std::string(Base::trimmedBlanks(authorization.substr(space + 1)));
}

bool HTTPDoor::same(std::string_view a, std::string_view b) { return Base::sameInConstantTime(a, b); }

std::string HTTPDoor::summary(const HTTPRequest& request, const HTTPResponse& response) {
  // Strangers write to the log with it.
  constexpr size_t most = 100;
  auto brief = [](std::string_view text) { return Base::shortened(text, most); };
  // Whoever has the address of a file link has the file, and behind a question mark stand keys.
  const std::string path = request.isForFiles() ? "/files/…" : brief(request.path.substr(0, request.path.find('?')));
  std::string line =
      "remote door: " + brief(request.method) + " " + path + " -> " + std::to_string(response.status) + ", ";
  std::optional<std::string> token = bearer(request.header("authorization"));
  line += token ? "bearer of " + std::to_string(Base::characters(*token)) + " chars" : "no token";
  if (std::string_view agent = request.header("user-agent"); !agent.empty()) line.append(", ").append(brief(agent));
  if (std::string_view origin = request.header("origin"); !origin.empty())
    line.append(", origin ").append(brief(origin));
  return line;
}

}  // namespace PlimMCP
