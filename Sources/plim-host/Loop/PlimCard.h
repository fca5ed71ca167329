#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "PlimProtocol/Messages/PromptCards.h"
#include "PlimWords/Phrase.h"

namespace plim_host {

struct Host;

/// A card of the host itself, as devices show it.
struct PlimCard {
  /// What this desktop's panel says in place of what phones say.
  struct Here {
    PlimWords::Phrase text, note;
    std::string said = {};  ///< the asker's own words
  };

  int64_t id = 0;  ///< on the wire
  std::function<PlimProtocol::PromptShown(PlimWords::Lang)> make;
  double at = 0;                    ///< when it was put up, in seconds on the monotonic clock
  std::vector<int64_t> vault = {};  ///< buttons that need the vault open
  bool locked = false;              ///< the vault, when the card was put up: those buttons open it
  std::vector<int64_t> typed = {};  ///< buttons that are no answer while the field is empty
  std::optional<Here> here = {};
  /// Wakes one device for it, `age` seconds after it was put up. Missing when it wakes none.
  std::function<void(Host&, const std::string& device, double age)> wake = {};

  std::vector<int64_t> opens() const { return locked ? vault : std::vector<int64_t>(); }
};

}  // namespace plim_host
