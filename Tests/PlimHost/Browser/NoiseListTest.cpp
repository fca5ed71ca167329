#include "PlimHost/Browser/NoiseList.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Threads/Mailbox.h"
#include "Fakes/FakeClock.h"
#include "Fakes/TestIdentity.h"
#include "Fakes/WebServer.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

constexpr double day = 86'400;
const std::string oldList = "[Adblock Plus 2.0]\n##.old\n";
const std::string newList = "[Adblock Plus 2.0]\n##.new\nexample.org##.more\n";

struct NoiseListTest : testing::Test {
  NoiseListTest() { policy.noiseListURL = server.address() + "/list.txt"; }
  ~NoiseListTest() override { std::filesystem::remove_all(folder); }

  void keepCopy(const std::string& text, double age) {
    Base::writeFile(file, text);
    wall.set(Base::changeDate(file)->since1970 + age);
  }
  /// Runs until the log has so many lines; gives the rules for every site then.
  std::vector<std::string> rulesAfter(size_t lines) {
    Base::Mailbox<std::string> said;
    NoiseList list(folder, {policy, web, wall, [&](const std::string& line) { said.put(line); }});
    for (log.clear(); log.size() < lines;) log.push_back(said.take().value());
    const auto rules = list.rules();
    return rules ? rules->generic : std::vector<std::string>();
  }

  const Base::Path folder = Base::homeFolder() / "plim-noise";
  const Base::Path file = folder / "easylist.txt";
  TestIdentity files;
  WebServer::Answer answer{200, newList};
  WebServer server{[this](const WebServer::Request&) { return answer; }, files.identity()};
  System::HTTPS::Client web{files.certificate()};
  FakeClock wall;
  PlimCore::Policy policy;
  std::vector<std::string> log;
};

TEST_F(NoiseListTest, IsFetchedWhenThereIsNone) {
  EXPECT_THAT(rulesAfter(1), ElementsAre(".new"));
  EXPECT_EQ(log.at(0), "noise: 1 rules for every site, 1 sites (" + policy.noiseListURL + ")");
  EXPECT_EQ(Base::readFile(file), newList);
}

TEST_F(NoiseListTest, IsFetchedAgainWhenTheCopyIsOld) {
  keepCopy(oldList, 3 * day);
  EXPECT_THAT(rulesAfter(1), ElementsAre(".old"));
  EXPECT_THAT(server.requests(), IsEmpty());
  keepCopy(oldList, 5 * day);
  EXPECT_THAT(rulesAfter(2), ElementsAre(".new"));
  EXPECT_THAT(log.at(0), HasSubstr(file.string()));
}

TEST_F(NoiseListTest, KeepsTheCopyWhenNoListComes) {
  for (const WebServer::Answer& wrong :
       {WebServer::Answer{200, "<html>"}, WebServer::Answer{404, newList}, WebServer::Answer{200, newList + "\xff"}}) {
    answer = wrong;
    keepCopy(oldList, 5 * day);
    EXPECT_THAT(rulesAfter(2), ElementsAre(".old"));
    EXPECT_THAT(log.at(1), AllOf(StartsWith("noise: could not fetch " + policy.noiseListURL + ": "),
                                 EndsWith("; the copy on disk, if any, stays in use")));
    EXPECT_EQ(Base::readFile(file), oldList);
  }
}

}  // namespace
}  // namespace plim_host
