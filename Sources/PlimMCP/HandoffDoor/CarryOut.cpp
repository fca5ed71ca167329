#include <fmt/format.h>

#include <cmath>

#include "Base/Text/Text.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/HandoffDoor/HandoffSteps.h"
#include "PlimMCP/Keys/KeyBook.h"
#include "PlimMCP/SignIn/SignIn.h"

namespace PlimMCP::Handoff {
namespace {

using Services = Handoffs::Services;

/// Another machine did not give the key; the message is its code, and which name its vault does not know.
struct PeerRefused : std::runtime_error {
  explicit PeerRefused(const PairClient::Failure& failure)
      : std::runtime_error(failure.code + (failure.code.starts_with("unknown_") ? ": " + failure.note : "")),
        code(failure.code) {}
  const std::string code;
};

/// The secret on its way.
struct Secret {
  std::string value;
  std::optional<std::string> keyID = {};           ///< of an agent key that was made for the move
  std::optional<std::string> mac = {};             ///< the other machine that has it in its list
  std::optional<std::string> url = {};             ///< of the door that takes an agent key
  std::optional<HandoffSnapshot> inKeychain = {};  ///< as it was found there
};

/// The secret is made here, and the other machine learns only its hash.
Secret keyOfPeer(const std::string& mac, const Source::AgentKey& source, const Handoffs& handoffs) {
  const Services& services = handoffs.services;
  const std::optional<Peer> peer = services.peers ? services.peers->book.named(mac) : std::nullopt;
  if (!peer) throw HandoffMissing(mac);
  const PeerLink& link = services.peers->link;
  KeyBook::Material made = services.signIn.agentKeys()->prepare(source.agent, source.reach);
  std::shared_ptr<void> shown;
  const auto answer = link.client(*peer).ask({link.selfName, source.agent, source.reach, made.record.hash},
                                             [&](const std::string& number) {
                                               shown.reset();  // the number before
                                               shown = link.shown(number, *peer);
                                             });
  if (auto* failure = std::get_if<PairClient::Failure>(&answer)) {
    if (failure->retryAfter) handoffs.rests->note(mac, static_cast<double>(*failure->retryAfter));
    throw PeerRefused(*failure);
  }
  auto& done = std::get<PairClient::Done>(answer);
  return {.value = std::move(made.value), .keyID = std::move(done.keyID), .mac = mac, .url = std::move(done.mcpURL)};
}

std::string restOf(double seconds) {
  return seconds > 0 ? fmt::format("; it can be asked again in {:.0f} s", std::ceil(seconds)) : "";
}

class Carrying {
 public:
  Carrying(const Asked& asked, const Handoffs& handoffs)
      : request_(asked.request),
        by_(asked.by),
        keptFor_(asked.keptFor),
        approvedBy_(asked.approvedBy),
        handoffs_(handoffs),
        services_(handoffs.services) {}

  /// Throws what went wrong; then no key is left here that was made for the move.
  JSON::Object run() {
    Secret secret = std::visit([&](const auto& source) { return take(source); }, request_.source.value);
    try {
      return std::visit([&](const auto& to) { return put(secret, to); }, request_.to.value);
    } catch (...) {
      if (secret.mac) {
        left_ = fmt::format(
            "; {} keeps the new key {} in its list all the same, though nobody has it: the person can "
            "cut it off there",
            *secret.mac, *secret.keyID);
      } else if (secret.keyID) {
        services_.signIn.agentKeys()->cut(*secret.keyID);
      }
      throw;
    }
  }

  /// What a move that failed has left on another machine, as the end of a sentence.
  const std::string& left() const { return left_; }

 private:
  Secret take(const Source::Vault& source) const {
    std::optional<std::string> value = services_.shelf.vaultValue(source.name, by_.who(), keptFor_);
    if (!value) throw HandoffMissing(source.name);
    return {.value = std::move(*value)};
  }
  Secret take(const Address& source) const {
    std::optional<HandoffSnapshot> found = services_.shelf.snapshot(source);
    if (!found) throw HandoffMissing(source.text());
    // The vault keeps texts; as one, anything else would come out damaged.
    if (!Base::isValidUTF8(found->value)) throw std::runtime_error(source.text() + " keeps no text; it stays there");
    return {.value = found->value, .inKeychain = std::move(found)};
  }
  Secret take(const Source::AgentKey& source) const {
    const KeyBook* keys = services_.signIn.agentKeys();
    if (!keys) throw HandoffMissing(source.agent);
    if (request_.mac && request_.mac != services_.selfName) return keyOfPeer(*request_.mac, source, handoffs_);
    std::optional<KeyBook::Material> made = keys->issue(source.agent, source.reach, approvedBy_);
    if (!made) throw std::runtime_error("the new agent key could not be kept");
    return {.value = std::move(made->value),
            .keyID = made->record.id,
            .url = services_.remoteURL ? services_.remoteURL() : std::nullopt};
  }

  JSON::Object put(const Secret& secret, const Address& to) const {
    services_.shelf.put(secret.value, to, request_.replace);
    JSON::Object body = moved(to);
    if (secret.url) body["mcp_url"] = *secret.url;
    if (request_.mac) body["mac"] = *request_.mac;
    return body;
  }
  JSON::Object put(const Secret& secret, const Place::Vault& to) const {
    services_.shelf.keep(secret.value, to.item, to.collection, request_.replace);
    JSON::Object body = moved(to);
    if (secret.inKeychain) body["source_removed"] = remove(*secret.inKeychain);
    return body;
  }
  /// Leaves what its program has written there since.
  bool remove(const HandoffSnapshot& found) const {
    const Address& source = std::get<Address>(request_.source.value);
    try {
      if (services_.shelf.snapshot(source) != found) return false;
      services_.shelf.keychainRemove(source);
      return true;
    } catch (const std::exception&) {
      return false;
    }
  }

  const Request& request_;
  const HandoffKey& by_;
  const std::vector<std::string>& keptFor_;
  const std::optional<std::string>& approvedBy_;
  const Handoffs& handoffs_;
  const Services& services_;
  std::string left_;
};

}  // namespace

HTTPResponse carryOut(const Asked& asked, const Handoffs& handoffs) {
  if (!handoffs.services.keys.has(asked.by)) return wasCut();
  Carrying carrying(asked, handoffs);
  try {
    return doorAnswer(200, carrying.run());
  } catch (const HandoffExists& error) {
    return doorFailure(409, "exists", error.what() + carrying.left());
  } catch (const HandoffMissing& error) {
    return doorFailure(400, "unknown_item", error.what() + carrying.left());
  } catch (const PeerRefused& error) {
    const std::string& mac = *asked.request.mac;
    return doorFailure(PeerLink::status(error.code), error.code,
                       mac + " did not give the key: " + error.what() + restOf(handoffs.rests->left(mac)));
  } catch (const std::exception& error) {
    return doorFailure(502, "write_failed", error.what() + carrying.left());
  }
}

}  // namespace PlimMCP::Handoff
