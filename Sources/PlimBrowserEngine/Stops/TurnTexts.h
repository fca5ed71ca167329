#pragma once

#include <functional>
#include <map>
#include <string>

#include "PlimBrowserEngine/Acting/Hands.h"

namespace PlimBrowserEngine {

/// What the person types while a tab is their turn: agents read none of it afterwards. Their fields hide it from then
/// on, and what went into one for passwords is known as a secret, wherever pages repeat it. One thread at a time.
class TurnTexts {
 public:
  /// All of it outlives the texts.
  struct Services {
    Tabs& tabs;
    PageReader& reader;
    Hands& hands;
    std::function<void(const std::string& tab, const PageObject& field)> hide;  ///< from agents
    /// A password that the person typed into the page at that address.
    std::function<void(const std::string& password, const std::string& address)> secret;
  };

  explicit TurnTexts(Services services) : services_(std::move(services)) {}

  /// Types for the person. Throws as `Hands::insert` does.
  void insert(const std::string& tab, const std::string& text);
  /// Takes back the last letter for them.
  void remove(const std::string& tab);
  /// The turn is over: tells the passwords, each as a whole.
  void tell();

 private:
  struct Password {
    std::string text, address;
  };

  void insertInOne(const std::string& tab, const std::string& text);
  void look(const std::string& tab, const PageObject& field, bool wasEmpty);

  const Services services_;
  std::map<PageNode, Password> passwords_;  ///< what stands in each field
};

}  // namespace PlimBrowserEngine
