#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Hash.h"
#include "Base/Text/Text.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {
namespace {

using PlimCore::ShellMode;
using PlimCore::ShellSettings;
using PlimProtocol::ChangeOption;
using PlimProtocol::HostOption;
using PlimProtocol::OptionPages::agent;
using PlimWords::Lang;
using PlimWords::phrase;

constexpr const char* shellSection = "셸 명령";
constexpr std::string_view commands = "shell.commands";
constexpr std::string_view add = "shell.commands.add";

HostOptionEntry modeEntry(const char* id, ShellMode ShellSettings::*door, const char* title) {
  return settingEntry(
      {id, agent, title, shellSection},
      fieldSetting(ShellFile::file, door,
                   {{"off", "꺼짐", "에이전트는 셸을 못 써요. 쓰려 하면 꺼져 있다고 알려요"},
                    {"list", "허용 목록만",
                     "허용 목록의 명령과, 빌드하고 시험하는 명령(make, ctest, npm test)만 돌아요. 이런 명령은 프로젝트 "
                     "파일에 적힌 것을 무엇이든 실행해요. 나머지는 목록 밖이라고 알려요"},
                    {"ask", "목록 밖은 물어보기", "목록 밖 명령은 폰 카드로 물어보고, 허용하면 돌아요"},
                    {"all", "모두 (묻지 않음)", "모든 명령이 묻지 않고 돌아요"}}));
}

std::string rowOf(const std::string& command) { return fmt::format("{}.{:x}", commands, Base::hash(command)); }

std::vector<HostOption> commandRows(const Host&, Lang lang) {
  const RowChoice remove = {"remove", "지우기", "목록에서 빼요. 이 명령은 셸 모드에 따라 물어보거나 거절해요"};
  std::vector<HostOption> rows;
  for (const std::string& command : ShellFile::load().commands) {
    bool exact = command.starts_with('=');
    auto how = exact ? phrase("이 명령 그대로만") : phrase("이 말로 시작하는 명령");
    RowPlace place{rowOf(command), agent, command.substr(exact ? 1 : 0), shellSection};
    rows.push_back(place.row(lang, say(how, lang)));
    rows.back().action = remove.in(lang);
  }
  rows.push_back(RowPlace{std::string(add), agent, "허용 목록에 더하기", shellSection}.row(lang, ""));
  rows.back().how = say(phrase("명령의 첫 말을 써요(git status). 앞에 =를 붙이면 그 명령 그대로만 허용해요"), lang);
  rows.back().input = HostOption::Input::text;
  return rows;
}

void allow(const std::string& typed, const std::string& who) {
  std::string command = Base::joined(Base::words(typed), " ");
  if (command.empty() || command == "=") {
    throw OptionRefused(phrase("더할 명령을 써 주세요"));
  }
  bool added = false;
  ShellFile::change([&](ShellSettings& settings) {
    added = std::ranges::find(settings.commands, command) == settings.commands.end();
    if (added) settings.commands.push_back(command);
  });
  if (added) logLine("shell: " + command + " allowed by " + who);
}

void forbid(const std::string& row, const std::string& who) {
  size_t removed = 0;
  ShellFile::change([&](ShellSettings& settings) {
    removed = std::erase_if(settings.commands, [&](const std::string& command) { return rowOf(command) == row; });
  });
  if (removed > 0) logLine(fmt::format("shell: {} command(s) taken off the allow list by {}", removed, who));
}

HostOptionEntry commandsEntry() {
  auto pick = [](Host&, const ChangeOption& change, const std::string& who) {
    change.id == add ? allow(change.value, who) : forbid(change.id, who);
  };
  return {.id = std::string(commands), .rows = commandRows, .pick = pick, .many = true};
}

}  // namespace

HostOptionEntries shellOptions() {
  return {modeEntry("shell.remote", &ShellSettings::remote, "원격 에이전트"),
          modeEntry("shell.local", &ShellSettings::local, "이 Mac의 에이전트"), commandsEntry()};
}

}  // namespace plim_host
