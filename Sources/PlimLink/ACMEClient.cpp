#include "PlimLink/ACMEClient.h"

#include <fmt/format.h>

#include <set>

#include "Base/JSON/JSON.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "Base/Threads/Monitor.h"
#include "PlimCore/Reach/ACME.h"
#include "PlimCore/Settings/LinkPolicy.h"
#include "System/Crypto/Digest.h"

namespace PlimLink {

using Base::JSON;
using System::HTTPS::Response;

namespace {

using Failed = ACMEClient::Failed;

/// Missing when the text is no JSON object.
std::optional<JSON> object(const std::string& text) {
  try {
    JSON read = JSON::parse(text);
    return read.object() ? std::optional(std::move(read)) : std::nullopt;
  } catch (const Base::JSONError&) {
    return std::nullopt;
  }
}

/// What the authority says went wrong; missing when `value` is no problem.
std::optional<std::string> problemOf(const JSON* value) {
  if (!value || !value->object()) return std::nullopt;
  const std::optional<std::string> type = value->textAt("type"), detail = value->textAt("detail");
  return type.value_or("") + (type && detail ? ": " : "") + detail.value_or("");
}

/// What the authority still works at.
struct Pending {
  std::string status;
  std::optional<std::string> problem;
};

struct Order : Pending {
  std::vector<std::string> authorizations;
  std::string finalize;
  std::optional<std::string> certificate;

  static std::optional<Order> read(const std::string& text) {
    const std::optional<JSON> all = object(text);
    const auto status = all ? all->textAt("status") : std::nullopt, finalize = all ? all->textAt("finalize") : status;
    if (!status || !finalize) return std::nullopt;
    Order order{{*status, problemOf((*all)["error"])}, {}, *finalize, all->textAt("certificate")};
    const JSON* urls = (*all)["authorizations"];
    for (const JSON& each : urls && urls->array() ? *urls->array() : JSON::Array()) {
      if (each.string()) order.authorizations.push_back(*each.string());
    }
    return order;
  }
};

struct Authorization : Pending {
  struct Challenge {
    std::string url, token;
  };
  std::optional<Challenge> dns;  ///< to be answered with a record

  static std::optional<Authorization> read(const std::string& text) {
    const std::optional<JSON> all = object(text);
    const auto status = all ? all->textAt("status") : std::nullopt;
    if (!status) return std::nullopt;
    Authorization found{{*status, problemOf((*all)["error"])}, {}};
    const JSON* challenges = (*all)["challenges"];
    for (const JSON& each : challenges && challenges->array() ? *challenges->array() : JSON::Array()) {
      if (each.textAt("type") != "dns-01") continue;
      const auto url = each.textAt("url"), token = each.textAt("token");
      if (url && token) found.dns = Challenge{*url, *token};
      if (auto why = problemOf(each["error"])) found.problem = why;
      break;
    }
    return found;
  }
};

/// One conversation with the authority, a request at a time.
class Talk {
 public:
  explicit Talk(const ACMEClient& client) : client_(client) {
    const std::string& url = client.policy.acmeDirectory;
    const std::optional<JSON> directory = object(client.web.send({.url = url}).body);
    const auto at = [&](const char* name) {
      const auto found = directory ? directory->textAt(name) : std::nullopt;
      return found ? *found : throw Failed("not an ACME directory: " + url);
    };
    newNonce_ = at("newNonce");
    newAccount_ = at("newAccount");
    newOrder_ = at("newOrder");
  }

  std::string certificate(const std::string& name, const std::string& request, const ACMEClient::Publish& publish) {
    signUp();
    const Response ordered =
        post(newOrder_, JSON{{"identifiers", JSON::Array{JSON{{"type", "dns"}, {"value", name}}}}}.encoded(), {201});
    const std::optional<Order> order = Order::read(ordered.body);
    const auto url = ordered.headers.find("location");
    if (!order || url == ordered.headers.end()) throw Failed("no order");
    prove(*order, publish);
    post(order->finalize, JSON{{"csr", Base::base64URL(request)}}.encoded(), {200});
    const Order done = until<Order>(url->second, "the order");
    if (!done.certificate) throw Failed("the order has no certificate");
    return post(*done.certificate, std::nullopt, {200}).body;
  }

 private:
  /// An account that stands is found again by its key.
  void signUp() {
    const Response answer = post(newAccount_, R"({"termsOfServiceAgreed":true})", {200, 201});
    const auto address = answer.headers.find("location");
    if (address != answer.headers.end()) signer_ = address->second;
  }

  void prove(const Order& order, const ACMEClient::Publish& publish) {
    try {
      for (const std::string& each : order.authorizations) authorize(each, publish);
    } catch (...) {
      try {
        publish(std::nullopt);
      } catch (const std::exception&) {
        // what went wrong first is told
      }
      throw;
    }
    publish(std::nullopt);
  }

  void authorize(const std::string& url, const ACMEClient::Publish& publish) {
    const auto found = Authorization::read(post(url, std::nullopt, {200}).body);
    if (!found) throw Failed("not an authorization");
    if (found->status == "valid") return;
    if (!found->dns) throw Failed("the CA offered no dns-01 challenge");
    publish(PlimCore::ACME::dnsValue(found->dns->token, key_, System::sha256));
    const double settle = client_.policy.acmeRecordSettle;
    client_.log(fmt::format("acme: challenge record written; the CA looks in {} s", static_cast<int64_t>(settle)));
    pause(settle);
    post(found->dns->url, "{}", {200});
    until<Authorization>(url, "the challenge");
  }

  /// Waits until the authority is done with it, and well.
  template <class Record>
  Record until(const std::string& url, const std::string& what) {
    for (double waited = 0;; waited += client_.policy.acmePoll) {
      std::optional<Record> now = Record::read(post(url, std::nullopt, {200}).body);
      if (!now) throw Failed(what + ": not understood");
      if (now->status == "valid") return std::move(*now);
      if (now->status == "invalid") throw Failed(what + " failed: " + now->problem.value_or("no reason given"));
      if (waited >= client_.policy.acmePendingMax) {
        throw Failed(fmt::format("{} still {} after {} s", what, now->status, static_cast<int64_t>(waited)));
      }
      pause(client_.policy.acmePoll);
    }
  }

  /// A signed request; without a payload it only reads. Its answer must have one of the statuses.
  Response post(const std::string& url, const std::optional<std::string>& payload, const std::set<int>& expected) {
    for (bool again = true;; again = false) {
      Response answer =
          client_.web.send({.method = "POST",
                            .url = url,
                            .headers = {{"content-type", "application/jose+json"}},
                            .body = PlimCore::ACME::jws(payload, url, takeNonce(), signer_,
                                                        [&](auto bytes) { return client_.account.sign(bytes); })});
      keepNonce(answer);
      if (expected.contains(answer.status)) return answer;
      const std::optional<JSON> said = object(answer.body);
      const std::string why = said ? problemOf(&*said).value_or("") : Base::repaired(answer.body.substr(0, 200));
      // A nonce can be too old; the answer brought a new one.
      if (again && why.find("badNonce") != why.npos) continue;
      const std::optional<Base::URL> place = Base::URL::parse(url);
      throw Failed(fmt::format("{}: {} {}", place ? place->path : url, answer.status, why));
    }
  }

  std::string takeNonce() {
    if (!nonce_) keepNonce(client_.web.send({.method = "HEAD", .url = newNonce_}));
    if (!nonce_) throw Failed("the CA gave no nonce");
    return *std::exchange(nonce_, std::nullopt);
  }
  void keepNonce(const Response& answer) {
    const auto found = answer.headers.find("replay-nonce");
    nonce_ = found == answer.headers.end() ? std::nullopt : std::optional(found->second);
  }

  void pause(double seconds) const {
    if (!Base::pause(client_.clock, seconds)) throw Failed("stopped");
  }

  const ACMEClient& client_;
  std::string newNonce_, newAccount_, newOrder_;
  const PlimCore::ACME::Key key_ = PlimCore::ACME::Key::fromPoint(client_.account.publicKey()).value();
  PlimCore::ACME::Signer signer_ = key_;
  std::optional<std::string> nonce_;  ///< for the next request, and for no other
};

}  // namespace

System::P256Key ACMEClient::accountKey(const Base::Path& file) {
  if (const std::optional<std::string> kept = Base::readFile(file)) return System::P256Key::fromRaw(*kept);
  System::P256Key made = System::P256Key::make();
  Base::makeFolders(file.parent_path(), 0700);
  try {
    Base::writeFile(file, made.raw());
  } catch (const Base::FileError&) {
    throw Failed("cannot write " + file.string());
  }
  return made;
}

std::string ACMEClient::certificate(const std::string& name, const std::string& request, const Publish& publish) const {
  std::string chain = Talk(*this).certificate(name, request, publish);
  log("acme: certificate for " + name);
  return chain;
}

}  // namespace PlimLink
