#pragma once

#include "PlimFill/Fill/FillLine.h"
#include "PlimHost/Fill/FieldFill.h"
#include "PlimHost/Fill/FillAnswers.h"
#include "PlimHost/Fill/FillOwner.h"
#include "PlimVault/Keys/CryptoPasskeyKeys.h"
#include "plim-host/Host/Ground.h"
#include "plim-host/OwnWindows/OwnerProgram.h"

namespace plim_host {

struct AgentCore;
struct AgentDesktop;
struct HostBrowser;
struct HostSecrets;
struct PersonAnswers;

/// What the smaller programs reach: the vault, for filling forms, and what agents do in their browser, for showing it
/// in the person's. Only the host that starts at login answers them.
struct HostFill {
  HostFill(const Ground& ground, HostSecrets& secrets, PersonAnswers& answers, AgentDesktop& desktop,
           const AgentCore& core, PlimWords::Lang language);

  const System::OwnerCheck check;
  OwnerProgram windows;
  const MacOwner owner;
  const FillOwner fillOwner;
  const PlimVault::CryptoPasskeyKeys keys;
  const PlimFill::FillDesk desk;
  const FillAnswers answers;
  FieldFill fields;
  std::unique_ptr<PlimFill::FillLineListener> line;  // set by the task below
  const Base::Task opening;

 private:
  void open(const Ground& ground, HostBrowser& browser);
};

}  // namespace plim_host
