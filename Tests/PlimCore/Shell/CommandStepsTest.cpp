#include "PlimCore/Shell/CommandSteps.h"

#include <gtest/gtest.h>

namespace PlimCore {
namespace {

using PlimWords::Lang;
using enum CommandSteps::Mark;

std::vector<std::string> texts(const CommandSteps& steps) {
  std::vector<std::string> out;
  for (const CommandSteps::Step& each : steps.steps) {
    std::string& text = out.emplace_back();
    for (const CommandRun& run : each.runs) {
      const auto* plain = std::get_if<std::string>(&run.value);
      text += plain ? *plain : "<" + std::get<SecretRef>(run.value).text + ">";
    }
  }
  return out;
}

TEST(CommandSteps, AreCutWhereOneCommandEnds) {
  struct Case {
    const char* command;
    std::vector<std::string> steps;
  };
  const Case cases[] = {
      {"", {}},
      {";; && \n", {}},
      {"make; make install", {"make", "make install"}},
      {"echo \"a && b\"; ls", {"echo \"a && b\"", "ls"}},
      {"echo \"a\\\"; b\"; ls", {"echo \"a\\\"; b\"", "ls"}},
      {"x=$(date; echo $(ls;ls)) && ls", {"x=$(date; echo $(ls;ls))", "ls"}},
      {"echo a\\;b", {"echo a\\;b"}},
      {"echo 'a\\'; rm x", {"echo 'a\\'", "rm x"}},
      {"ls # don't; stop\nrm x", {"ls # don't; stop", "rm x"}},
      {"echo a#b; ls", {"echo a#b", "ls"}},
      {"a\r\nb", {"a\r\nb"}},
      {"a & b | c", {"a & b | c"}},
      {"curl {{vault:key}};ls", {"curl <key>", "ls"}},
      {"echo 'open; ls", {"echo 'open; ls"}},
  };
  for (const Case& each : cases) EXPECT_EQ(texts(CommandSteps::of(each.command)), each.steps) << each.command;
}

TEST(CommandSteps, TellThePlaceAndWhetherTheyStop) {
  CommandSteps steps = CommandSteps::of("cd ~/app && npm test && npm publish");
  EXPECT_EQ(steps.place, "~/app");
  EXPECT_TRUE(steps.stopsOnFail);
  EXPECT_EQ(texts(steps), (std::vector<std::string>{"npm test", "npm publish"}));
  EXPECT_EQ(steps.steps[1].mark, deploys);
  EXPECT_EQ(steps.gist(Lang::ko), "npm publish 외 1단계");
  EXPECT_EQ(steps.gist(Lang::en), "npm publish and 1 more step");

  EXPECT_FALSE(CommandSteps::of("a && b; c").stopsOnFail);
  EXPECT_TRUE(CommandSteps::of("a").stopsOnFail);
  EXPECT_EQ(CommandSteps::of("cd ~/app").place, std::nullopt);
  EXPECT_EQ(CommandSteps::of("cd {{vault:x}} && ls").place, std::nullopt);
  EXPECT_EQ(CommandSteps::of("").gist(Lang::en), "");
  EXPECT_EQ(CommandSteps::of("curl -H {{vault:key}}").gist(Lang::en), "curl -H •••");
}

TEST(CommandSteps, MarkWhatIsWorthASecondLook) {
  struct Case {
    const char* step;
    std::optional<CommandSteps::Mark> mark;
  };
  const Case cases[] = {{"sudo rm -rf build", removes},
                        {"sudo -u root rm x", asAdmin},
                        {"FOO=1 env rm x", removes},
                        {"git push origin", pushes},
                        {"git commit -m push", {}},
                        {"git", {}},
                        {"npm run deploy", deploys},
                        {"sudo ls", asAdmin},
                        {"sudo", asAdmin},
                        {"ls", {}}};
  for (const Case& each : cases) EXPECT_EQ(CommandSteps::of(each.step).steps.at(0).mark, each.mark) << each.step;
  EXPECT_EQ(name(removes, Lang::en), "Deletes");
  EXPECT_EQ(name(asAdmin, Lang::ko), "관리자");
}

}  // namespace
}  // namespace PlimCore
