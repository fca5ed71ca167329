#include "PlimHost/Log/Log.h"
#include "PlimHost/Secrets/SecretsFile.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {
namespace {

using PlimCore::RevealMode;
using PlimCore::SecretLevel;
using PlimCore::SecretRulesFile;
using PlimProtocol::HostOption;
using PlimProtocol::OptionPages::agent;
using PlimWords::Lang;
using PlimWords::phrase;

constexpr const char* hidingSection = "비밀 가리기";
constexpr std::string_view shown = "secrets.shown";

HostOptionEntry levelEntry() {
  return settingEntry(
      {"secrets.level", agent, "키처럼 생긴 값", hidingSection},
      {.choices = {{"strict", "엄격", "키 모양이면 이름처럼 읽혀도 가려요. 에이전트가 필요한 값도 가려질 수 있어요"},
                   {"normal", "보통", "키 모양이고 낱말로 읽히지 않으면 가려요"},
                   {"loose", "느슨", "키 모양 옆에 token 같은 말이나 KEY= 자리가 있을 때만 가려요"}},
       .load = [] { return std::string(Base::textOf(SecretsFile::rules().level.value_or(SecretLevel::normal))); },
       .save =
           [](const std::string& picked) {
             SecretsFile::change([&](SecretRulesFile& rules) { rules.level = Base::fromText<SecretLevel>(picked); });
           }});
}

HostOptionEntry revealEntry() {
  return settingEntry(
      {"secrets.reveal", agent, "가린 값 보여 달라는 요청", hidingSection},
      {.choices =
           {{"ask", "물어요",
             "에이전트가 가린 값이 일에 필요하다고 하면, 폰에 값과 읽은 곳, 이유를 보여 주고 물어요. 금고 값, 키를 "
             "한 번 보여 주는 화면의 키, 서비스 키는 묻지 않고 거절해요"},
            {"off", "받지 않아요", "에이전트는 가린 값을 참조로만 써요"}},
       .load = [] { return std::string(Base::textOf(SecretsFile::rules().reveal.value_or(RevealMode::ask))); },
       .save =
           [](const std::string& picked) {
             SecretsFile::change([&](SecretRulesFile& rules) { rules.reveal = Base::fromText<RevealMode>(picked); });
           }});
}

/// The values that the person chose not to hide any more, by their first and last characters.
std::vector<HostOption> shownRows(const Host&, Lang lang) {
  const std::vector<PlimCore::ShownValue> values =
      SecretsFile::rules().shown.value_or(std::vector<PlimCore::ShownValue>());
  auto count = values.empty() ? phrase("비어 있음") : phrase("%@개", values.size());
  std::vector<HostOption> rows = {
      RowPlace{std::string(shown), agent, "가리지 않는 값", hidingSection}.row(lang, say(count, lang))};
  rows.back().how = say(phrase("폰의 보여 달라는 요청 카드에서 '앞으로 안 가리기'를 고른 값이에요"), lang);
  for (const PlimCore::ShownValue& value : values) {
    RowPlace place{std::string(shown) + "." + value.digest, agent, value.hint, hidingSection};
    rows.push_back(place.row(lang, say(phrase("%@자", value.chars), lang)));
    rows.back().how = SecretsFile::file().path().string();
    rows.back().action = RowChoice{"remove", "지우기", "이 값을 다시 가려요"}.in(lang);
    rows.back().action->confirm = say(phrase("'%@' 값을 다시 가릴까요?", value.hint), lang);
  }
  for (HostOption& row : rows) row.change = HostOption::Change::elsewhere;
  return rows;
}

HostOptionEntry shownEntry() {
  auto hideAgain = [](Host&, const PlimProtocol::ChangeOption& change, const std::string& who) {
    SecretsFile::hideAgain(change.id.substr(shown.size() + 1));
    logLine("secrets: a value shown for good is hidden again, by " + who);
  };
  return {.id = std::string(shown), .rows = shownRows, .pick = hideAgain, .many = true};
}

}  // namespace

HostOptionEntries secretOptions() { return {levelEntry(), revealEntry(), shownEntry()}; }

}  // namespace plim_host
