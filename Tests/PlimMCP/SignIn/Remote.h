#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <mutex>

#include "Fakes/Eventually.h"
#include "Fakes/FakeClock.h"
#include "Fakes/MemoryRecords.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/SignIn/Grants.h"
#include "PlimMCP/SignIn/SignIn.h"

namespace PlimMCP {

/// The devices of the person, as sign-in sees them.
struct Devices {
  std::mutex lock;
  std::vector<SignInCard> shown;
  std::vector<int64_t> gone;
  std::atomic<bool> there = true;

  SignInCard last() {
    std::lock_guard hold(lock);
    return shown.empty() ? SignInCard() : shown.back();
  }
  bool dropped(int64_t id) {
    std::lock_guard hold(lock);
    return std::ranges::count(gone, id) == 1;
  }
};

/// A door to which agents from elsewhere come, with all that signing in needs.
class RemoteDoor : public testing::Test {
 protected:
  struct NoTools : ToolRunner {
    ToolResult run(const std::string&, const JSON::Object&, const Caller&) override { return {}; }
  };
  using Headers = std::map<std::string, std::string, std::less<>>;

  HTTPResponse ask(const std::string& method, const std::string& path, const std::string& body = "",
                   Headers headers = {}) {
    headers.emplace("host", "mac.example");
    return door.respond({method, path, std::move(headers), body});
  }
  SignIn::Services services() {
    return {.policy = policy, .clock = clock, .grants = grants, .desk = desk, .agentKeys = &keys, .cards = &cards};
  }

  FakeClock clock;
  PlimCore::Policy policy;
  MemoryRecords<Grants::Grant> grantStore;
  Grants grants{policy, clock, grantStore};
  MemoryKeys keyStore;
  KeyBook keys{clock, keyStore};
  PlimCore::CardAnswers cards{100, clock};
  Devices devices;
  CardDesk desk{{.clock = clock,
                 .show =
                     [this](const DeskCard& card) {
                       std::lock_guard hold(devices.lock);
                       devices.shown.push_back(std::get<SignInCard>(card));
                     },
                 .gone =
                     [this](int64_t id) {
                       std::lock_guard hold(devices.lock);
                       devices.gone.push_back(id);
                     },
                 .isSeen = [this] { return devices.there.load(); }}};
  NoTools tools;
  Sessions sessions;
  MCPServer server{"1", {}, tools, sessions};
  ToolDoor door{server};
};

}  // namespace PlimMCP
