#include "PlimMCP/Pairing/PairRoutes.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "Base/Text/ASCII.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/Keys/KeyBook.h"
#include "PlimMCP/Pairing/PairWindow.h"

namespace PlimMCP {
namespace {

constexpr std::string_view challengePath = "/pairs/challenge";
constexpr size_t longestChallenge = 400;  // a host's name, and as many digits as older machines send

HTTPResponse notOpen() {
  return doorFailure(403, "not_open", "this computer takes no new pair now: its person has to turn it on");
}

/// The name under which the door was set up; empty when it has none.
std::string nameOf(const Pairing& pairing) {
  const std::optional<std::string> address = pairing.remoteURL ? pairing.remoteURL() : std::nullopt;
  const std::optional<Base::URL> url = address ? Base::URL::parse(*address) : std::nullopt;
  return url ? url->host.value_or("") : "";
}

/// A refusal after which this machine asks its person nothing for a while.
HTTPResponse cooling(int status, std::string_view error, std::string_view note, const PairWindow& window) {
  const auto seconds = static_cast<int64_t>(std::ceil(window.cooling()));
  JSON::Object body = {{"error", error}, {"retry_after", seconds}};
  if (!note.empty()) body["note"] = note;
  return doorAnswer(status, std::move(body));
}

struct Signed {
  PairRequest request;
  std::string hostKeyText;  ///< in Base64, as it came
  std::string signature;
};

bool isHash(std::string_view text) {
  return text.size() == 64 &&
         std::ranges::all_of(text, [](char c) { return Base::ASCII::isDigit(c) || (c >= 'a' && c <= 'f'); });
}

std::optional<Signed> read(const JSON::Object& body) {
  auto text = [&](std::string_view key) { return body.textAt(key).value_or(""); };
  auto bytes = [&](std::string_view key) { return Base::fromBase64(text(key)).value_or(""); };
  auto isLong = [](size_t size, size_t most) { return size >= 1 && size <= most; };
  const JSON* reach = body.find("reach");
  JSON::Object asked = reach && reach->object() ? *reach->object() : JSON::Object();
  asked["agent"] = text("agent");
  std::variant<KeyRequest, HTTPResponse> key = KeyRequest::read(asked);
  if (!reach || !reach->object() || !std::holds_alternative<KeyRequest>(key)) return std::nullopt;
  Signed all{.request = {.hostKey = bytes("host_key"),
                         .challenge = text("challenge"),
                         .name = text("name"),
                         .agent = std::get<KeyRequest>(key).agent,
                         .reach = std::get<KeyRequest>(key).reach,
                         .keySHA256 = text("key_sha256")},
             .hostKeyText = text("host_key"),
             .signature = bytes("signature")};
  const bool good = isLong(all.request.hostKey.size(), 200) && isLong(all.signature.size(), 200) &&
                    isLong(Base::characters(all.request.challenge), longestChallenge) &&
                    Pairs::isName(all.request.name) && isHash(all.request.keySHA256);
  return good ? std::optional(std::move(all)) : std::nullopt;
}

/// Lets the card's place go whatever happens while it is out.
class CardOut {
 public:
  CardOut(PairWindow& window, PairWindow::Ticket ticket) : window_(window), ticket_(ticket) {}
  CardOut(const CardOut&) = delete;
  CardOut& operator=(const CardOut&) = delete;
  ~CardOut() { window_.end(ticket_); }

 private:
  PairWindow& window_;
  const PairWindow::Ticket ticket_;
};

/// One request for a key, step by step; each gives the answer when it ends there.
class Asking {
 public:
  Asking(Pairing& pairing, const Signed& all)
      : pairing_(pairing), asked_(all.request), all_(all), id_(Pairs::id(asked_.hostKey, pairing.sha256)) {}

  HTTPResponse answer() {
    if (!pairing_.verify(asked_.hostKey, asked_.message(), all_.signature))
      return doorFailure(403, "bad_signature", "the request is not signed by that host key");
    // Anybody can make a host key, and must not learn from it what the vault holds.
    if (!pairing_.window.isOpen()) return notOpen();
    if (std::optional<HTTPResponse> unknown = unknownNames(asked_.reach, pairing_.names)) return *unknown;
    if (std::optional<HTTPResponse> other = otherPair()) return *other;
    if (!pairing_.window.takeChallenge(asked_.challenge)) {
      return doorFailure(
          400, "bad_challenge",
          "the challenge is not the one given, or it is used or old: ask GET " + std::string(challengePath) + " again");
    }
    if (std::optional<HTTPResponse> refusal = askPerson()) return *refusal;
    return give();
  }

 private:
  /// The machine is known by another name, or the name belongs to another machine.
  std::optional<HTTPResponse> otherPair() {
    known_ = pairing_.pairs.withID(id_);
    if (known_ && known_->name != asked_.name)
      return doorFailure(409, "paired", "this computer is paired already as " + known_->name);
    if (!known_ && pairing_.pairs.named(asked_.name))
      return doorFailure(409, "name_taken", "another pair has that name");
    return std::nullopt;
  }

  std::optional<HTTPResponse> askPerson() {
    auto admitted = pairing_.window.admit();
    if (auto* refusal = std::get_if<PairWindow::Refusal>(&admitted)) {
      if (*refusal == PairWindow::Refusal::cooling) {
        return cooling(429, "cooling", "the person here was asked a moment ago", pairing_.window);
      }
      return doorFailure(*refusal == PairWindow::Refusal::notOpen ? 403 : 429, Base::textOf(*refusal),
                         "this computer does not take the request now");
    }
    const std::string number = PairNumber::make(asked_.hostKey, asked_.challenge, pairing_.sha256);
    PairAnswer answer;
    {
      CardOut out(pairing_.window, std::get<PairWindow::Ticket>(admitted));
      answer = pairing_.ask({.macName = asked_.name,
                             .isNewPair = !known_,
                             .agent = asked_.agent,
                             .reach = asked_.reach,
                             .choices = PairNumber::choices(number, pairing_.random(), pairing_.sha256)});
    }
    if (answer.kind == PairAnswer::Kind::refused) return cooling(403, "refused", "", pairing_.window);
    if (answer.kind == PairAnswer::Kind::timedOut) return cooling(408, "timed_out", "", pairing_.window);
    approvedBy_ = answer.by;
    if (PairNumber::matches(answer.choice, number)) return std::nullopt;
    pairing_.window.wrongNumber();
    return cooling(403, "wrong_number", "the number picked is not the one that the asking computer showed",
                   pairing_.window);
  }

  HTTPResponse give() {
    pairing_.window.close();
    if (!known_) {
      auto added = pairing_.pairs.add({id_, asked_.name, all_.hostKeyText, pairing_.window.now()});
      if (auto* refusal = std::get_if<PairRefusal>(&added))
        return doorFailure(409, Base::textOf(*refusal), "the pair could not be kept");
    }
    auto kept = pairing_.keys.registerKey(asked_.agent, asked_.reach, asked_.keySHA256, id_, approvedBy_);
    if (auto* conflict = std::get_if<KeyBook::Conflict>(&kept)) {
      return doorFailure(
          409, "key_conflict",
          *conflict == KeyBook::Conflict::taken ? "another key has that secret" : "the key could not be kept");
    }
    if (!pairing_.pairs.withID(id_)) {  // the person cut it while the card was open
      pairing_.keys.revokePair(id_);
      return doorFailure(403, "refused", "the person has cut this pair meanwhile");
    }
    const auto& key = std::get<KeyBook::Registered>(kept);
    JSON::Object answer = {{"ok", true}, {"key_id", key.id}, {"pair", id_}};
    if (key.already) answer["already"] = true;
    std::optional<std::string> url = pairing_.remoteURL ? pairing_.remoteURL() : std::nullopt;
    if (url) answer["mcp_url"] = *url;
    return doorAnswer(200, std::move(answer));
  }

  Pairing& pairing_;
  const PairRequest& asked_;
  const Signed& all_;
  const std::string id_;
  std::optional<Pair> known_;
  std::optional<std::string> approvedBy_;
};

}  // namespace

void addPairing(ToolDoor& door, Pairing given) {
  auto pairing = std::make_shared<Pairing>(std::move(given));
  door.add({std::string(challengePath), "GET", [pairing](const HTTPRequest&) {
              std::optional<std::string> challenge =
                  pairing->window.issueChallenge(PairRequest::challengeOf(nameOf(*pairing), pairing->random()));
              return challenge ? doorAnswer(200, {{"challenge", *challenge}}) : notOpen();
            }});
  door.add({"/pair-agent-keys", "POST",
            [pairing](const HTTPRequest& request) {
              std::optional<Signed> all = read(bodyOf(request));
              if (!all) {
                return doorFailure(
                    400, "bad_request",
                    "send host_key, signature (base64), challenge, name, key_sha256 (64 lowercase hex), agent "
                    "and reach");
              }
              return Asking(*pairing, *all).answer();
            },
            "POST JSON to /pair-agent-keys"});
}

}  // namespace PlimMCP
