#include <algorithm>

#include "Base/Time/LocalDate.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimFill/Shelves/VaultSections.h"
#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/VaultDesk/VaultPanes.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

/// The keys of agents, and what each reaches in the vault. Their ids: "agentKeys.KEY", with ".names", ".shelf.GROUP" or
/// ".item.NAME" behind it.
namespace plim_host {
namespace {

using PlimCore::KeptSecret;
using PlimMCP::AgentKeys::Key;
using PlimMCP::AgentKeys::Step;
using PlimProtocol::HostOption;
using PlimProtocol::OptionPages::agent;
using PlimWords::Lang;
using PlimWords::phrase;

constexpr std::string_view keysID = "agentKeys";
constexpr const char* lets = "이 열쇠를 든 에이전트가 쓸 수 있게 해요";

AgentKeyFile keyFile() { return {PlimCore::PlimFolder::path(), logLine}; }

bool holds(const std::vector<std::string>& names, const std::string& name) {
  return std::ranges::find(names, name) != names.end();
}

/// The rows of one key.
class KeyRows {
 public:
  KeyRows(const Key& key, Lang lang)
      : key_(key),
        lang_(lang),
        id_(std::string(keysID) + "." + key.id),
        section_(phrase("열쇠 %@ · %@", key.agent, Base::localDay({key.made}))) {
    add("", key.agent, say(phrase("%@에 만듦, %@", Base::localDay({key.made}), reachText(key.reach, lang)), lang),
        RowChoice{"revoke", "끊기",
                  "이 열쇠를 바로 거절해요. 밖에서 온 에이전트는 이 열쇠로 이 컴퓨터를 쓰니 바로 멈춰요"});
    rows.back().action->confirm = say(phrase("%@ 열쇠를 끊을까요?", key.agent), lang);
    reach(".names", "이름 목록 보기", key.reach.names, key.reach.names ? std::nullopt : std::optional<RowText>(lets));
  }

  void addGroups(const std::vector<KeptSecret>& kept) {
    std::vector<std::string> groups = PlimFill::VaultShelf::collections(kept);
    for (const std::string& each : key_.reach.collections) {
      if (!holds(groups, each)) groups.push_back(each);
    }
    for (const std::string& group : groups) {
      const auto count = std::ranges::count_if(kept, [&](const KeptSecret& each) {
        return each.item.kind.forAgents() && holds(each.item.collections, group);
      });
      reach(".shelf." + group, phrase("모음 · %@", group), holds(key_.reach.collections, group),
            count > 0 ? phrase("값 %@개, 나중에 넣은 것도 바로 열려요", count) : phrase("지금은 비어 있어요"));
    }
  }

  /// Those that it reaches, and no more than `most` of the others.
  void addValues(const std::vector<KeptSecret>& kept, int64_t most) {
    auto add = [&](const std::string& name, bool open, std::optional<RowText> detail) {
      reach(".item." + name, phrase("값 · %@", name), open, std::move(detail));
    };
    for (const std::string& each : key_.reach.items) add(each, true, {});
    for (const KeptSecret& each : kept) {
      if (most == 0) break;
      if (!each.item.kind.forAgents() || opens(key_, each.item)) continue;
      add(each.item.name, false, lets);
      most--;
    }
  }

  std::vector<HostOption> rows;

 private:
  void add(const std::string& below, RowText title, std::string value, const RowChoice& action) {
    rows.push_back(RowPlace{id_ + below, agent, std::move(title), section_}.row(lang_, std::move(value)));
    rows.back().action = action.in(lang_);
  }
  /// Something that is open to the key, or can be opened by the owner.
  void reach(const std::string& below, RowText title, bool open, std::optional<RowText> detail) {
    add(below, std::move(title), say(open ? phrase("열려요") : phrase("닫혀요"), lang_),
        open ? RowChoice{"close", "닫기", std::move(detail)} : RowChoice{"open", "열어 주기", std::move(detail)});
    if (!open) rows.back().action->owner = true;
  }

  const Key& key_;
  const Lang lang_;
  const std::string id_;
  const RowText section_;
};

std::vector<HostOption> noKeys(Lang lang) {
  HostOption row =
      RowPlace{std::string(keysID), agent, "에이전트 열쇠", "AI 연결"}.row(lang, say(phrase("없어요"), lang));
  row.change = HostOption::Change::elsewhere;
  row.how = say(phrase("에이전트가 값을 쓰려고 열쇠를 청하면 폰에서 허용한 뒤에 생겨요"), lang);
  return {std::move(row)};
}

std::vector<HostOption> keyRows(const Host& host, Lang lang) {
  std::vector<HostOption> all;
  for (const Key& key : keyFile().load()) {
    KeyRows its(key, lang);
    if (const std::vector<KeptSecret>* kept = host.vaultShown.snapshot->names.read()) {
      its.addGroups(*kept);
      its.addValues(*kept, host.policy.keyValueRowsShown);
    }
    std::ranges::move(its.rows, std::back_inserter(all));
  }
  return all.empty() ? noKeys(lang) : all;
}

void pickKey(Host&, const PlimProtocol::ChangeOption& change, const std::string& who) {
  const std::string below = change.id.substr(std::min(change.id.size(), keysID.size() + 1));
  const size_t dot = below.find('.');
  const std::string id = below.substr(0, dot), what = dot == below.npos ? "" : below.substr(dot + 1);
  if (what.empty()) {
    if (change.value != "revoke") return;
    keyFile().cutOff(id);
    return logLine("agent key " + id + " cut off by " + who);
  }
  const bool on = change.value == "open";
  const std::optional<Step> step = on || change.value == "close" ? AgentKeyFile::stepOf(what, on) : std::nullopt;
  if (!step) return;
  keyFile().step(id, *step);
  logLine("agent key " + id + ": " + what + (on ? " opened by " : " closed by ") + who);
}

}  // namespace

HostOptionEntry agentKeysEntry() { return {.id = std::string(keysID), .rows = keyRows, .pick = pickKey, .many = true}; }

}  // namespace plim_host
