#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Secrets/ShellValues.h"

namespace PlimCore {
namespace {

const std::string value = "a'b\"c $HOME `id` \\ *";

/// What a real shell makes of the command.
std::string run(const std::string& command) {
  Resolved resolved = withShellValues(command, [](const SecretRef&) { return value; });
  for (const auto& [name, its] : resolved.environment) setenv(name.c_str(), its.c_str(), 1);
  FILE* shell = popen(resolved.action.as<Action::Shell>()->command.c_str(), "r");
  std::string out;
  for (int c; (c = std::fgetc(shell)) != EOF;) out += static_cast<char>(c);
  pclose(shell);
  return out;
}

TEST(ShellValues, ReachTheCommandWhateverIsInThem) {
  const char* commands[] = {
      "printf %s {{vault:x}}",
      "printf %s \"{{vault:x}}\"",
      "printf %s '{{vault:x}}'",
      "printf %s 'it'\\''s' >/dev/null; printf %s '{{vault:x}}'",
      "printf %s \"$(printf %s '{{vault:x}}')\"",
      "printf %s \"$(printf %s \"{{vault:x}}\")\"",
      "printf %s \"\\\"\" >/dev/null; printf %s \"{{vault:x}}\"",
      "printf %s \"$(cat <<END\n{{vault:x}}\nEND\n)\"",
      "cat >/dev/null <<-'END'\n\tit's\n\tEND\nprintf %s {{vault:x}}",
      "# it's mine\nprintf %s '{{vault:x}}'",
      "printf %s a#'b' >/dev/null # don't\nprintf %s \"{{vault:x}}\"",
      "true $((1 << (3 - 1)))\nprintf %s {{vault:x}}",
      "printf %s \"$( (true) ; printf %s '{{vault:x}}')\"",
      "printf %s \"`printf %s '{{vault:x}}'`\"",
  };
  for (const char* command : commands) EXPECT_EQ(run(command), value) << command;
  EXPECT_EQ(run("printf %s a'{{vault:x}}'b"), "a" + value + "b");
}

TEST(ShellValues, TakeOneVariableEach) {
  Resolved resolved =
      withShellValues("a {{vault:x}} {{secret:0a1b2c3d}} {{vault:x}}", [](const SecretRef& ref) { return ref.text; });
  EXPECT_EQ(resolved.action.as<Action::Shell>()->command,
            "a \"${PLIM_SECRET_1}\" \"${PLIM_SECRET_2}\" \"${PLIM_SECRET_1}\"");
  EXPECT_EQ(resolved.environment,
            (std::map<std::string, std::string>{{"PLIM_SECRET_1", "x"}, {"PLIM_SECRET_2", "0a1b2c3d"}}));
}

TEST(ShellValues, AreRefusedWhereTheShellPutsNothingIn) {
  EXPECT_THROW(run("cat <<'END'\n{{vault:x}}\nEND"), SecretRefused);
}

}  // namespace
}  // namespace PlimCore
