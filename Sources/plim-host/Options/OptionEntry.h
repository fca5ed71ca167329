#pragma once

#include <concepts>
#include <cstdint>
#include <exception>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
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

/// What becomes of a change. It runs on the host's loop and never waits: what takes time is the work that it gives
/// back, after which the vault is read afresh. `who` asked for it, in the words of the log. Throws OptionRefused
/// (LaunchFile.h) with the reason, or what kept it from being saved. Values that no row offers never come here.
class OptionPick {
 public:
  using Work = std::function<void()>;

  OptionPick() = default;
  /// From a function that may leave out the asker, and give no work.
  template <class Pick>
  requires(!std::same_as<Pick, OptionPick>) OptionPick(Pick pick)
      : run_([pick = std::move(pick)](Host& host, const PlimProtocol::ChangeOption& change, const std::string& who,
                                      const OptionAsker& asker) -> Work {
          const auto run = [&] {
            if constexpr (std::is_invocable_v<const Pick&, Host&, decltype(change), decltype(who), decltype(asker)>) {
              return pick(host, change, who, asker);
            } else {
              return pick(host, change, who);
            }
          };
          if constexpr (std::is_void_v<decltype(run())>) {
            run();
            return {};
          } else {
            return run();
          }
        }) {}

  explicit operator bool() const { return bool(run_); }
  Work operator()(Host& host, const PlimProtocol::ChangeOption& change, const std::string& who,
                  const OptionAsker& asker) const {
    return run_(host, change, who, asker);
  }

 private:
  std::function<Work(Host&, const PlimProtocol::ChangeOption&, const std::string& who, const OptionAsker&)> run_;
};

/// A part of the options: rows that belong together, and what becomes of a change to one of them.
struct HostOptionEntry {
  /// They run on the host's loop and never wait.
  using Rows = std::function<std::vector<PlimProtocol::HostOption>(const Host&, PlimWords::Lang)>;

  std::string id;
  Rows rows;
  OptionPick pick = {};                             ///< missing where rows only show something
  std::function<RowBasis(const Host&)> basis = {};  ///< the rows stay until it changes; without one they are made anew
  bool many = false;                                ///< it also has the rows whose ids go on behind "id."
  bool isRestless = false;                          ///< what its rows say changes with every step of an agent

  bool takes(std::string_view row) const { return row == id || (many && row.starts_with(id + ".")); }
};
using HostOptionEntries = std::vector<HostOptionEntry>;

}  // namespace plim_host
