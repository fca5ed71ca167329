#include "Base/Time/LocalDate.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Person/MachineFile.h"
#include "PlimMCP/Pairing/PairWindow.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {
namespace {

using PlimMCP::Pair;
using PlimMCP::Peer;
using PlimMCP::Peers;
using PlimProtocol::ChangeOption;
using PlimProtocol::HostOption;
using PlimProtocol::OptionPages::agent;
using PlimWords::Lang;
using PlimWords::phrase;

constexpr const char* pairSection = "다른 Mac과 열쇠 나누기";

PairFile pairFile() { return {PlimCore::PlimFolder::path(), logLine}; }
PeerFile peerFile() { return {PlimCore::PlimFolder::path(), logLine}; }

HostOption empty(const std::string& id, const char* title, const char* how, Lang lang) {
  HostOption row = RowPlace{id, agent, title, pairSection}.row(lang, say(phrase("없어요"), lang));
  row.change = HostOption::Change::elsewhere;
  row.how = say(PlimWords::phraseOf(how), lang);
  return row;
}

/// A machine that the person can part from.
HostOption machine(const std::string& id, const std::string& name, std::string value, const RowChoice& part,
                   const PlimWords::Phrase& confirm, Lang lang) {
  HostOption row = RowPlace{id, agent, name, pairSection}.row(lang, std::move(value));
  row.action = part.in(lang);
  row.action->confirm = say(confirm, lang);
  return row;
}

HostOptionEntry windowEntry() {
  const std::vector<RowChoice> choices = onOff("몇 분 동안, 짝이 하나 맺히면 꺼져요. 폰에서 번호를 골라야 해요",
                                               "다른 Mac이 짝을 청해도 카드 없이 거절해요");
  auto rows = [=](const Host& host, Lang lang) {
    const RowPlace place = {"pairWindow", agent, "다른 Mac의 짝 받기", pairSection};
    if (const std::optional<PlimWords::Phrase> why = whyNoOutsideDoor(host)) {
      HostOption row = place.row(lang, say(phrase("밖에서 들어오는 문이 없어요"), lang));
      row.change = HostOption::Change::elsewhere;
      row.how = say(*why, lang);
      return std::vector{row};
    }
    const bool open = host.pairWindow && host.pairWindow->isOpen();
    HostOption row = place.row(lang, open ? "on" : "off", choices);
    row.how = say(phrase("이 Mac의 원격 문으로 다른 Mac이 짝을 청할 때만"), lang);
    return std::vector{row};
  };
  auto pick = [](Host& host, const ChangeOption& change, const std::string& who) {
    if (!host.pairWindow) return;
    change.value == "on" ? host.pairWindow->open() : host.pairWindow->close();
    host.pairCloses = host.timer.after(host.policy.pairWindowLife, [post = host.post] { post(lookAnew()); });
    logLine("pair window " + change.value + " by " + who);
  };
  return {.id = "pairWindow", .rows = rows, .pick = pick};
}

HostOptionEntry pairsEntry() {
  auto rows = [](const Host&, Lang lang) {
    const RowChoice revoke = {"revoke", "끊기", "이 Mac이 받은 열쇠도 같이 죽어요"};
    std::vector<HostOption> rows;
    for (const Pair& pair : pairFile().load()) {
      rows.push_back(machine("pairs." + pair.id, pair.name,
                             say(phrase("%@에 짝이 됨", Base::localDay({pair.made})), lang), revoke,
                             phrase("%@과 짝을 끊을까요? 그 Mac의 에이전트가 이 Mac의 값을 못 써요", pair.name), lang));
    }
    if (rows.empty()) {
      rows.push_back(empty("pairs", "짝인 Mac", "위의 '다른 Mac의 짝 받기'를 켜면 다른 Mac이 청할 수 있어요", lang));
    }
    return rows;
  };
  auto cut = [](Host&, const ChangeOption& change, const std::string& who) {
    PairFile file = pairFile();
    AgentKeyFile keyFile(PlimCore::PlimFolder::path(), logLine);
    const PlimMCP::KeyBook keys(Base::systemWallClock(), keyFile);
    PlimMCP::Pairs pairs(file);
    const std::string id = change.part();
    const auto dead = pairs.cut(id, [&](const std::string& pair) { return keys.revokePair(pair); });
    if (!dead && pairs.withID(id)) throw std::runtime_error("the pair " + id + " could not be cut");
    logLine("pair " + id + " cut by " + who + ", " + std::to_string(dead.value_or(0)) + " keys cut with it");
  };
  return {.id = "pairs", .rows = rows, .pick = cut, .many = true};
}

HostOptionEntry peersEntry() {
  auto rows = [](const Host&, Lang lang) {
    const RowChoice forget = {"forget", "잊기", "이 Mac의 에이전트가 그 Mac의 열쇠를 더는 청하지 않아요"};
    std::vector<HostOption> rows;
    for (const Peer& peer : peerFile().load()) {
      rows.push_back(
          machine("peers." + peer.name, peer.name, peer.door, forget, phrase("%@을 잊을까요?", peer.name), lang));
    }
    if (rows.empty()) {
      rows.push_back(empty("peers", "열쇠를 청하는 Mac", "이 Mac이 열쇠를 청해 짝이 되면 여기에 나타나요", lang));
    }
    return rows;
  };
  auto forget = [](Host&, const ChangeOption& change, const std::string& who) {
    PeerFile file = peerFile();
    Peers(file).forget(change.part());
    logLine("peer " + change.part() + " forgotten by " + who);
  };
  return {.id = "peers", .rows = rows, .pick = forget, .many = true};
}

/// Adds a peer as it was typed; gives why not.
PlimWords::Phrase whyNotAdded(PlimMCP::PairRefusal refusal) {
  using enum PlimMCP::PairRefusal;
  if (refusal == badName) return phrase("이름은 소문자·숫자·-·_ 로만 써요");
  if (refusal == nameTaken) return phrase("이미 있는 이름이에요");
  return refusal == paired ? phrase("이 컴퓨터는 다른 이름으로 이미 있어요") : phrase("목록을 쓰지 못했어요");
}

void addPeer(const std::string& text, const std::string& who) {
  const auto entry = Peers::entry(text, Base::systemWallClock().since1970());
  if (const auto* error = std::get_if<Peers::EntryError>(&entry)) {
    throw OptionRefused(*error == Peers::EntryError::shape ? phrase("이름과 주소를 빈칸으로 나누어 써 주세요")
                                                           : phrase("원격 문의 주소가 아니에요"));
  }
  const Peer& peer = std::get<Peer>(entry);
  PeerFile file = peerFile();
  const auto added = Peers(file).add(peer);
  if (const auto* refusal = std::get_if<PlimMCP::PairRefusal>(&added)) throw OptionRefused(whyNotAdded(*refusal));
  logLine("peer " + peer.name + " added by " + who);
}

HostOptionEntry addEntry() {
  auto rows = [](const Host& host, Lang lang) {
    HostOption row = RowPlace{"peerAdd", agent, "열쇠를 청할 Mac 적기", pairSection}.row(lang, "");
    row.input = HostOption::Input::text;
    row.how = say(phrase("'이름 주소'로 써요: 이름은 소문자·숫자·-·_ (macbook), 주소는 그 Mac이 원격 문으로 보여 주는 "
                         "https://m-….%@예요",
                         host.policy.serviceDomain),
                  lang);
    return std::vector{row};
  };
  auto add = [](Host&, const ChangeOption& change, const std::string& who) { addPeer(change.value, who); };
  return {.id = "peerAdd", .rows = rows, .pick = add};
}

}  // namespace

HostOptionEntries pairOptions() { return {windowEntry(), pairsEntry(), peersEntry(), addEntry()}; }

}  // namespace plim_host
