#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Base/Threads/Mailbox.h"
#include "Fakes/FakeSession.h"
#include "PlimCore/Remote/Following.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Fill/FieldFill.h"
#include "PlimHost/Input/InputPoster.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimMCP/Approval/PhoneConfirmer.h"
#include "System/HTTPS/Client.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Start/CommandLine.h"

/// A host with two devices connected. It touches the test desktop only where a test makes it.
struct FakeHost : testing::Test {
  FakeHost() {
    for (uint64_t link : {1, 2}) {
      host.roster.join(link);
      host.clients.emplace(
          link, plim_host::Client{.name = "phone " + std::to_string(link),
                                  .language = PlimWords::Lang::ko,
                                  .send =
                                      [this, link](PlimProtocol::MessageKind kind, const std::string& payload) {
                                        sent.push_back(std::to_string(link) + " " + std::to_string(int(kind)) + " " +
                                                       payload);
                                      },
                                  .gate = PlimCore::FrameGate(session.policy),
                                  .pointer = PlimCore::PointerWatch(session.policy)});
    }
  }

  FakeSession session;
  PlimMCP::CardDesk desk{{.clock = session.clock, .show = [](const auto&) {}, .gone = [](int64_t) {}}};
  PlimMCP::PhoneConfirmer confirmer{{.policy = session.policy,
                                     .clock = session.clock,
                                     .filter = session.filter,
                                     .yeses = session.yeses,
                                     .desk = desk,
                                     .remember = [](const auto&, const auto&) {},
                                     .log = [](const auto&) {},
                                     .standing = [] { return PlimCore::AutoApproval::off; },
                                     .vaultOpen = [] { return false; }}};
  plim_host::HostDesktop desktop{session.policy};
  plim_host::AXReader reader{{session.policy, *desktop.accessibility, *desktop.windows, *desktop.apps, session.filter,
                              [](const std::string&) {}}};
  Base::Timer timer{session.clock};
  plim_host::Launch launch{.settings = plim_host::LaunchFile::resolveSettings({}),
                           .switches = plim_host::LaunchFile::resolveSwitches({})};
  Base::Mailbox<plim_host::Event> events;  ///< posted; a test handles them
  System::HTTPS::Client web;
  plim_host::HostVault vault{session.policy, web, {[](bool) {}, [] {}, [] {}}};
  plim_host::InputPoster input{*desktop.input, session.policy};
  plim_host::FieldFill fieldFill{{reader, input, *vault.store, session.filter, *vault.gate, [](const std::string&) {}}};
  plim_host::Host host{.policy = session.policy,
                       .core = session.core,
                       .confirmer = confirmer,
                       .desktop = desktop,
                       .reader = reader,
                       .vault = vault,
                       .fieldFill = fieldFill,
                       .timer = timer,
                       .post = [this](plim_host::Event event) { events.put(std::move(event)); },
                       .launch = launch,
                       .optionBook = plim_host::optionBook()};
  std::vector<std::string> sent;  ///< "link kind payload"
};
