#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "Base/Files/Files.h"
#include "PlimMCP/Door/HTTPConversation.h"
#include "System/Net/Identity.h"

/// How agents reach the tool server on this machine.
namespace plim_host::MCPListener {

struct Token {
  std::string token;
  Base::Path file;
};

/// The bearer token in the file of that name in plim's folder; a file that is missing, or holds what no caller can
/// send, is made with a new one. A person may put a token of their own there. Throws with a whole sentence.
Token token(const std::string& name);

using Log = PlimMCP::HTTPConversation::Log;

/// For when the port is taken: programs of another account there were given the agents' token by whoever called, so it
/// is replaced. Gives the sentence for the person; nothing when their own programs have the port.
std::optional<std::string> renewIfOthersListen(uint16_t port, const Token& token);

/// Whose programs on this machine may call. A tunnel often has an account of its own.
enum class Callers { own, any };
/// Serves the door on 127.0.0.1. Throws NetError, as when the port is taken.
std::unique_ptr<System::Server> serve(uint16_t port, std::shared_ptr<const PlimMCP::HTTPDoor> door, Log log,
                                      Callers callers = Callers::own);
/// Connections from the relay, each of which takes two more descriptors on its way here.
constexpr size_t mostFromElsewhere = 64;
/// The same over TLS, at a port that the system chooses, for agents whom a relay brings.
std::unique_ptr<System::Server> serveTLS(const System::Identity& identity,
                                         std::shared_ptr<const PlimMCP::HTTPDoor> door, Log log);

}  // namespace plim_host::MCPListener
