#include "PlimHost/Devices/LetIn.h"

#include <algorithm>
#include <functional>

#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/Keys/GrantFile.h"
#include "PlimHost/Keys/HandoffKeyFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Review/ReviewDevices.h"

namespace plim_host {
namespace {

using PlimWords::Phrase;
using PlimWords::phrase;

AgentKeyFile keyFile() { return {PlimCore::PlimFolder::path(), logLine}; }
GrantFile grantFile() { return {PlimCore::PlimFolder::path(), logLine}; }
HandoffKeyFile handoffFile() { return {PlimCore::PlimFolder::path(), logLine}; }
ReviewDevices reviewFile() { return ReviewDevices(PlimCore::PlimFolder::path()); }

Phrase nameOfKey(const LetIn::Agent& key) { return phrase("%@의 에이전트 열쇠", key.name); }
Phrase nameOfSignIn(const LetIn::Agent& signIn) { return phrase("%@의 원격 연결", signIn.name); }
Phrase nameOfHandoff(const LetIn::Agent& key) { return phrase("비밀을 넘기는 %@의 열쇠", key.name); }
Phrase nameOfApp(const PlimCore::ReviewDevice& it) {
  return phrase("코멘트를 보내는 앱 '%@'", it.app.value_or(it.device));
}
Phrase nameOfSeat(const PlimVault::E2EStore::Seat& seat) { return phrase("plim 금고의 자리 '%@'", seat.name); }

template <class File>
void cut(File file, const std::string& id) {
  const bool isKept =
      file.change([&](auto& all) { std::erase_if(all, [&](const auto& each) { return each.id == id; }); });
  if (!isKept) throw std::runtime_error("the list could not be written");
}

/// Whether that was before any of them came.
bool isBefore(const PairingStore::Devices& devices, double at) {
  return std::ranges::all_of(devices, [&](const auto& each) { return at < each.pairedAt.since1970; });
}

}  // namespace

LetIn LetIn::by(const PlimCore::DeviceRoster::Device& device, const Seats& seats,
                const std::vector<PlimCore::KeptSecret>* items) {
  LetIn all;
  for (const auto& each : keyFile().load()) {
    if (each.approvedBy == device.key) all.keys.push_back({each.id, each.agent});
  }
  for (const auto& each : grantFile().load()) {
    if (each.approvedBy == device.key) all.signIns.push_back({each.id, each.client.value_or(each.asker)});
  }
  for (const auto& each : handoffFile().load()) {
    if (each.approvedBy == device.key) all.handoffs.push_back({each.id, each.label});
  }
  all.guards = Guards::loosenedBy(device.key, items);
  // A new phone often has the name of the lost one.
  PairingStore::Devices namesakes = PairingStore::known();
  std::erase_if(namesakes, [&](const auto& each) { return each.name != device.name || each.key == device.key; });
  const Seats given = Guards::letInBy(device.key, seats);
  Seats others;
  const bool isSeated = std::ranges::all_of(namesakes, [&](const auto& each) {
    const Seats its = Guards::letInBy(each.key, seats);
    others.insert(others.end(), its.begin(), its.end());
    return std::ranges::count(its, device.name, &PlimVault::E2EStore::Seat::name) > 0;
  });
  std::ranges::copy_if(seats, std::back_inserter(all.seats), [&](const auto& each) {
    const bool isOwn = isSeated && each.name == device.name && std::ranges::count(others, each) == 0;
    return !each.thisMac && !each.recovery && (isOwn || std::ranges::find(given, each) != given.end());
  });
  std::ranges::copy_if(reviewFile().linked(), std::back_inserter(all.apps),
                       [&](const auto& each) { return each.device == device.name && isBefore(namesakes, each.at); });
  return all;
}

std::vector<Phrase> LetIn::names() const {
  std::vector<Phrase> names;
  std::ranges::transform(keys, std::back_inserter(names), nameOfKey);
  std::ranges::transform(signIns, std::back_inserter(names), nameOfSignIn);
  std::ranges::transform(handoffs, std::back_inserter(names), nameOfHandoff);
  std::ranges::transform(guards, std::back_inserter(names), Guards::nameOf);
  std::ranges::transform(seats, std::back_inserter(names), nameOfSeat);
  std::ranges::transform(apps, std::back_inserter(names), nameOfApp);
  return names;
}

std::vector<Phrase> LetIn::takeBack(PlimVault::E2EStore* shared, PlimCore::SecretStore* vault) const {
  std::vector<Phrase> stayed;
  const auto end = [&](const Phrase& name, const std::function<void()>& work) {
    const std::string called = say(name, PlimWords::Lang::en);
    try {
      work();
      logLine("taken back: " + called);
    } catch (const std::exception& error) {
      logLine("not taken back: " + called + ": " + error.what());
      stayed.push_back(name);
    }
  };
  for (const Agent& each : keys) end(nameOfKey(each), [&] { cut(keyFile(), each.id); });
  for (const Agent& each : signIns) end(nameOfSignIn(each), [&] { cut(grantFile(), each.id); });
  for (const Agent& each : handoffs) end(nameOfHandoff(each), [&] { cut(handoffFile(), each.id); });
  for (const auto& each : guards) end(Guards::nameOf(each), [&] { Guards::tighten(each, vault); });
  for (const auto& each : seats) end(nameOfSeat(each), [&] { shared->remove(each.key); });
  for (const auto& each : apps) end(nameOfApp(each), [&] { reviewFile().remove(each); });
  return stayed;
}

}  // namespace plim_host
