#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/HandoffDoor/HandoffSteps.h"
#include "PlimMCP/SignIn/SignIn.h"

namespace PlimMCP::Handoff {
namespace {

constexpr size_t longestLabel = 40, mostGroups = 8;

/// A key that a program asks for.
struct KeyWanted {
  std::string label;
  std::vector<std::string> groups;  ///< sorted, each once
  Address to;
  bool replace = false;
};

/// Missing when they are none that a key can have.
std::optional<std::vector<std::string>> groupsIn(const JSON* list) {
  if (!list || !list->array() || list->array()->empty() || list->array()->size() > mostGroups) return std::nullopt;
  std::vector<std::string> groups;
  for (const JSON& each : *list->array()) {
    if (!each.string() || !isGroup(*each.string())) return std::nullopt;
    groups.push_back(*each.string());
  }
  std::ranges::sort(groups);
  groups.erase(std::ranges::unique(groups).begin(), groups.end());
  return groups;
}

std::variant<KeyWanted, HTTPResponse> read(const JSON::Object& body) {
  const JSON* label = body.find("label");
  std::string clean(label && label->string() ? Base::trimmedBlanks(*label->string()) : "");
  std::optional<std::vector<std::string>> groups = groupsIn(body.find("groups"));
  if (!isLine(clean, longestLabel) || !groups) {
    return doorFailure(400, "bad_request",
                       "label is 1 to 40 characters; groups is 1 to 8 keychain access groups (team id, a dot, a name)");
  }
  auto to = readAddress(body.find("to"));
  if (auto* refusal = std::get_if<HTTPResponse>(&to)) return std::move(*refusal);
  Address& address = std::get<Address>(to);
  if (std::ranges::find(*groups, address.group) == groups->end()) {
    return doorFailure(400, "bad_request",
                       "to.keychain.group must be one of groups: the key is kept inside what it may write to");
  }
  return KeyWanted{std::move(clean), std::move(*groups), std::move(address), body.isTrue("replace")};
}

/// What can be said before the person is asked.
std::optional<HTTPResponse> refusalOf(const KeyWanted& wanted, HandoffShelf& shelf,
                                      const std::optional<HandoffKey>& within) {
  for (const std::string& group : wanted.groups) {
    if (within && std::ranges::find(within->groups, group) == within->groups.end()) {
      return notForGroup(*within, group);
    }
  }
  for (const std::string& group : wanted.groups) {
    if (auto why = shelf.forbids(std::nullopt, group)) return doorFailure(403, "forbidden", *why);
  }
  if (auto why = shelf.forbids(wanted.to.service, wanted.to.group)) return doorFailure(403, "forbidden", *why);
  try {
    if (shelf.has(wanted.to) && !wanted.replace) return isKept(wanted.to);
  } catch (const std::exception& error) {
    return doorFailure(502, "write_failed", error.what());
  }
  return std::nullopt;
}

HTTPResponse keyExists() {
  return doorFailure(409, "key_exists",
                     "a handoff key is alive already: ask with it as the bearer, or cut it with plim-host handoff-keys "
                     "revoke");
}

/// Notes for the next run that a key may not have reached its program.
class Underway {
 public:
  Underway(const Handoffs::Services& services, const std::string& id, const Address& to)
      : unwritten_(services.unwritten), id_(id) {
    unwritten_.change([&](auto& all) { all.push_back({id, to}); });
  }
  ~Underway() {
    unwritten_.change([&](auto& all) { std::erase_if(all, [&](const auto& each) { return each.id == id_; }); });
  }
  Underway(const Underway&) = delete;
  Underway& operator=(const Underway&) = delete;

 private:
  RecordStore<HandoffKeyUnwritten>& unwritten_;
  const std::string id_;
};

/// Cuts the keys that a killed host made and did not write: nobody has them, and they would keep the first key from
/// everybody. Throws when that cannot be found out now.
void tidy(const Handoffs::Services& services) {
  const std::vector<HandoffKeyUnwritten> left = services.unwritten.load();
  if (left.empty()) return;
  for (const HandoffKeyUnwritten& each : left) {
    const std::optional<HandoffSnapshot> there = services.shelf.snapshot(each.to);
    const std::optional<HandoffKey> written = there ? services.keys.holder(there->value) : std::nullopt;
    if (!written || written->id != each.id) services.keys.cut(each.id);
  }
  services.unwritten.change([](auto& all) { all.clear(); });
}

/// Makes the key and writes it where the program finds it. No key stays alive that was not written.
HTTPResponse write(const KeyWanted& wanted, const std::optional<std::string>& approvedBy,
                   const Handoffs::Services& services) {
  HandoffKeys::Material made = services.keys.prepare(wanted.label, wanted.groups);
  made.record.approvedBy = approvedBy;
  const Underway underway(services, made.record.id, wanted.to);
  if (!services.keys.add(made.record)) return doorFailure(502, "write_failed", "the new handoff key could not be kept");
  try {
    services.shelf.put(made.value, wanted.to, wanted.replace);
    return doorAnswer(200, moved(wanted.to));
  } catch (const HandoffExists&) {
    services.keys.cut(made.record.id);
    return doorFailure(409, "exists", wanted.to.text() + " was kept in the meantime; send replace: true");
  } catch (const std::exception& error) {
    services.keys.cut(made.record.id);
    return doorFailure(502, "write_failed", error.what());
  }
}

}  // namespace

HTTPResponse giveKey(const JSON::Object& body, Handoffs& handoffs, const std::optional<HandoffKey>& within,
                     const Session& session) {
  const Handoffs::Services& services = handoffs.services;
  try {
    std::call_once(handoffs.tidied, tidy, services);
  } catch (const std::exception& error) {
    return doorFailure(502, "write_failed", error.what());
  }
  if (!within && services.keys.any()) return keyExists();
  std::variant<KeyWanted, HTTPResponse> read = Handoff::read(body);
  if (auto* refusal = std::get_if<HTTPResponse>(&read)) return std::move(*refusal);
  const KeyWanted& wanted = std::get<KeyWanted>(read);
  if (std::optional<HTTPResponse> refusal = refusalOf(wanted, services.shelf, within)) return *refusal;
  const Handoffs::Writing writing(handoffs, wanted.to);
  if (!writing) {
    return doorFailure(
        409, "asked",
        "the person is asked already for a key at " + wanted.to.text() + "; wait for the answer to that request");
  }

  const std::string asker = wanted.label + (within ? ", by " + within->who() : "");
  const SignIn::Confirmed answer = services.signIn.confirmed(
      {.asker = asker, .handoff = Card{Card::Key{wanted.groups, wanted.to}}, .session = session},
      {PlimCore::CardAsk::Handoff{asker, "handoff key", wanted.to.text()}});
  if (answer.verdict == SignIn::Verdict::refused) return doorAnswer(403, {{"error", "refused"}});
  if (answer.verdict == SignIn::Verdict::timedOut) return cardTimedOut(answer.card, services.signIn.reaches());
  // While the card was open, another program may have had the first key, or this one's own may have been cut off.
  if (!within && services.keys.any()) return keyExists();
  if (within && !services.keys.has(*within)) return wasCut();
  return write(wanted, answer.by, services);
}

}  // namespace PlimMCP::Handoff
