#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "PlimCore/Browser/AskChoice.h"
#include "PlimCore/Browser/BrowserSettings.h"

namespace PlimCore {

/// The address without what stands behind its path, which may hold keys: as agents and the log get it.
std::string plainAddress(const std::string& address);

/// The address as agents are told where they are: what may be a key in it is "…".
std::string toldAddress(const std::string& address);

/// Something that holds up a tab of the agent browser.
struct Block {
  BlockKind kind = BlockKind::action;
  std::string url;     ///< of the page
  std::string detail;  ///< a dialog's words, a file's name, a new window's address; the page title for a captcha

  /// The host of the address, else the address itself.
  std::string site() const;
  std::string word() const { return std::string(Base::textOf(kind)); }  ///< of its kind: "sign_in"
  bool operator==(const Block&) const = default;
};

/// A block with what the browser calls it by.
struct BlockEvent {
  Block block;
  std::optional<std::string> handle;  ///< of the download, the file field or the new window

  /// Reads a DevTools event about the tab with that target, which shows `page`. Missing for events that block nothing.
  static std::optional<BlockEvent> read(std::string_view method, std::string_view body, std::string_view target,
                                        std::string_view page);
  bool operator==(const BlockEvent&) const = default;
};

/// How a block is met.
struct Way {
  struct AskPerson {
    std::vector<AskChoice> choices;
    bool operator==(const AskPerson&) const = default;
  };
  struct Refuse {
    std::string reason;
    bool operator==(const Refuse&) const = default;
  };
  /// The agent names the file, and the person approves it.
  struct FileFromAgent {
    bool operator==(const FileFromAgent&) const = default;
  };

  std::variant<PageAnswer, AskPerson, Refuse, FileFromAgent> value;

  template <class Case>
  const Case* as() const {
    return std::get_if<Case>(&value);
  }
  std::string text() const;  ///< for the log
  bool operator==(const Way&) const = default;
};

/// What the card about a block shows.
struct CardSight {
  struct Tab {
    std::string id;
    bool operator==(const Tab&) const = default;
  };
  struct Window {
    uint32_t number;
    bool operator==(const Window&) const = default;
  };

  std::variant<Tab, Window> value;
  bool operator==(const CardSight&) const = default;
};

}  // namespace PlimCore
