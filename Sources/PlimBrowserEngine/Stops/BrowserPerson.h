#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Browser/Block.h"
#include "PlimProtocol/Messages/Browser.h"
#include "PlimWords/Phrase.h"

namespace PlimBrowserEngine {

/// Why a tab is the person's turn.
struct TurnAsked {
  std::string who;        ///< the agent, by its name; may be empty, as the next
  std::string said;       ///< its own words
  bool isWindow = false;  ///< the person opened it from the page that is their turn, and declining leads back there
  bool operator==(const TurnAsked&) const = default;
};

/// How the agent browser reaches the person. Any thread may call.
struct BrowserPerson {
  /// Chooses how a block is met, at once.
  std::function<PlimCore::Way(const PlimCore::Block&)> way;
  std::string ownChrome = {};  ///< their own browser, as agents name it
  /// Whether somebody has the cards that are shown now. A turn may be seen without.
  std::function<bool()> getsCards;
  using Choices = std::vector<PlimCore::AskChoice>;
  using Choice = std::optional<PlimCore::AskChoice>;
  /// Asks on a card, beside a picture; missing when nobody chose within so many seconds.
  std::function<Choice(const PlimWords::Phrase& question, const Choices& choices,
                       const std::optional<PlimCore::CardSight>& sight, double wait)>
      ask;
  struct Typed {
    Choice choice;
    std::optional<std::string> text = {};
  };
  /// The same beside the picture of a tab, on a card that takes the letters of a captcha.
  std::function<Typed(const PlimWords::Phrase& question, const Choices& choices, const std::string& tab, double wait)>
      askTyped;
  /// The same on a card for a page that wants a text. `suggested`: what it gets when they type none.
  std::function<Typed(const PlimWords::Phrase& question, const Choices& choices, const std::string& suggested,
                      double wait)>
      askText;
  /// Keeps how a turn ended that no card ended: `choice` is missing when its time ran out, `by` is the device.
  std::function<void(const PlimWords::Phrase& question, const Choice& choice, const std::string& by)> ended;
  /// Tells which tab is the person's turn; returns at once.
  std::function<void(const PlimProtocol::TabTurn&, const TurnAsked&)> turn;
  /// Holds the text of a private key that a page gave; the reference for it, or nothing for other texts.
  std::function<std::optional<std::string>(const std::string& text)> holdKey;
  /// Learns a password that they typed into the page at that address: agents are not to read it anywhere.
  std::function<void(const std::string& password, const std::string& address)> typedPassword;
};

}  // namespace PlimBrowserEngine
