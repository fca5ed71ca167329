#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shell/ShellHead.h"

#include <gtest/gtest.h>

namespace PlimCore {
namespace {

TEST(ShellHead, ShowsTheProgramAndHarmlessWords) {
  const std::string long48(48, 'a');
  const std::pair<std::string, std::optional<std::string>> cases[] = {
      {"git commit -m 'fix typo'", "git commit -m …"},
      {"FOO=1 BAR=two make all", "make all"},
      {"FOO=1", {}},
      {"'/opt/my tool' run", {}},
      {"-x foo", {}},
      {"", {}},
      {"; ls", {}},
      {"/usr/local/bin/rsync src/site --out=dist", "rsync site --out"},
      {"bash -c 'rm -rf /tmp/x'", "bash -c rm -rf …"},
      {"bash -lc 'echo hi'", "bash -lc echo hi"},
      {"bash -c ls", "bash -c …"},
      {"sh -c '\"x\" y'", "sh -c …"},
      {"bash -c 'bash -c \"rm x\"'", "bash -c bash -c …"},
      {"echo one two three four five six seven", "echo one two three four five"},
      {"cat a;b", "cat a"},
      {"ls 'unclosed", "ls"},
      {"git clone ssh:repo/x.git dest", "git clone … dest"},
      {"curl -H 'A: b' 'c d'", "curl -H …"},
      {long48.substr(0, 20), long48.substr(0, 20)},
      {"/bin/" + long48, {}},
      {"run id1234567890abcdef", "run …"},
      {"npm run build-production-bundle", "npm run …"},
      {"tar -xzf archive.tar", "tar -xzf …"},
      {"curl -u=me:secret x", "curl -u x"},
      {"echo '' /", "echo …"},
  };
  for (const auto& [command, head] : cases) EXPECT_EQ(ShellHead::of(command, Policy::standard()), head) << command;
}

}  // namespace
}  // namespace PlimCore
