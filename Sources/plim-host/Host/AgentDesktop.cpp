#include "plim-host/Host/AgentDesktop.h"

#include <fmt/format.h>

#include "Desktop/Capture/Capture.h"
#include "Desktop/Session/Session.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Reader/SecretFrames.h"
#include "PlimHost/Windows/OwnProgram.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "System/Processes/Opened.h"
#include "plim-host/Host/HostSecrets.h"
#include "plim-host/Host/PersonAnswers.h"

namespace plim_host {

AgentDesktop::AgentDesktop(const Ground& ground, HostSecrets& secrets, PersonAnswers& answers)
    : desktop(ground.policy),
      browser(ground, secrets, answers, desktop),
      capture(Desktop::makeCapture(
          *desktop.windows, [](const Desktop::Window& each) { return isOurs(each.pid); },
          [this] { return desktop.session->locked(); })),
      reader({ground.policy, *desktop.accessibility, *desktop.windows, *desktop.apps, secrets.filter, logLine,
              [&answers, began = ground.wall.since1970()](pid_t process) {
                return answers.isAgents(process) && !System::isOpenedForPerson(process, began);
              }}),
      owner(*desktop.windows, *desktop.apps, *desktop.input, desktop.activity),
      input(*desktop.input, ground.policy, &owner),
      keyboard({ground.policy, *desktop.windows, *desktop.apps, *desktop.input, desktop.activity}),
      sink({ground.policy, secrets.filter, reader, input, owner, *desktop.apps, *desktop.windows, *desktop.clipboard,
            keyboard, secrets.vault.store.get()},
           browser.browser),
      shots({ground.policy, secrets.filter, *capture, *desktop.text, *desktop.windows, *desktop.apps,
             [this](const Desktop::Rectangle& area, auto window) { return coversOf(reader, area, window); }}),
      observer({reader, shots, *desktop.apps, *desktop.windows, *desktop.input, *capture, *desktop.text,
                *desktop.clipboard, *desktop.session, keyboard},
               {.own = browser.browser, .persons = &browser.persons, .filter = secrets.filter}),
      look("plim.look", [this, &secrets] {
        secrets.vault.lockWith(*desktop.session);
        // Programs that start after this show themselves to the host; keys that a crash left changed are put back.
        desktop.accessibility->trusted();
        desktop.apps->installed();         // takes long for the first time, and a key of the person may wait for it
        desktop.clipboard->changeCount();  // from now on it knows who copied what
        if (desktop.input->allowed() && capture->allowed()) return;
        fmt::print("Agents cannot see or work this desktop. {}\n", say(screenAdvice(), PlimWords::Lang::en));
      }) {}

/// What the clipboard holds for agents asks the parts behind it who may have that.
AgentDesktop::~AgentDesktop() {
  look = {};
  desktop.clipboard = nullptr;
}

void AgentDesktop::equip(PlimMCP::RunnerServices& tools) {
  tools.observer = &observer;
  tools.passkeys = &browser.passkeys;
}

}  // namespace plim_host
