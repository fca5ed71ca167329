#include "PlimHost/Person/SettingsChange.h"

#include <algorithm>
#include <map>
#include <set>

#include "Base/JSON/Record.h"
#include "Base/Text/OneLine.h"
#include "Base/Text/Text.h"
#include "PlimCore/Admission/Approvals.h"
#include "PlimCore/Browser/BrowserSettings.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shell/ShellSettings.h"

namespace plim_host::SettingsChange {
namespace {

using PlimCore::ShellMode;
using PlimCore::ShellSettings;
using PlimWords::phrase;
using PlimWords::Phrase;
using Phrases = std::vector<Phrase>;

/// Missing when it is no JSON.
std::optional<Base::JSON> parsed(const Bytes& bytes) {
  if (!bytes) return std::nullopt;
  try {
    return Base::JSON::parse(*bytes);
  } catch (const Base::JSONError&) {
    return std::nullopt;
  }
}

/// As the host reads the file: `missing` where there is none, and the strictest where it cannot be read.
template <class Settings>
Settings settingsOf(const Bytes& bytes, const Settings& missing = {}) {
  if (!bytes) return missing;
  try {
    return Base::fromJSON<Settings>(Base::JSON::parse(*bytes));
  } catch (const Base::JSONError&) {
    return {};
  }
}

// What a change lets agents do.

Phrase modeOf(ShellMode mode, const Phrase& who) {
  if (mode == ShellMode::all) return phrase("%@ 어떤 명령이든 실행할 수 있게 돼요.", who);
  if (mode == ShellMode::ask) return phrase("%@ 물어보고 명령을 실행할 수 있게 돼요.", who);
  return phrase("%@ 목록에 있는 명령을 실행할 수 있게 돼요.", who);
}

Phrases shell(const Bytes& before, const Bytes& now) {
  const ShellSettings missing = {.commands = PlimCore::Policy::standard().agentShellAllowed};
  const ShellSettings was = settingsOf(before, missing), is = settingsOf(now, missing);
  std::vector<std::pair<ShellMode, Phrase>> modes;
  if (is.local > was.local) modes.emplace_back(is.local, phrase("이 컴퓨터의 에이전트가"));
  if (is.remote > was.remote) modes.emplace_back(is.remote, phrase("다른 곳의 에이전트가"));
  std::ranges::stable_sort(modes, std::ranges::greater(), &std::pair<ShellMode, Phrase>::first);
  Phrases all;
  for (const auto& [mode, who] : modes) all.push_back(modeOf(mode, who));
  const auto isNew = [&](const std::string& each) {
    return std::ranges::find(was.commands, each) == was.commands.end();
  };
  if (const auto count = std::ranges::count_if(is.commands, isNew)) {
    all.push_back(phrase("묻지 않고 실행하는 명령이 늘어요: %@개", count));
  }
  return all;
}

Phrases approvals(const Bytes& before, const Bytes& now) {
  using PlimCore::ApprovalSettings;
  if (settingsOf<ApprovalSettings>(now).auto_ <= settingsOf<ApprovalSettings>(before).auto_) return {};
  return {phrase("에이전트가 하는 일이 더 많이 묻지 않고 통과해요.")};
}

Phrases browser(const Bytes& before, const Bytes& now) {
  using PlimCore::BrowserSettings;
  const BrowserSettings was = settingsOf<BrowserSettings>(before);
  BrowserSettings is = settingsOf<BrowserSettings>(now);
  Phrases all;
  if (is.remote && !was.remote) all.push_back(phrase("다른 곳의 에이전트가 plim 브라우저를 쓸 수 있게 돼요."));
  is.remote = was.remote;
  if (is != was) all.push_back(phrase("에이전트 브라우저의 규칙이 바뀌어요."));
  return all;
}

Phrases stop(const Bytes& before, const Bytes& now) {
  const auto isStopped = [](const Bytes& bytes) {
    const std::optional<Base::JSON> settings = parsed(bytes);
    return bytes && (!settings || settings->isTrue("stopped"));  // one that cannot be read stops them
  };
  if (isStopped(now) || !isStopped(before)) return {};
  return {phrase("멈춰 둔 에이전트가 다시 일할 수 있게 돼요.")};
}

/// Whoever stands in the list may come in; those that were not in it as they are now.
Phrases list(const Bytes& before, const Bytes& now) {
  const auto entries = [](const Bytes& bytes) {
    const std::optional<Base::JSON> all = parsed(bytes);
    return all && all->array() ? *all->array() : Base::JSON::Array();
  };
  const Base::JSON::Array was = entries(before);
  std::vector<std::string> names;
  for (const Base::JSON& each : entries(now)) {
    if (std::ranges::find(was, each) != was.end()) continue;
    constexpr size_t longest = 40;
    std::string name = "?";
    for (const char* key : {"name", "agent", "label", "client", "asker", "id"}) {
      if (const auto its = each.textAt(key); its && name == "?") name = *its;
    }
    names.push_back(Base::shortened(name, longest));
  }
  if (names.empty()) return {};
  return {phrase("들어올 수 있는 쪽이 늘거나 바뀌어요: %@", Base::joined(names, ", "))};
}

using Judge = Phrases (*)(const Bytes& before, const Bytes& now);

const std::map<std::string_view, Judge>& judges() {
  static const std::map<std::string_view, Judge> all = {
      {"shell.json", shell},
      {"approvals.json", approvals},
      {"browser.json", browser},
      {"stop.json", stop},
      {"devices.json", list},
      {"mcp-agent-keys.json", list},
      {"mcp-grants.json", list},
      {"mcp-handoff-keys.json", list},
      {"mcp-pairs.json", list},
      {"mcp-peers.json", list},
      {"forgotten-devices.json", [](const Bytes&, const Bytes&) { return Phrases(); }}};
  return all;
}

/// What the others decide. Any change of them may let somebody do more.
const std::map<std::string_view, Phrase>& subjects() {
  static const std::map<std::string_view, Phrase> all = {
      {"launch.json", phrase("plim이 어떻게 켜지고 에이전트가 어느 앱을 쓰는지 바뀌어요.")},
      {"service.json", phrase("plim이 어떻게 켜지고 에이전트가 어느 앱을 쓰는지 바뀌어요.")},
      {"app.plim.mac.plist", phrase("로그인할 때 무엇이 실행되는지 바뀌어요.")},
      {"vault.json", phrase("금고가 있는 곳이나 잠그는 때가 바뀌어요.")},
      {"vault-input.json", phrase("금고가 있는 곳이나 잠그는 때가 바뀌어요.")},
      {"secrets.json", phrase("에이전트에게 무엇을 가리는지 바뀌어요.")},
      {"remote-door.json", phrase("다른 곳의 에이전트가 들어오는 주소가 바뀌어요.")},
      {"pairing-offer.json", phrase("새 기기가 이 컴퓨터에 연결할 수 있게 돼요.")},
      {"mcp-token", phrase("이 컴퓨터의 에이전트가 들어올 때 쓰는 토큰이 바뀌어요.")},
      {"services.json", phrase("plim이 믿는 바깥 서비스가 바뀌어요.")},
      {"trails.json", phrase("에이전트가 남긴 화면 작업을 다시 할 수 있는지 바뀌어요.")},
      {"keychain-groups.json", phrase("다른 프로그램에 넘길 수 있는 비밀이 바뀌어요.")},
      {"approval-queue.json", phrase("누가 어디에서 대신 답할 수 있는지 바뀌어요.")},
      {"review-devices.json", phrase("코멘트를 남길 수 있는 기기가 바뀌어요.")},
      {"unlock.json", phrase("어떤 값으로 화면 잠금을 푸는지 바뀌어요.")},
      {"loosened.json", phrase("잃어버린 기기가 풀어 둔 설정의 기록이 바뀌어요.")},
      {"tracer.json", phrase("에이전트가 한 일을 어디에 알리는지 바뀌어요.")},
      {"update.json", phrase("새 버전을 어떻게 설치하는지 바뀌어요.")}};
  return all;
}

// What differs.

/// Those that hold nothing else.
constexpr std::string_view secretFiles[] = {"mcp-token", "pairing-offer.json"};

bool isSecret(std::string_view file, std::string_view key) {
  return key == "key" && (file == "approval-queue.json" || file == "review-devices.json");
}

/// One thing that a file says. Lines are compared by their texts, and shown without secrets.
struct Line {
  std::string text, shown;
  Line(std::string text, bool hidden, std::string_view name)
      : text(std::move(text)), shown(hidden ? std::string(name) + "•••" : this->text) {}
  bool operator==(const Line& other) const { return text == other.text; }
};
using Lines = std::vector<Line>;

constexpr std::string_view passwordFlag = "--password";  ///< the word behind it is one

void add(Lines& lines, std::string_view file, const std::string& path, const Base::JSON& value, bool hidden = false) {
  const std::string name = path.empty() ? "" : path + ": ";
  if (const Base::JSON::Object* object = value.object(); object && !object->empty()) {
    for (const auto& [key, each] : *object) {
      add(lines, file, path.empty() ? key : path + "." + key, each, hidden || isSecret(file, key));
    }
  } else if (const Base::JSON::Array* array = value.array(); array && !array->empty()) {
    bool isPassword = false;
    for (const Base::JSON& each : *array) {
      lines.emplace_back(name + each.encoded(), hidden || isPassword, name);
      isPassword = each.string() && *each.string() == passwordFlag;
    }
  } else {
    lines.emplace_back(name + value.encoded(), hidden, name);
  }
}

Lines linesOf(std::string_view file, const Bytes& bytes) {
  Lines lines;
  if (const std::optional<Base::JSON> json = parsed(bytes)) {
    add(lines, file, "", *json);
    return lines;
  }
  const std::string text = bytes.value_or("");
  const bool hidden = isSecret(file, "key");
  bool isPassword = false;
  for (std::string_view each : Base::lines(text)) {
    if (Base::trimmed(each).empty()) continue;
    lines.emplace_back(std::string(Base::trimmed(each)), hidden || isPassword, "");
    isPassword = each.find(passwordFlag) != each.npos;
  }
  return lines;
}

/// Takes off what both begin with and end with. What is left tells all, also where only the order differs.
void trim(Lines& a, Lines& b) {
  const auto head = std::ranges::mismatch(a, b);
  a.erase(a.begin(), head.in1);
  b.erase(b.begin(), head.in2);
  while (!a.empty() && !b.empty() && a.back() == b.back()) {
    a.pop_back();
    b.pop_back();
  }
}

/// Takes away what stands in both, each as often as in both.
void takeShared(Lines& a, Lines& b) {
  std::map<std::string_view, int64_t> spare;
  for (const Line& each : b) spare[each.text]++;
  std::map<std::string_view, int64_t> shared;
  Lines goneOnly;
  for (const Line& each : a) {
    if (spare[each.text]-- > 0) {
      shared[each.text]++;
    } else {
      goneOnly.push_back(each);
    }
  }
  Lines newOnly;
  for (const Line& each : b) {
    if (shared[each.text]-- <= 0) newOnly.push_back(each);
  }
  a = std::move(goneOnly);
  b = std::move(newOnly);
}

}  // namespace

std::vector<Phrase> loosened(std::string_view file, const Bytes& before, const Bytes& now) {
  if (before == now) return {};
  if (const auto judge = judges().find(file); judge != judges().end()) return judge->second(before, now);
  const auto subject = subjects().find(file);
  return {subject == subjects().end() ? phrase("plim이 무엇을 허용하는지 바뀌어요.") : subject->second};
}

std::optional<std::string> difference(std::string_view file, const Bytes& before, const Bytes& now) {
  constexpr size_t most = 10'000;        // characters that a person reads on a card
  constexpr size_t longest = 1'000'000;  // bytes that are worth a look
  if (std::ranges::find(secretFiles, file) != std::end(secretFiles)) return "";
  if (now && now->size() > longest) return std::nullopt;
  Lines gone = linesOf(file, before), added = linesOf(file, now);
  if (parsed(before) && parsed(now)) {
    Lines goneOnly = gone, newOnly = added;
    takeShared(goneOnly, newOnly);
    if (!goneOnly.empty() || !newOnly.empty()) {
      gone = std::move(goneOnly);
      added = std::move(newOnly);
    }
  }
  trim(gone, added);
  std::vector<std::string> lines;
  for (const Line& each : added) lines.push_back("+ " + Base::onOneLine(each.shown));
  for (const Line& each : gone) lines.push_back("- " + Base::onOneLine(each.shown));
  std::string all = Base::joined(lines, "\n");
  return Base::characters(all) > most ? std::nullopt : std::optional(std::move(all));
}

}  // namespace plim_host::SettingsChange
