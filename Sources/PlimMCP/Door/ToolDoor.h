#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "PlimMCP/Door/HTTPDoor.h"
#include "PlimMCP/Server/Caller.h"
#include "PlimMCP/Server/MCPServer.h"

namespace PlimMCP {

class TokenGuard;

/// The door of agents: it finds out who calls, hands the tool server what is for it, and has a table of routes for
/// everything else. Routes and ways to recognise a caller are added before it is served; then it does not change.
class ToolDoor : public HTTPDoor {
 public:
  /// Finds the caller that a bearer token belongs to; missing when it knows the token not.
  using Recognise = std::function<std::optional<Caller>(const std::string& token)>;
  using Answer = std::function<HTTPResponse(const HTTPRequest&)>;

  struct Route {
    std::string path;    ///< without a query; one that ends in "/" takes all that begins so
    std::string method;  ///< empty for every method
    Answer answer;
    std::string otherMethod = {};  ///< what to say to any other method
  };

  explicit ToolDoor(const MCPServer& server);

  /// Lets in who shows the token that a file of this machine holds.
  void openTo(std::string token);
  bool opensTo(std::string_view token) const { return token_ && same(token, *token_); }

  /// Asked in the order in which they were added.
  void recognise(Recognise how) { ways_.push_back(std::move(how)); }
  /// Tells whether a token was good once. Whoever shows one is no guesser, and is told to sign in again.
  void remember(std::function<bool(const std::string& token)> wasGood) { wasGood_ = std::move(wasGood); }
  void add(Route route) { routes_.push_back(std::move(route)); }
  /// The WWW-Authenticate header for callers without a token, for a door with sign-in.
  void challengeWith(std::function<std::optional<std::string>(const HTTPRequest&)> challenge) {
    challenge_ = std::move(challenge);
  }

  /// Called with each caller of the tools; returns at once.
  void onCall(std::function<void(const Caller&)> call) { called_ = std::move(call); }
  /// Called when somebody is turned away for a key that nobody here knows; returns at once.
  void onStranger(std::function<void()> came) { strangerCame_ = std::move(came); }

  /// Answers what no route is for; without it that is not found.
  void otherwise(Answer answer) { otherwise_ = std::move(answer); }
  /// Makes guessing tokens slow. The guard outlives the door.
  void guardWith(TokenGuard& guard) { guard_ = &guard; }
  /// Takes bodies of that length under "/files/", each as `receiver` says.
  void takeFiles(size_t maxBytes, std::function<Receiver(const HTTPRequest&)> receiver) {
    maxFileBody_ = maxBytes;
    receiver_ = std::move(receiver);
  }

  HTTPResponse respond(const HTTPRequest& request) const override;
  Receiver receiver(const HTTPRequest& request) const override {
    return receiver_ ? receiver_(request) : HTTPDoor::receiver(request);
  }
  bool knows(const HTTPRequest& request) const override;
  size_t maxFileBody() const override { return maxFileBody_; }
  bool hasSignIn() const override { return static_cast<bool>(challenge_); }

  /// Who made the request, or the answer that turns them away.
  std::variant<Caller, HTTPResponse> callerOf(const HTTPRequest& request) const;

 private:
  std::optional<Caller> holder(const std::string& token) const;
  HTTPResponse callTools(const HTTPRequest& request) const;
  HTTPResponse endSession(const HTTPRequest& request) const;
  HTTPResponse stranger(const HTTPRequest& request, const std::string& token) const;
  HTTPResponse challenged(const HTTPRequest& request, HTTPResponse refusal) const;

  const MCPServer& server_;
  std::optional<std::string> token_;
  std::vector<Recognise> ways_;
  std::function<bool(const std::string&)> wasGood_;
  std::vector<Route> routes_;
  std::function<std::optional<std::string>(const HTTPRequest&)> challenge_;
  std::function<void(const Caller&)> called_;
  std::function<void()> strangerCame_;
  Answer otherwise_;
  TokenGuard* guard_ = nullptr;
  size_t maxFileBody_ = 0;
  std::function<Receiver(const HTTPRequest&)> receiver_;
};

/// A JSON object that nobody may keep: it can hold secrets.
HTTPResponse doorAnswer(int status, const JSON& body);
/// The body, as far as strangers may send anything to be read: a long one counts as empty, as it takes many times its
/// length in memory once it is read.
std::string_view formOf(const HTTPRequest& request);
/// The JSON object in that; an empty one when there is none.
JSON::Object bodyOf(const HTTPRequest& request);

/// A failure of the door itself: a JSON object with `error`, a snake_case word, and `note`, a sentence.
HTTPResponse doorFailure(int status, std::string_view error, std::string_view note);
/// The answer to a page of the web that runs in the person's browser; missing for everybody else.
std::optional<HTTPResponse> foreignOrigin(const HTTPRequest& request);

}  // namespace PlimMCP
