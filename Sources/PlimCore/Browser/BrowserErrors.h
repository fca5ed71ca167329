#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "PlimCore/Browser/Block.h"
#include "PlimCore/Shared/Errors.h"

/// What an agent reads when the agent browser could not do something.
namespace PlimCore {

/// It cannot be used, or not for this.
struct BrowserUnavailable : AgentError {
  using AgentError::AgentError;
};

/// It ended, perhaps in the midst of what it was to do.
struct BrowserQuit : BrowserUnavailable {
  BrowserQuit() : BrowserUnavailable("the plim browser has quit; the next call starts it again") {}
};

/// The page did not take the action.
struct BrowserRefused : AgentError {
  using AgentError::AgentError;
};

/// Something of the page lies over what was to be pressed, or keeps input from it.
struct BrowserCovered : BrowserRefused {
  using BrowserRefused::BrowserRefused;
};

/// Several tabs are open, and the call names none.
struct BrowserTabUnnamed : AgentError {
  explicit BrowserTabUnnamed(size_t tabs);
};

struct BrowserTabLost : AgentError {
  enum class Why { restarted, closed, crashed, crowded };
  BrowserTabLost(std::string tab, Why why, std::optional<std::string> page);
  std::string tab;
  Why why;
  std::optional<std::string> page;  ///< the address it showed
};

/// A page is held up by something that was not settled.
struct BrowserBlocked : AgentError {
  /// How the attempt to settle it ended.
  struct End {
    struct Refused {
      std::string reason;
      bool operator==(const Refused&) const = default;
    };
    struct Unfinished {
      double seconds;
      bool operator==(const Unfinished&) const = default;
    };
    struct FileWanted {
      bool multiple;
      bool operator==(const FileWanted&) const = default;
    };
    /// A captcha that came back so often.
    struct Looped {
      int64_t rounds;
      bool operator==(const Looped&) const = default;
    };
    /// The agent goes on in the person's own browser.
    struct OwnChrome {
      std::string app;
      bool operator==(const OwnChrome&) const = default;
    };
    enum class Plain { unanswered, declined, closed, withPerson, nobody };

    std::variant<Refused, Unfinished, FileWanted, Looped, OwnChrome, Plain> value;

    std::string_view word() const;  ///< "file_wanted", "with_person" …
    std::string next() const;       ///< what the agent does now
    bool operator==(const End&) const = default;
  };

  BrowserBlocked(Block block, End end);
  Block block;
  End end;
};

}  // namespace PlimCore
