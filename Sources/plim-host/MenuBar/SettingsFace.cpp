#include "plim-host/MenuBar/SettingsFace.h"

#include "Desktop/Session/Session.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Owner/MacOwner.h"
#include "PlimHost/VaultDesk/KeepForm.h"
#include "PlimHost/VaultDesk/VaultWindows.h"
#include "PlimProtocol/Messages/Options.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostHistory.h"
#include "plim-host/Loop/StopPresses.h"
#include "plim-host/MenuBar/MenuPicks.h"
#include "plim-host/Options/AgentStop.h"
#include "plim-host/OwnWindows/MenuWindows.h"

namespace plim_host {
namespace {

using Choice = SettingsActions::Choice;

SettingsActions actions(const Host& host, MacOwner& owner) {
  const Post& post = host.post;
  auto ask = [&forms = host.ownScreen->words()](std::shared_ptr<const KeepForm> form) { forms.ask(std::move(form)); };
  auto keep = [=](const PlimProtocol::KeepValue& value, const Reply& reply) { post(MenuPicks::keep(value, reply)); };
  return {.change =
              [=, stops = host.stops](const auto& change, const Reply& reply) {
                Event event = MenuPicks::option(change, reply);
                post(stopsAgents(change) ? stops->press(std::move(event)) : std::move(event));
              },
          .history = [=](const PlimProtocol::HistoryAsk& ask) { post(MenuPicks::history(ask)); },
          .wanted = [=] { post(MenuPicks::optionsWanted()); },
          .owner =
              [=, &owner](const Choice& choice, std::function<void()> then) {
                owner.ask(choice, std::move(then), [=] {
                  post({"not the owner", [](Host& host) { host.menuAnswered++; }});
                });
              },
          .askValue = [=, lang = host.language](
                          const Choice& choice,
                          const std::set<std::string>& kept) { ask(KeepForm::ofNew(choice, kept, lang, keep)); },
          .askLoginChange =
              [=, lang = host.language](const std::string& item, const PlimProtocol::KeepLogin& login) {
                ask(KeepForm::ofLogin(item, login, lang, keep));
              }};
}

}  // namespace

SettingsFace::SettingsFace(Host& host, SettingsWindow& window, MacOwner& owner)
    : window_(window), actions_(actions(host, owner)) {
  host.ownScreen->commands[MenuCommand::settings] = [this](const Host& host) { show(host); };
  host.faces.push_back([this](const Host& host) {
    if (window_.isOpen() && take(host)) window_.update(shown_);
  });
}

void SettingsFace::show(const Host& host) {
  take(host);
  window_.show(shown_, actions_,
               {.lang = host.language,
                .computer = Desktop::computerName().value_or(""),
                .pressWait = host.policy.optionPressWait});
}

/// Whether anything changed. Nothing is copied otherwise: the options can be thousands of rows.
bool SettingsFace::take(const Host& host) {
  const int64_t devices = int64_t(host.clients.size());
  if (shown_->options == host.shownOptions && shown_->history == host.history.shown && shown_->devices == devices &&
      shown_->answered == host.menuAnswered) {
    return false;
  }
  shown_ = std::make_shared<const SettingsShown>(
      SettingsShown{host.shownOptions, host.history.shown, devices, host.menuAnswered});
  return true;
}

}  // namespace plim_host
