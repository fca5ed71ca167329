#pragma once

#include "Desktop/Capture/Capture.h"
#include "PlimHost/Actions/BrowserSink.h"
#include "PlimHost/Capture/AgentCapture.h"
#include "PlimHost/Input/InputPoster.h"
#include "PlimHost/Input/KeyboardOwner.h"
#include "PlimHost/Observer/BrowserObserver.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Windows/KeyboardWatch.h"
#include "plim-host/Host/Capability.h"
#include "plim-host/Host/Ground.h"
#include "plim-host/Host/HostBrowser.h"
#include "plim-host/Loop/HostDesktop.h"

namespace plim_host {

struct HostSecrets;
struct PersonAnswers;

/// The desktop as agents read it and act in it. It outlives the session core, which acts through the sink.
struct AgentDesktop : Capability {
  AgentDesktop(const Ground& ground, HostSecrets& secrets, PersonAnswers& answers);
  ~AgentDesktop() override;

  void equip(PlimMCP::RunnerServices& tools) override;

  HostDesktop desktop;
  HostBrowser browser;
  std::unique_ptr<Desktop::Capture> capture;  ///< without any window of plim, settings included
  AXReader reader;
  KeyboardOwner owner;
  InputPoster input;
  KeyboardWatch keyboard;
  BrowserSink sink;
  AgentCapture shots;
  BrowserObserver observer;
  Base::Task look;  ///< at the desktop, while the doors open already
};

}  // namespace plim_host
