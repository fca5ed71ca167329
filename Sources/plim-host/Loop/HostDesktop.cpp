#include "plim-host/Loop/HostDesktop.h"

#include <unistd.h>

#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Capture/Capture.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/Input/Input.h"
#include "Desktop/Session/Session.h"
#include "Desktop/TextReader/TextReader.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Input/SeeThroughInput.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Windows/HiddenWindows.h"

namespace plim_host {
namespace {

bool isUnseen(const Desktop::Window& window) { return HiddenWindows::holds(window, getpid()); }

}  // namespace

HostDesktop::HostDesktop(const PlimCore::Policy& policy)
    : timer(Base::monotonicClock()),
      session(Desktop::makeSession(PlimCore::PlimFolder::path() / "flags.json", logLine)),
      windows(Desktop::makeWindows()),
      apps(Desktop::makeApps(*windows, [this] { return session->locked(); })),
      accessibility(Desktop::makeAccessibility(policy.agentAXTimeout, *windows)),
      input(std::make_unique<SeeThroughInput>(Desktop::makeInput(), *windows, isUnseen)),
      clipboard(Desktop::makeClipboard()),
      capture(Desktop::makeCapture(*windows, isUnseen, [this] { return session->locked(); })),
      text(Desktop::makeTextReader(timer)) {}

HostDesktop::~HostDesktop() = default;

}  // namespace plim_host
