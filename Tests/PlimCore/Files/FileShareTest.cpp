#include "PlimCore/Files/FileShare.h"

#include <gtest/gtest.h>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"

namespace PlimCore::FileShare {
namespace {

constexpr const char* home = "/Users/x";

/// "allow", "ask", "-" for no answer, or the reason of a refusal.
std::string verdict(const std::optional<Admission>& admission) {
  if (!admission) return "-";
  if (admission->allows()) return "allow";
  if (admission->as<Admission::NeedsConfirmation>()) return "ask";
  return admission->as<Admission::Denied>()->reason;
}

std::string verdict(Action action, AgentDoor door = AgentDoor::remote) {
  return verdict(admit(action, door, Policy::standard(), home));
}

TEST(FileShare, NormalizesPaths) {
  const std::pair<std::string, std::optional<std::string>> cases[] = {
      {"~", "/Users/x"},  {"~/a/../b/./c/", "/Users/x/b/c"},
      {"//a//b", "/a/b"}, {"/../..", "/"},
      {"a/b", {}},        {"~other/x", {}},
      {"", {}},           {std::string("/a\0b", 4), {}},
  };
  for (const auto& [path, normal] : cases) EXPECT_EQ(normalize(path, home), normal) << path;
  EXPECT_FALSE(inside("/a/bc", "/a/b"));
  EXPECT_TRUE(inside("/a/b/c", "/a/b"));
  EXPECT_TRUE(inside("/a", "/"));
}

TEST(FileShare, MovesFilesForRemoteAgents) {
  struct Case {
    const char* path;
    const char* pulled;
    const char* pushed;
  };
  const Case cases[] = {
      {"~/plim/outbox/a", "allow", "ask"},
      {"~/plim/inbox/a", "ask", "allow"},
      {"~/plim/outbox", "ask", "ask"},
      {"~/plim/outbox/../../.ssh/id", "~/.ssh is never reached by agents", "~/.ssh is never reached by agents"},
      {"~/Documents/a", "ask", "ask"},
      {"a", "path starts with / or ~/", "path starts with / or ~/"},
  };
  for (const Case& each : cases) {
    EXPECT_EQ(verdict(Action{Action::PullFile{each.path}}), each.pulled) << each.path;
    EXPECT_EQ(verdict(Action{Action::PushFile{each.path}}), each.pushed) << each.path;
  }
  EXPECT_EQ(verdict(Action{Action::PushFile{"a"}}, AgentDoor::local),
            "the local door's agent is on this computer: use the file where it is; pushFile is for remote agents");
}

TEST(FileShare, NeverReachesProtectedPaths) {
  const std::pair<std::string, const char*> cases[] = {
      {"~/.sshkeys", "-"},
      {"/etc/hosts", "-"},
      {"key", "file starts with / or ~/"},
      {"~/.ssh", "~/.ssh is never reached by agents"},
      {"/Users/x/../x/.SSH/config", "~/.ssh is never reached by agents"},
      {"/System/Volumes/Data/Users/x/library/MAIL/V10", "~/Library/Mail is never reached by agents"},
      {"/system/volumes/data/users/x/.gnupg", "~/.gnupg is never reached by agents"},
      {"~/.config/autostart/x.desktop", "~/.config/autostart is never reached by agents"},
      {"~/.thunderbird/x.default/logins.json", "~/.thunderbird is never reached by agents"},
      {"~/.config/BraveSoftware/Brave-Browser/Default/Cookies", "~/.config/BraveSoftware is never reached by agents"},
      {"~/Library/Logs/queue-porch/host-ask.json", "~/Library/Logs/queue-porch is never reached by agents"},
      {"~/Library/Logs/ostrel/host-ask.json", "~/Library/Logs/ostrel is never reached by agents"},
  };
  for (const auto& [path, answer] : cases) {
    EXPECT_EQ(verdict(Action{Action::KeepFile{path, "a", false, {}}}, AgentDoor::local), answer) << path;
  }
  Policy policy;
  policy.fileNever = {"relative", "~/caf\u00e9"};
  EXPECT_EQ(verdict(keep("~/CAFE\u0301/x", policy, home)), "~/caf\u00e9 is never reached by agents");
}

TEST(FileShare, AsksForEachAttachment) {
  auto attached = [](Action::Names paths) { return verdict(Action{Action::AttachFile{std::move(paths), {}}}); };
  EXPECT_EQ(attached({"~/a", "/b"}), "ask");
  EXPECT_EQ(attached({}), "paths names at least one file");
  EXPECT_EQ(attached({"~/a", "b", "~/.ssh"}), "b starts with neither / nor ~/");
  EXPECT_EQ(attached({"~/.ssh", "b"}), "~/.ssh is never reached by agents");
}

TEST(FileShare, OpensNoProtectedFileByItsAddress) {
  const std::pair<const char*, const char*> cases[] = {
      {"file:///Users/x/.ssh/id", "~/.ssh is never reached by agents"},
      {" FILE://localhost/Users/x/%2Essh/id%20a?b#c", "~/.ssh is never reached by agents"},
      {"file:/Users/x/%2essh/%zz", "~/.ssh is never reached by agents"},
      {"file:Users/x/.ssh/id", "~/.ssh is never reached by agents"},
      {"file:\\\\\\Users\\x\\.ssh\\id", "~/.ssh is never reached by agents"},
      {"file:///Users/x/.ssh%00/id", "~/.ssh is never reached by agents"},
      {"file:///proc/self/root/Users/x/.ssh/id", "/proc is never reached by agents"},
      {"View-Source:file:///Users/x/.ssh/id", "~/.ssh is never reached by agents"},
      {"file:///Users/x/a", "-"},
      {"file:", "-"},
      {"https://x/Users/x/.ssh", "-"},
  };
  for (const auto& [url, answer] : cases) EXPECT_EQ(verdict(Action{Action::OpenURL{url, {}}}), answer) << url;
  EXPECT_EQ(verdict(Action{Action::Type{"a"}}), "-");
}

}  // namespace
}  // namespace PlimCore::FileShare
