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
#include "PlimHost/Windows/OwnProgram.h"

namespace plim_host {
using PlimWords::phrase;

HostDesktop::HostDesktop(const PlimCore::Policy& policy)
    : timer(Base::monotonicClock()),
      session(Desktop::makeSession(PlimCore::PlimFolder::path() / "flags.json", logLine)),
      windows(Desktop::makeWindows()),
      apps(Desktop::makeApps(
          *windows, [this] { return session->locked(); }, isLentBrowser)),
      accessibility(Desktop::makeAccessibility(policy.agentAXTimeout, *windows)),
      input(std::make_unique<SeeThroughInput>(Desktop::makeInput(), *windows, timer, HiddenWindows::holds)),
      clipboard(Desktop::makeClipboard(apps.get())),
      capture(Desktop::makeCapture(*windows, HiddenWindows::holds, [this] { return session->locked(); })),
      text(Desktop::makeTextReader(timer)) {}

HostDesktop::~HostDesktop() = default;

PlimWords::Phrase screenAdvice() {
  return Desktop::isWaylandSession()
             ? phrase("X11 세션으로 로그인해 주세요 (로그인 화면의 톱니바퀴, KDE에는 패키지 kwin-x11)")
             : phrase("DISPLAY가 설정되지 않았거나 거기서 답이 없어요");
}

PlimWords::Phrase readingAdvice() {
  return phrase("패키지 at-spi2-core를 설치하고 다시 로그인해 주세요: sudo apt install at-spi2-core");
}

}  // namespace plim_host
