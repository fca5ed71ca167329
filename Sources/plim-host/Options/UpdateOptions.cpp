#include "Base/Text/URL.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Updates/UpdateFile.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/UpdateWatch.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"
#include "plim-host/Updates/Updates.h"

namespace plim_host {
namespace {

using PlimProtocol::HostOption;
using PlimProtocol::OptionPages::mac;
using PlimWords::Lang;
using PlimWords::phrase;
using PlimWords::Phrase;

constexpr const char* section = "업데이트";

/// Who tells of new versions.
std::string feedOf(const Host& host) {
  const std::optional<Base::URL> feed = Base::URL::parse(host.policy.macReleases);
  return feed ? feed->host.value_or("") : "";
}

HostOptionEntry modeEntry() {
  HostOptionEntry entry = settingEntry(
      {"update.mode", mac, "새 버전", section},
      {.choices = {{"auto", "자동으로", "받아 두었다가 폰과 에이전트가 쓰지 않을 때 설치하고 plim를 다시 시작해요"},
                   {"notify", "알리기만",
                    "새 버전이 나오면 여기와 메뉴 막대에 알려요. 지금 업데이트를 누르면 설치해요"},
                   {"off", "찾지 않기"}},
       .load = [] { return std::string(Base::textOf(UpdateFile::read().mode())); },
       .save =
           [](const std::string& picked) {
             UpdateFile::file().write({Base::fromText<PlimCore::MacUpdate::Mode>(picked).value()});
           }});
  entry.rows = [rows = entry.rows](const Host& host, Lang lang) {
    std::vector<HostOption> made = rows(host, lang);
    made.front().choices.back().detail = say(phrase("%@에 새 버전을 묻지 않아요", feedOf(host)), lang);
    const std::string problem = UpdateFile::read().problem;
    if (!problem.empty()) {
      made.front().how = say(
          phrase("update.json을 읽을 수 없어 업데이트를 하지 않아요. 아래에서 고르면 새로 써요: %@", problem), lang);
    }
    return made;
  };
  return entry;
}

HostOption downloading(HostOption row, const UpdateWatch& watch, Lang lang) {
  const double since = watch.since.value_or(Base::monotonicClock().now());
  const auto minutes = static_cast<int64_t>((Base::monotonicClock().now() - since) / 60);
  row.value = say(phrase("%@ 받는 중", watch.latest->build), lang);
  row.how = say(minutes > 0 ? phrase("받은 지 %@분 · 끝나면 바로 설치하고 다시 켜요", minutes)
                            : phrase("끝나면 바로 설치하고 다시 켜요"),
                lang);
  return row;
}

std::vector<HostOption> stateRows(const Host& host, Lang lang) {
  const UpdateWatch& watch = host.update;
  const std::optional<int64_t> running = updatedBuild();
  HostOption row = RowPlace{"update.now", mac, "plim.app 버전", section}.row(
      lang, running ? std::to_string(*running) : say(phrase("이 Mac에서 빌드함"), lang));
  row.change = HostOption::Change::elsewhere;
  if (!running) {
    row.how = say(phrase("scripts/host-app.sh로 만든 앱은 업데이트하지 않아요"), lang);
    return {std::move(row)};
  }
  const bool isNewer = watch.latest && watch.latest->build > *running;
  if (isNewer && watch.working) return {downloading(std::move(row), watch, lang)};

  if (watch.looking) {
    row.how = say(phrase("새 버전을 찾는 중이에요"), lang);
    return {std::move(row)};
  }
  const std::string& stuck = watch.problem.empty() ? watch.lookProblem : watch.problem;
  Phrase how = isNewer        ? phrase("지금은 %@", *running)
               : watch.latest ? phrase("최신이에요")
                              : phrase("아직 찾아보지 않았어요");
  if (!stuck.empty()) how = phrase("지난 시도에서 막혔어요: %@", stuck);
  row.how = say(how, lang);
  if (isNewer) {
    row.value = say(phrase("%@ 나왔어요", watch.latest->build), lang);
    row.action = RowChoice{"install", "지금 업데이트",
                           "받아서 Apple 공증과 서명을 확인한 뒤 설치하고 plim를 다시 시작해요. 몇 초 동안 연결이 "
                           "끊겨요"}
                     .in(lang);
    row.waits = !watch.problem.empty() || UpdateFile::read().mode() != PlimCore::MacUpdate::Mode::auto_;
  } else {
    row.action = RowChoice{"look", "지금 찾아보기", phrase("%@에 새 버전이 있는지 물어요", feedOf(host))}.in(lang);
  }
  return {std::move(row)};
}

void pick(Host& host, const PlimProtocol::ChangeOption& change, const std::string& who) {
  logLine("update: " + change.value + " asked by " + who);
  if (change.value == "install") host.update.asked = true;
  // After a failure there may be a better release by now.
  if (change.value == "look" || !host.update.problem.empty()) host.update.lookAsked = true;
  updateStep(host);
}

}  // namespace

HostOptionEntries updateOptions() { return {modeEntry(), {.id = "update.now", .rows = stateRows, .pick = pick}}; }

}  // namespace plim_host
