#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Mailbox.h"
#include "PlimBrowserEngine/Acting/Hands.h"
#include "PlimBrowserEngine/Stops/BrowserPerson.h"
#include "PlimBrowserEngine/Stops/Captchas.h"
#include "PlimBrowserEngine/Stops/TurnTexts.h"
#include "PlimBrowserEngine/Watching/TabWatch.h"

namespace PlimBrowserEngine {

/// A tab as the person's: they see it on a device or on this desktop, work in it, and say when they are done. One tab
/// at a time; others wait for theirs. Any thread.
class LiveTurn {
 public:
  /// All of it outlives the turn.
  struct Services {
    Tabs& tabs;
    PageReader& reader;
    Hands& hands;
    TabWatch& watch;
    Captchas& captchas;
    const BrowserPerson& person;
    const PlimCore::BrowserPolicy& policy;
    std::function<void(const std::string& tab, const PageObject& field)> hide;  ///< what it holds, from agents
    /// Has the person answer a dialog; false when they did not. It may throw what an agent reads.
    std::function<bool(const Stop&, const std::string& tab)> meet;
    std::function<void(const std::string&)> log;
  };

  struct End {
    std::optional<PlimCore::AskChoice> choice;  ///< missing when time ran out, or the tab closed
    double seconds = 0;
    bool onCard = false;  ///< a card's button ended it, and the history has it
    std::string by;       ///< else the device on which the person did
    bool unseen = false;  ///< nobody could know of it
    std::string window;   ///< the person's tap opened it, and their turn goes on there
    int64_t rounds = 0;   ///< of a captcha that came back however often it was passed
  };

  explicit LiveTurn(Services services) : services_(std::move(services)) {}

  /// Waits until it is over. `also`: what the card offers beside being done and declining.
  End run(const PlimCore::Block& block, const std::string& tab, const std::vector<PlimCore::AskChoice>& also);

  /// What the person does, in its order; returns at once. Dropped when it is not their turn there, or the call was
  /// stopped before.
  void hand(PlimProtocol::BrowserHand hand, std::string device);
  void unseen(const std::string& tab);

 private:
  using Box = PlimCore::BrowserHands::Box;
  class Place;

  /// The part of the turn that is in the last of these tabs; each was opened from the one before.
  End stretch(const PlimCore::Block& whole, const std::vector<std::string>& places,
              const std::vector<PlimCore::AskChoice>& also, double until);
  void closeWindow(const std::string& tab);
  bool isWindow(const std::string& tab);
  /// Until the turn ends or its time comes; the rounds of a captcha that keeps coming back.
  int64_t follow(const PlimCore::Block& block, const std::string& tab, double until);
  int64_t lookAtCaptcha(const PlimCore::Block& block, const std::string& tab);
  std::optional<Box> focus(const PlimCore::Block& block, const std::string& tab);
  void tell(const PlimCore::Block& block, const std::string& tab, const std::optional<Box>& focus);
  void ask(const PlimCore::Block& block, const std::string& tab, const std::vector<PlimCore::AskChoice>& also);
  /// They freeze the page, and its picture does not show them. Nor does it show that a file is wanted, which the agent
  /// brings afterwards: the person is told.
  void answerDialogs(const std::string& tab);
  void end(const std::string& tab, const PlimCore::AskChoice& choice, bool onCard = false);

  void play(const PlimProtocol::BrowserHand& hand, const std::string& device, TurnTexts& texts);
  void tap(const PlimProtocol::BrowserHand& hand);
  void scroll(const PlimProtocol::BrowserHand& hand);

  /// What the person does, while there is a turn.
  struct Playing {
    TurnTexts texts;
    std::unique_ptr<Base::Worker> worker = std::make_unique<Base::Worker>("plim.hands");  // ends first
  };

  const Services services_;
  Base::Monitor monitor_;
  std::unique_ptr<Playing> playing_ GUARDED_BY(monitor_);
};

}  // namespace PlimBrowserEngine
