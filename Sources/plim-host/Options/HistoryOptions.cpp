#include "PlimCore/Settings/Policy.h"
#include "PlimHost/History/LogWords.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostHistory.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {
namespace {

using PlimProtocol::HostOption;
using PlimWords::Lang;

std::string titleOf(const PlimCore::PinComment& comment, Lang) { return LogWords::shortened(comment.text); }
std::string titleOf(const PlimCore::PlimNeed& need, Lang) { return LogWords::shortened(need.need); }
std::string titleOf(const PlimCore::CardAnswer& card, Lang lang) { return LogWords::title(card.asked, lang); }
std::string titleOf(const PlimCore::AgentDeed& deed, Lang lang) { return LogWords::title(deed.ask, lang); }

/// The newest records of one log, to read only.
template <class Record>
HostOptionEntry logEntry(std::string id, const char* section, const char* empty, int64_t PlimCore::CorePolicy::*shown,
                         std::vector<Record> HistoryBook::Logs::*log) {
  auto rows = [=](const Host& host, Lang lang) {
    auto row = [&](const std::string& rowID, RowText title, std::string line) {
      HostOption made =
          RowPlace{rowID, PlimProtocol::OptionPages::history, std::move(title), section}.row(lang, std::move(line));
      made.change = HostOption::Change::elsewhere;
      return made;
    };
    const std::vector<Record> records = host.history.logs().*log;
    std::vector<HostOption> rows;
    for (size_t at = 0; at < records.size() && at < static_cast<size_t>(host.policy.*shown); at++) {
      rows.push_back(row(id + "." + std::to_string(at), titleOf(records[at], lang), LogWords::line(records[at], lang)));
    }
    if (rows.empty()) rows.push_back(row(id, "아직 없어요", say(PlimWords::phraseOf(empty), lang)));
    return rows;
  };
  return {.id = id, .rows = rows, .many = true, .isRestless = true};
}

}  // namespace

HostOptionEntries historyOptions() {
  using HistoryBook::Logs;
  using PlimCore::Policy;
  return {logEntry("comments", "코멘트",
                   "메뉴 막대의 코멘트 남기기로 화면의 한 곳을 짚어 남기면, 에이전트가 읽고 여기에 답해요",
                   &Policy::commentsShown, &Logs::comments),
          logEntry("needs", "개선 요청",
                   "에이전트가 plim에 막히거나 없는 기능이 필요하면 여기에 남기고, plim 개발 쪽이 읽고 답해요",
                   &Policy::needsShown, &Logs::needs),
          logEntry("cards", "승인 내역", "에이전트나 연결이 승인을 물으면 어떻게 답했는지 여기에 남아요",
                   &Policy::cardAnswersShown, &Logs::cards),
          logEntry("deeds", "에이전트 활동",
                   "에이전트가 이 Mac을 읽거나 움직이면 여기에 남아요. 입력한 글자와 값은 남기지 않아요",
                   &Policy::agentDeedsShown, &Logs::deeds)};
}

}  // namespace plim_host
