#pragma once

#include <map>
#include <stop_token>

#include "Base/Threads/Timer.h"
#include "PlimProtocol/Messages/PromptCards.h"
#include "plim-host/Loop/Event.h"
#include "plim-host/OwnWindows/MenuWindows.h"

namespace plim_host {

class MacOwner;

/// The host's face on this desktop: the item in the tray with its panel, and the sign of agents at work. It outlives
/// the loop's run.
class MenuBar {
 public:
  /// Before the loop runs; there has to be a `Host.ownScreen`. `owner` is asked for what only they may settle.
  MenuBar(Host& host, MenuWindows& windows, MacOwner& owner);

 private:
  void show(const Host& host);
  void showPill(const Host& host, double now);
  void askOwner(MacOwner& owner, const MenuPage::Question& question, const PlimProtocol::PromptChoice& choice);

  MenuWindows& windows_;
  Base::Timer& timer_;
  const Post post_;
  // The loop's alone:
  std::optional<MenuPage> shown_;
  int64_t asked_ = 0;  ///< the newest question that was brought before the person
  /// Questions with the answer that the owner is asked to stand for.
  std::map<std::pair<int64_t, int64_t>, std::stop_source> toOwner_;
  bool stopped_ = false;
  bool wanted_ = true;  ///< the sign of agents at work
  std::optional<double> stoppedAt_, agentAt_;
  Base::Timer::Alarm rest_;  ///< when no agent counts as working any more
};

}  // namespace plim_host
