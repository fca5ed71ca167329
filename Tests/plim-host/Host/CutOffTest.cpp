#include <gtest/gtest.h>

#include <future>

#include "Fakes/Eventually.h"
#include "PlimHost/Keys/AgentKeyFile.h"
#include "PlimHost/Shell/ShellFile.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "plim-host/Host/AgentServices.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {
namespace {

using Base::JSON;

/// The person cuts off an agent whose shell command runs: the command ends, and nothing it started calls on.
TEST(CutOff, EndsTheCommandsOfTheAgent) {
  ShellFile::file().write({.local = PlimCore::ShellMode::all});
  const Base::Path folder = PlimCore::PlimFolder::path();
  AgentKeyFile file(folder, [](const std::string&) {});
  const PlimMCP::KeyBook keys(Base::systemWallClock(), file);
  const auto key = keys.issue("Ann", {});
  ASSERT_TRUE(key);

  Launch launch;
  AgentServices services(launch, [](Event) {});
  const auto door = services.localDoor("token", "http://127.0.0.1:1/mcp");
  const Base::Path began = folder / "began";
  auto shell = [&](const std::string& command) {
    const JSON request = {
        {"id", 1},
        {"method", "tools/call"},
        {"params", JSON{{"name", "shell"}, {"arguments", JSON{{"command", command}}}}}};
    return door->respond({"POST", "/mcp", {{"authorization", "Bearer " + key->value}}, request.encoded()});
  };
  auto running = std::async(std::launch::async, [&] { return shell("touch '" + began.string() + "'; sleep 600"); });
  ASSERT_TRUE(eventually([&] { return std::filesystem::exists(began); }));
  ASSERT_TRUE(keys.cut(key->record.id));
  ASSERT_EQ(running.wait_for(std::chrono::seconds(15)), std::future_status::ready);
  EXPECT_NE(running.get().body.find("exit_code"), std::string::npos);
  EXPECT_EQ(shell("true").status, 401);
}

}  // namespace
}  // namespace plim_host
