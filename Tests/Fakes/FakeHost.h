#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Fakes/FakeSession.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"
#include "plim-host/Host/Host.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Start/CommandLine.h"

/// A host without a desktop, with two devices connected.
struct FakeHost : testing::Test {
  FakeHost() {
    for (uint64_t link : {1, 2}) {
      host.clients[link] = {"phone " + std::to_string(link), PlimWords::Lang::ko,
                            [this, link](PlimProtocol::MessageKind kind, const std::string& payload) {
                              sent.push_back(std::to_string(link) + " " + std::to_string(int(kind)) + " " + payload);
                            }};
    }
  }

  FakeSession session;
  PlimMCP::PhoneConfirmer confirmer{{.policy = session.policy,
                                     .clock = session.clock,
                                     .filter = session.filter,
                                     .show = [](const auto&) {},
                                     .gone = [](int64_t) {},
                                     .remember = [](const auto&) {},
                                     .log = [](const auto&) {},
                                     .standing = [] { return PlimCore::AutoApproval::off; },
                                     .vaultOpen = [] { return false; }}};
  Base::Timer timer{session.clock};
  plim_host::Launch launch{.settings = plim_host::LaunchFile::resolveSettings({}),
                           .switches = plim_host::LaunchFile::resolveSwitches({})};
  plim_host::Host host{.policy = session.policy,
                       .core = session.core,
                       .confirmer = confirmer,
                       .timer = timer,
                       .post = [](plim_host::Event) {},
                       .launch = launch,
                       .optionBook = plim_host::optionBook()};
  std::vector<std::string> sent;
};
