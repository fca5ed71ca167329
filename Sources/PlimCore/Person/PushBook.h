#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/Person/PromptCard.h"

namespace PlimCore {

/// How to wake paired devices that are not connected; the content of pushes.json. Each change tells whether it changed
/// anything.
struct PushBook {
  struct Entry {
    std::string token;
    bool sandbox = false;  ///< the token belongs to the push service's test environment
    std::optional<PlimWords::Lang> lang;
    bool operator==(const Entry&) const = default;
  };

  std::map<std::string, Entry> entries;  ///< by device

  /// A token belongs to one device: whoever had it before loses it.
  bool set(const std::string& device, const std::string& token, bool sandbox, PlimWords::Lang lang);
  /// The device speaks that language.
  bool said(PlimWords::Lang lang, const std::string& device);
  bool drop(const std::string& token);
  /// Those to wake: paired and not connected.
  std::vector<Entry> targets(const std::set<std::string>& paired, const std::set<std::string>& connected) const;

  bool operator==(const PushBook&) const = default;
};
BASE_JSON(PushBook::Entry);
BASE_JSON(PushBook);

/// A card that a device was woken for, with what the person pressed on the notification.
struct PushedAsk {
  struct Outcome {
    std::optional<int64_t> button;  ///< to press; without one the card is to be shown
    bool operator==(const Outcome&) const = default;
  };

  std::string host;
  int64_t card = 0;
  std::optional<PromptAnswer> pressed;
  double until = 0;  ///< when a press no longer counts

  /// What to do about a card that the host shows; nothing when it is another one.
  std::optional<Outcome> meet(const PromptCard& shown, double now) const;
  std::optional<Outcome> meet(const std::vector<PromptCard>& any, double now) const;

  bool operator==(const PushedAsk&) const = default;
};

}  // namespace PlimCore
