#include "PlimCore/Secrets/PrivateKeys.h"

#include <algorithm>
#include <optional>

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/Runs.h"

namespace PlimCore::PrivateKeys {
namespace {

constexpr std::string_view dashes = "-----";

/// In bytes; the longest keys in use have some 13,000.
constexpr size_t longestKey = 32768, longestLine = 200;

/// The next first line of a private key; nothing when there is none.
std::optional<Base::Range> nextFirstLine(std::string_view text, size_t at) {
  constexpr std::string_view words = "PRIVATE KEY";
  for (at = text.find(words, at); at != std::string_view::npos; at = text.find(words, at + 1)) {
    size_t to = at + words.size(), from = at;
    if (text.substr(to).starts_with(" BLOCK")) to += 6;
    auto names = [](char c) { return (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == ' '; };
    while (from > 0 && names(text[from - 1])) from--;
    if (from >= dashes.size() && text.substr(from - dashes.size()).starts_with("-----BEGIN ") &&
        text.substr(to).starts_with(dashes)) {
      return Base::Range{from - dashes.size(), to + dashes.size()};
    }
  }
  return std::nullopt;
}

/// Behind the last character that can belong to a key which was cut off before its end. All lines but the last are
/// equally long.
size_t cutEnd(std::string_view text, size_t from) {
  const size_t most = std::min(text.size(), from + longestKey);
  size_t to = from, longest = 0;
  for (size_t line = from; line < most;) {
    const size_t length = text.substr(line, longestLine).find('\n');
    const size_t end = length == std::string_view::npos ? std::min(text.size(), line + longestLine) : line + length;
    if (end < text.size() && text[end] != '\n') break;
    const std::string_view body = Base::trimmed(text.substr(line, end - line));
    const bool isHeader = longest == 0 && (body.empty() || body.find(": ") != std::string_view::npos);
    const bool isBody = std::ranges::all_of(body, [](unsigned char c) { return inRun[c] || c == '\\'; });
    if (!isHeader && (!isBody || body.empty() || body.starts_with(dashes))) break;
    to = end;
    line = end + 1;
    if (isHeader) continue;
    if (body.size() < longest) break;
    longest = body.size();
  }
  return to;
}

/// Behind the last line of a key whose first ends there, or behind what there is of it.
size_t lastLineEnd(std::string_view text, size_t from) {
  const std::string_view rest = text.substr(from, longestKey);
  const size_t next = rest.find(dashes);
  if (next == std::string_view::npos || !rest.substr(next).starts_with("-----END ")) return cutEnd(text, from);
  const size_t end = rest.find(dashes, next + dashes.size());
  return end == std::string_view::npos ? cutEnd(text, from) : from + end + dashes.size();
}

/// There is a key between the lines, not only talk of one.
bool hasBody(std::string_view text) {
  bool has = false;
  eachRun(text, 20, [&](Base::Range run) { has = has || run.of(text).find("---") == std::string_view::npos; });
  return has;
}

}  // namespace

Base::Range body(std::string_view text, Base::Range run) {
  return {run.from, std::max(run.to, cutEnd(text, run.from))};
}

void find(std::string_view text, SecretFinds& into) {
  size_t from = 0;
  while (auto first = nextFirstLine(text, from)) {
    SecretFind found{{first->from, lastLineEnd(text, first->to)}, SecretWhy::keyFile};
    if (!hasBody(text.substr(first->to, found.range.to - first->to))) {
      from = first->to;
      continue;
    }
    const std::string_view key = found.range.of(text);
    if (key.find('\n') == std::string_view::npos && key.find("\\n") != std::string_view::npos) {
      found.value = Base::replaced(Base::replaced(key, "\\n", "\n"), "\\/", "/");
    }
    from = found.range.to;
    into.push_back(std::move(found));
  }
}

bool hasFirstLine(std::string_view text) { return nextFirstLine(text, 0).has_value(); }

bool begins(std::string_view run) {
  if (run.size() < 40) return false;
  // The name of one format, and the structure of the others: its first member is a version number, as in no
  // certificate.
  if (run.starts_with("b3BlbnNzaC1rZXktdjE")) return true;
  if (run[0] != 'M') return false;
  if (run.substr(3).starts_with("CAQ")) return true;
  return run[1] == 'I' && (run.substr(4).starts_with("AgE") ||
                           (run.substr(6).starts_with("IBA") && std::string_view("AQgw").find(run[5]) != run.npos));
}

}  // namespace PlimCore::PrivateKeys
