#include "PlimHost/Settings/SettingsChange.h"

#include <gtest/gtest.h>

#include "Base/Text/Text.h"

namespace plim_host {
namespace {

std::string loosened(const char* file, const SettingsChange::Bytes& before, const SettingsChange::Bytes& now) {
  std::vector<std::string> all;
  for (const PlimWords::Phrase& each : SettingsChange::loosened(file, before, now)) {
    all.push_back(say(each, PlimWords::Lang::en));
  }
  return Base::joined(all, " ");
}

TEST(SettingsChange, TellsWhatLetsAgentsDoMoreInWords) {
  struct Case {
    const char* file;
    SettingsChange::Bytes before, now;
    const char* words;
  };
  const Case cases[] = {
      {"shell.json", R"({"local":"off","remote":"off","commands":["ls"]})",
       R"({"local":"ask","remote":"all","commands":["ls","cat","wc"]})",
       "Agents elsewhere may run any command. Agents here may run commands after asking you. New commands that run "
       "without asking: 2"},
      {"shell.json", R"({"local":"all","remote":"off","commands":["ls"]})",
       R"({"local":"off","remote":"off","commands":[]})", ""},
      {"shell.json", R"({"local":"off","remote":"off","commands":[]})", "{", ""},
      {"approvals.json", std::nullopt, R"({"auto":"hands_only"})", "More of what agents do passes without your yes."},
      {"browser.json", R"({"remote":true})", R"({"remote":false})", ""},
      {"browser.json", R"({"remote":false})", R"({"remote":true})", "Agents elsewhere may use the plim browser."},
      {"stop.json", R"({"stopped":true})", std::nullopt, "Agents that you stopped may work again."},
      {"devices.json", R"([{"key":"1","name":"Phone"},{"key":"2","name":"Tablet"}])", R"([{"key":"1","name":"Phone"}])",
       ""},
      {"devices.json", R"([{"key":"1","name":"Phone"}])", R"([{"key":"3","name":"Phone"}])",
       "New or changed among those who may come in: Phone"},
      {"services.json", std::nullopt, "{}", "The outside services that plim trusts change."}};
  for (const Case& each : cases) {
    EXPECT_EQ(loosened(each.file, each.before, each.now), each.words) << each.file << " " << each.now.value_or("gone");
  }
}

TEST(SettingsChange, ShowsAllThatDiffersButSecrets) {
  struct Case {
    const char* file;
    SettingsChange::Bytes before, now;
    SettingsChange::Bytes shown;
  };
  const Case cases[] = {
      // The line that matters repeats another one of the file.
      {"shell.json", "{\n\"remote\": \"all\",\n\"local\": \"off\"\n}", "{\"remote\":\"all\",\"local\":\"all\"}",
       "+ local: \"all\"\n- local: \"off\""},
      {"secrets.json", R"({"patterns":["a","b"],"level":"high"})", R"({"patterns":["a"]})",
       "- level: \"high\"\n- patterns: \"b\""},
      {"keychain-groups.json", "[1,2]", "[2,1]", "+ 2\n+ 1\n- 1\n- 2"},
      {"approval-queue.json", R"({"url":"https://a.example","key":"secret"})",
       R"({"url":"https://b.example","key":"other"})",
       "+ key: •••\n+ url: \"https://b.example\"\n- key: •••\n- url: \"https://a.example\""},
      {"service.json", "[]", R"(["--password","secret","--port","1"])",
       "+ \"--password\"\n+ •••\n+ \"--port\"\n+ \"1\"\n- []"},
      {"app.plim.mac.plist", "<a>\n<b>\n<c>", "<b>\n<a>\n<c>", "+ <b>\n+ <a>\n- <a>\n- <b>"},
      {"mcp-token", "secret", "other", ""},
      {"shell.json", std::nullopt, "{\"commands\":[\"" + std::string(20'000, 'a') + "\"]}", std::nullopt}};
  for (const Case& each : cases) {
    EXPECT_EQ(SettingsChange::difference(each.file, each.before, each.now), each.shown) << each.file;
  }
}

}  // namespace
}  // namespace plim_host
