#include "PlimHost/Door/MCPListener.h"

#include <unistd.h>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"
#include "PlimWords/Phrase.h"
#include "System/Net/SocketOwner.h"

namespace plim_host {

namespace {

MCPListener::Token newToken(const Base::Path& file) {
  std::string made = Base::hex(Base::randomBytes(32));
  Base::writeFile(file, made);
  return {std::move(made), file};
}

}  // namespace

MCPListener::Token MCPListener::token(const std::string& name) {
  Base::Path file = PlimCore::PlimFolder::path() / name;
  std::optional<std::string> kept;
  try {
    kept = Base::readFile(file);
  } catch (const Base::FileError& error) {
    throw PlimWords::SpokenError(
        PlimWords::phrase("%@ 지우거나 다른 곳으로 옮기면 plim가 새로 만들어요", PlimWords::whyOf(error)));
  }
  if (!kept) return newToken(file);
  std::string token(Base::trimmed(*kept));
  if (token.empty() || token.find('\0') != token.npos || !Base::isValidUTF8(token)) {
    logLine("mcp: " + file.string() +
            " was damaged, as by a power cut, and nobody could come in with what it held. Its token is a new one now: "
            "give it to your agents");
    return newToken(file);
  }
  return {token, file};
}

std::unique_ptr<System::Server> MCPListener::serve(uint16_t port, std::shared_ptr<const PlimMCP::HTTPDoor> door,
                                                   Log log, Callers callers) {
  auto listener = std::make_unique<System::Listener>("127.0.0.1", port);
  if (callers == Callers::own) listener->onlyOwn();
  return PlimMCP::serveHTTP(std::move(listener), std::move(door), std::move(log));
}

std::optional<std::string> MCPListener::renewIfOthersListen(uint16_t port, const Token& token) {
  const std::optional<uid_t> owner = System::ownerOfSocket("127.0.0.1", port, 0);
  if (!owner || *owner == getuid()) return std::nullopt;
  newToken(token.file);
  return "Another account of this computer listens at port " + std::to_string(port) +
         ", where your agents call with their token. So the token in " + token.file.string() +
         " is a new one now: give it to your agents once plim has the port.";
}

std::unique_ptr<System::Server> MCPListener::serveTLS(const System::Identity& identity,
                                                      std::shared_ptr<const PlimMCP::HTTPDoor> door, Log log) {
  return PlimMCP::serveHTTP(std::make_unique<System::Listener>("127.0.0.1", 0, identity), std::move(door),
                            std::move(log), Base::monotonicClock(), mostFromElsewhere);
}

}  // namespace plim_host
