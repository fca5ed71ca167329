#include "PlimHost/Door/RemoteDoorFile.h"

#include <gtest/gtest.h>

#include "PlimCore/Files/PlimFolder.h"

using namespace plim_host;

TEST(RemoteDoorFileTest, HoldsTheLastState) {
  const Base::Path path = PlimCore::PlimFolder::path() / "remote-door.json";
  RemoteDoorFile::clear();  // of other tests
  EXPECT_EQ(RemoteDoorFile::load(), std::nullopt);
  RemoteDoorFile::save({.url = "https://a.example/mcp"});
  EXPECT_EQ(Base::readFile(path), "{\n  \"url\": \"https://a.example/mcp\"\n}");
  RemoteDoorFile::save({.problem = "no relay"});
  EXPECT_EQ(RemoteDoorFile::load(), (RemoteDoorFile::State{.problem = "no relay"}));
  Base::writeFile(path, "{}");
  EXPECT_EQ(RemoteDoorFile::load(), RemoteDoorFile::State());
  Base::writeFile(path, "{");
  EXPECT_EQ(RemoteDoorFile::load(), std::nullopt);
  RemoteDoorFile::clear();
  EXPECT_FALSE(std::filesystem::exists(path));
}
