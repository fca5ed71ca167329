#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Session/Interfaces.h"

namespace PlimMCP {

/// One call of an agent, or one action of the person, as the collector of usage traces is told of it.
struct CallTrace {
  std::string event;        ///< "tool.call", "shell.command" or "human.action"
  std::string distinct_id;  ///< who acted
  std::string timestamp;
  std::string uuid;
  Base::JSON properties;

  static CallTrace of(const PlimCore::AgentCall& call, std::string id);
  /// `at` is in seconds since 1970.
  static CallTrace of(const PlimCore::HumanTouch& touch, double at, std::string id);

  /// A version 7 UUID of a time in milliseconds since 1970 and ten random bytes.
  static std::string uuid7(uint64_t ms, std::string_view random);

  /// What is sent for a number of events.
  static std::string body(const std::vector<CallTrace>& events);

  /// What the collector made of them.
  struct Reply {
    struct Refused {
      std::string note;
      bool operator==(const Refused&) const = default;
    };
    struct Later {
      std::string note;
      bool operator==(const Later&) const = default;
    };
    struct Taken {
      bool operator==(const Taken&) const = default;
    };

    std::variant<Refused, Later, Taken> value;
    bool operator==(const Reply&) const = default;
  };
  /// `status` is 0 when there was no answer.
  static Reply reply(int status, std::string_view body);

  bool operator==(const CallTrace&) const = default;
};
BASE_JSON(CallTrace);

}  // namespace PlimMCP
