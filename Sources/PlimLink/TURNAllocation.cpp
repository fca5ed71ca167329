#include "PlimLink/TURNAllocation.h"

#include <algorithm>

#include "Base/Text/Bytes.h"
#include "Base/Text/Text.h"
#include "PlimCore/Settings/LinkPolicy.h"

namespace PlimLink {

using TURN::Attribute;
using TURN::Attributes;
using TURN::Kind;
using TURN::Method;

namespace {

/// Seconds for which the relay keeps the address.
double lifetimeOf(const TURN::Message& answer) {
  const std::optional<std::string> value = answer.value(Attribute::lifetime);
  if (!value || value->size() != 4) return 600;
  std::string_view bytes = *value;
  return Base::take<uint32_t>(bytes);
}

int codeOf(const TURN::Message& answer) {
  const std::optional<std::string> value = answer.value(Attribute::errorCode);
  if (!value || value->size() < 4) return 0;
  return (value->at(2) & 7) * 100 + static_cast<uint8_t>(value->at(3));
}

void add(TURNAllocation::Events& events, TURNAllocation::Events more) {
  std::ranges::move(more, std::back_inserter(events));
}

}  // namespace

TURNAllocation::TURNAllocation(UDPEndpoint server, Credentials credentials, const PlimCore::LinkPolicy& policy,
                               std::function<std::string()> newID)
    : server_(std::move(server)), credentials_(std::move(credentials)), policy_(policy), newID_(std::move(newID)) {}

TURNAllocation::Events TURNAllocation::start(double now) {
  return {ask(Method::allocate, {{Attribute::requestedTransport, TURN::udp}}, std::nullopt, now)};
}

TURNAllocation::Event TURNAllocation::ask(Method method, Attributes attributes, std::optional<std::string> peer,
                                          double now) {
  const std::string id = newID_();
  const Pending& request = pending_[id] = {method, std::move(attributes), std::move(peer), now};
  return Send{encode(request, id)};
}

std::string TURNAllocation::encode(const Pending& request, const std::string& id) const {
  const bool isKnown = key_ && realm_ && nonce_;
  Attributes attributes;
  if (isKnown) {
    attributes = {
        {Attribute::username, credentials_.username}, {Attribute::realm, *realm_}, {Attribute::nonce, *nonce_}};
  }
  std::ranges::copy(request.attributes, std::back_inserter(attributes));
  return TURN::encode({request.method, Kind::request, id, std::move(attributes)}, isKnown ? key_ : std::nullopt);
}

TURNAllocation::Events TURNAllocation::heard(std::string_view datagram, double now) {
  TURN::Decoded read;
  try {
    read = TURN::decode(datagram);
  } catch (const TURN::Failure&) {
    return {};
  }
  const TURN::Message& message = read.message;
  if (message.kind == Kind::indication) {
    const std::optional<UDPEndpoint> from = TURN::endpoint(message.value(Attribute::xorPeerAddress));
    std::optional<std::string> data = message.value(Attribute::data);
    if (message.method != Method::data || !from || !data) return {};
    return {Data{std::move(*data), *from}};
  }
  const auto found = pending_.find(message.id);
  if (found == pending_.end()) return {};
  const bool isSuccess = message.kind == Kind::success;
  if (isSuccess && !(key_ && read.integrityAt && TURN::verify(datagram, *read.integrityAt, *key_))) return {};
  const Pending request = std::move(found->second);
  pending_.erase(found);
  return isSuccess ? succeeded(request, message, now) : refused(request, message, now);
}

TURNAllocation::Events TURNAllocation::succeeded(const Pending& request, const TURN::Message& answer, double now) {
  if (request.method == Method::createPermission) {
    if (request.peer && permissions_.contains(*request.peer)) permissions_[*request.peer] = now;
    return {};
  }
  if (request.method == Method::allocate) {
    relayed_ = TURN::endpoint(answer.value(Attribute::xorRelayedAddress));
    if (!relayed_) return {fail("allocated without an IPv4 relayed address")};
  }
  expires_ = now + lifetimeOf(answer);
  if (request.method != Method::allocate) return {};
  Events events{Relayed{*relayed_}};
  for (const auto& [peer, granted] : permissions_) add(events, askPermission(peer, now));
  return events;
}

TURNAllocation::Events TURNAllocation::refused(const Pending& request, const TURN::Message& answer, double now) {
  const int code = codeOf(answer);
  const std::optional<std::string> nonce = answer.value(Attribute::nonce);
  constexpr int unauthorized = 401, staleNonce = 438, stillAlive = 437;
  if (code == unauthorized && !key_ && nonce) {
    const std::optional<std::string> realm = answer.value(Attribute::realm);
    if (!realm) return {fail("401 without a realm")};
    realm_ = Base::repaired(*realm);
    key_ = TURN::keyOf(credentials_.username, *realm_, credentials_.password);
  }
  if (nonce && (code == staleNonce || (code == unauthorized && !nonce_))) {
    nonce_ = nonce;
    return {ask(request.method, request.attributes, request.peer, now)};
  }
  std::string text = TURN::nameOf(request.method) + " refused " + std::to_string(code);
  if (code == stillAlive) text += ", an allocation from this port is still alive";
  if (request.method == Method::createPermission) return {Note{text}};
  return {fail(text)};
}

TURNAllocation::Event TURNAllocation::fail(std::string why) {
  isFailed_ = true;
  relayed_.reset();
  pending_.clear();
  return Failed{std::move(why)};
}

TURNAllocation::Events TURNAllocation::retry(double now) {
  std::vector<std::pair<double, std::string>> order;
  for (const auto& [id, request] : pending_) order.emplace_back(request.sentAt, id);
  std::ranges::stable_sort(order, {}, &std::pair<double, std::string>::first);
  Events events;
  for (const auto& [sentAt, id] : order) {
    if (now - sentAt < policy_.turnRetry) continue;
    Pending& request = pending_.at(id);
    if (request.tries < policy_.turnTries) {
      request.sentAt = now;
      request.tries++;
      events.push_back(Send{encode(request, id)});
      continue;
    }
    const Method method = request.method;
    pending_.erase(id);
    const std::string text = "no answer to " + TURN::nameOf(method);
    if (method != Method::createPermission) {
      events.push_back(fail(text));
      return events;
    }
    events.push_back(Note{text});
  }
  return events;
}

TURNAllocation::Events TURNAllocation::tick(double now) {
  if (isFailed_) return {};
  if (relayed_ && now >= expires_) return {fail("the address ran out, as after a sleep of this machine")};
  Events events = retry(now);
  if (!relayed_) return events;
  const auto isPending = [this](auto holds) {
    return std::ranges::any_of(pending_, [&](const auto& each) { return holds(each.second); });
  };
  if (now >= expires_ - policy_.turnRefreshEarly &&
      !isPending([](const Pending& each) { return each.method == Method::refresh; })) {
    events.push_back(ask(Method::refresh, {}, std::nullopt, now));
  }
  for (const auto& [peer, granted] : permissions_) {
    const bool isOld = granted && now - *granted >= policy_.turnPermissionRefresh;
    if (isOld && !isPending([&](const Pending& each) { return each.peer == peer; })) {
      add(events, askPermission(peer, now));
    }
  }
  return events;
}

TURNAllocation::Events TURNAllocation::permit(const std::string& peer, double now) {
  const bool isNew = permissions_.try_emplace(peer).second;
  return isNew && relayed_ ? askPermission(peer, now) : Events();
}

TURNAllocation::Events TURNAllocation::askPermission(const std::string& peer, double now) {
  const std::optional<std::string> address = TURN::xorAddress({peer, 0});
  if (!address) return {};
  return {ask(Method::createPermission, {{Attribute::xorPeerAddress, *address}}, peer, now)};
}

std::optional<std::string> TURNAllocation::send(std::string_view payload, const UDPEndpoint& to) const {
  const std::optional<std::string> address = TURN::xorAddress(to);
  if (!relayed_ || !address) return std::nullopt;
  return TURN::encode({Method::send,
                       Kind::indication,
                       newID_(),
                       {{Attribute::xorPeerAddress, *address}, {Attribute::data, std::string(payload)}}});
}

TURNAllocation::Events TURNAllocation::release(double now) {
  if (!relayed_ || isFailed_) return {};
  relayed_.reset();
  isFailed_ = true;
  return {ask(Method::refresh, {{Attribute::lifetime, std::string(4, '\0')}}, std::nullopt, now)};
}

}  // namespace PlimLink
