#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "Base/JSON/JSON.h"

namespace PlimMCP {

/// What one POST brings to the tools: its body, and what its headers say about that; empty when they say nothing.
struct ToolRequest {
  std::string_view body;
  std::string_view version = {}, method = {}, name = {};
};

/// The newer versions of the protocol have no sessions: each request names its version, and headers repeat what the
/// body says. Older clients take an error's status for news of the connection, so they get none.
namespace RequestStyle {

constexpr std::array<std::string_view, 1> newer = {"2026-07-28"};
constexpr std::array<std::string_view, 3> older = {"2025-11-25", "2025-06-18", "2025-03-26"};

/// All of them, the newest first.
const Base::JSON& allVersions();

struct Refusal {
  int code;
  std::string message;
  std::optional<Base::JSON> data = {};
};

/// Whether headers or body name a version as newer clients do.
bool isNewer(const ToolRequest& request, const Base::JSON::Object& params);
/// Why a request cannot be answered in the version that it names.
std::optional<Refusal> refusal(const ToolRequest& request, const std::string& method, const Base::JSON::Object& params);

}  // namespace RequestStyle

}  // namespace PlimMCP
