#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "Fakes/FakeDesk.h"
#include "Fakes/FakeRunner.h"
#include "PlimCore/Filter/RuleFilter.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimMCP/PersonSteps/PasskeyLender.h"

/// An agent's tools over a vault and a person who answers cards, for the steps that only the person can take.
template <class Observer = FakeObserver>
struct PersonStepRunner {
  explicit PersonStepRunner(PlimCore::AgentDoor door = PlimCore::AgentDoor::local) : door(door) {}

  struct Lender : PlimMCP::PasskeyLender {
    void lend(const Loan& loan) override { lent.push_back(loan.name); }
    std::vector<std::string> lent;
  };

  /// The answer, or "code: message" of a failure.
  std::string call(const std::string& tool, std::string_view arguments) {
    PlimMCP::ToolResult result = runner.run(tool, *PlimMCP::JSON::parse(arguments).object(), caller);
    if (!result.isError) return result.structured.encoded();
    return *result.structured["code"]->string() + ": " + *result.structured["message"]->string();
  }

  const PlimCore::AgentDoor door;
  PlimMCP::Caller caller = PlimMCP::Caller::tokenFile();
  FakeSession session;
  Observer observer;
  FakeDesk desk;
  Lender lender;
  PlimCore::IDRun ids;
  std::shared_ptr<PlimCore::MemoryStore> vault = std::make_shared<PlimCore::MemoryStore>();
  PlimCore::RuleFilter filter{session.policy, {}, {.store = vault, .seen = std::make_shared<PlimCore::SeenSecrets>(8)}};
  PlimCore::SessionCore core{{.policy = session.policy, .home = "/home/ann"},
                             {.sink = session.sink,
                              .log = session.log,
                              .confirmer = session.person,
                              .yeses = session.yeses,
                              .clock = session.clock,
                              .activity = session.activity,
                              .filter = filter}};
  PlimMCP::AgentTools runner{{.core = core,
                              .clock = session.clock,
                              .wall = session.clock,
                              .policy = session.policy,
                              .filter = filter,
                              .ids = ids,
                              .door = door,
                              .observer = &observer,
                              .vault = vault.get(),
                              .desk = &desk,
                              .passkeys = &lender}};
};
