#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

/// The six digits by which the person knows which machine they pair: both machines work them out, neither sends them.
namespace PlimMCP::PairNumber {

/// Names the scheme in what is hashed and signed; the same on every machine.
constexpr std::string_view scheme = "plim-pair-v1";

using SHA256 = std::function<std::string(const std::string&)>;

std::string make(const std::string& hostKey, const std::string& challenge, const SHA256& sha256);
/// The number among three others, in an order that the seed decides.
std::vector<std::string> choices(const std::string& correct, const std::string& seed, const SHA256& sha256);
/// Spaces and hyphens in the picked text do not count. Takes the same time wherever the texts differ.
bool matches(std::string_view picked, std::string_view expected);

}  // namespace PlimMCP::PairNumber
