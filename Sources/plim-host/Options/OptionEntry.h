#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "PlimHost/Person/Outcome.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/KeptRows.h"

namespace plim_host {

struct Host;

/// Who asked for a change: a device, or the desktop's own windows.
struct OptionAsker {
  OptionAsker() = default;
  OptionAsker(uint64_t device) : device(device) {}
  OptionAsker(Reply reply) : reply(std::move(reply)) {}

  std::optional<uint64_t> device;  ///< by its link
  Reply reply;                     ///< of a window's control; without one the outcome is the note of all options
};

/// Thrown by a pick that did as asked and has something to say about it.
struct OptionDone : std::exception {
  explicit OptionDone(PlimWords::Phrase note) : note(std::move(note)) {}
  PlimWords::Phrase note;
};

/// A part of the options: rows that belong together, and what becomes of a change to one of them. Both run on the
/// host's loop and never wait.
struct HostOptionEntry {
  using Rows = std::function<std::vector<PlimProtocol::HostOption>(const Host&, PlimWords::Lang)>;
  /// `who` asked for it, in the words of the log. Throws OptionRefused (LaunchFile.h) with the reason, or what kept it
  /// from being saved. Values that no row offers never come here.
  using Pick = std::function<void(Host&, const PlimProtocol::ChangeOption&, const std::string& who)>;

  /// Gives work that takes time, or nothing; it throws like a pick. The vault is read afresh after it.
  using Later = std::function<std::function<void()>(Host&, const PlimProtocol::ChangeOption&, const std::string& who)>;
  /// The same where it counts whether a device asks or somebody at this desktop.
  using LaterFor = std::function<std::function<void()>(Host&, const PlimProtocol::ChangeOption&, const std::string& who,
                                                       const OptionAsker&)>;

  std::string id;
  Rows rows;
  Pick pick = {};  ///< one of the three; all missing where rows only show something
  Later later = {};
  LaterFor laterFor = {};
  std::function<RowBasis(const Host&)> basis = {};  ///< the rows stay until it changes; without one they are made anew
  bool many = false;                                ///< it also has the rows whose ids go on behind "id."
  bool isRestless = false;                          ///< what its rows say changes with every step of an agent

  bool takes(std::string_view row) const { return row == id || (many && row.starts_with(id + ".")); }
};
using HostOptionEntries = std::vector<HostOptionEntry>;

}  // namespace plim_host
