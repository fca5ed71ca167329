#include "PlimBrowserEngine/Pipe/ShownChrome.h"

#include <fmt/format.h>

#include "Base/Threads/Within.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Settings/BrowserPolicy.h"

namespace PlimBrowserEngine {

ShownChrome::ShownChrome(Chrome& chrome, const std::string& address) : chrome_(chrome) {
  const ChromeHost::Program program = chrome_.stepAside();
  const Chrome::Services& services = chrome_.services();
  std::vector<std::string> arguments = plainArguments(chrome_.profile(), services.host);
  arguments.insert(arguments.end(),
                   {"--disable-background-mode", "--hide-crash-restore-bubble", "--new-window", address});
  try {
    child_.emplace(System::Launch{.program = program.path, .arguments = std::move(arguments)});
  } catch (const System::ProcessError& error) {
    chrome_.comeBack();
    throw PlimCore::BrowserUnavailable(error.what());
  }
  services.log("started for the person: " + program.path);
}

ShownChrome::~ShownChrome() {
  if (Base::currentStop().stop_requested()) {
    child_->letGo();
    chrome_.comeBack();
    return;
  }
  const Chrome::Services& services = chrome_.services();
  const pid_t process = ended() ? 0 : ownerOf(chrome_.profile());
  if (process > 0 && services.host.askToQuit(process)) {
    // A page may hold its window open with a question.
    constexpr double patience = 3;
    Base::within(patience, 0.05, [&] { return ended(); });
  }
  constexpr double grace = 5;
  child_->end(grace);
  chrome_.comeBack();
}

std::optional<uint32_t> ShownChrome::window(double seconds) {
  std::optional<uint32_t> found;
  Base::within(seconds, 0.2, [&] {
    const pid_t process = ownerOf(chrome_.profile());
    found = process > 0 ? chrome_.services().host.window(process) : std::nullopt;
    return found || ended();
  });
  return found;
}

}  // namespace PlimBrowserEngine
