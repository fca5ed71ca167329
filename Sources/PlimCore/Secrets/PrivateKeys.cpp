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

/// The first or last line of a private key.
struct Mark {
  Base::Range range;
  bool isFirst = true;
};

/// The next of them; nothing when there is none.
std::optional<Mark> nextMark(std::string_view text, size_t at) {
  constexpr std::string_view words = "PRIVATE KEY";
  for (at = text.find(words, at); at != std::string_view::npos; at = text.find(words, at + 1)) {
    size_t to = at + words.size(), from = at;
    if (text.substr(to).starts_with(" BLOCK")) to += 6;
    auto names = [](char c) { return (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == ' '; };
    while (from > 0 && names(text[from - 1])) from--;
    if (from < dashes.size() || !text.substr(to).starts_with(dashes)) continue;
    const std::string_view line = text.substr(from - dashes.size());
    const bool isFirst = line.starts_with("-----BEGIN ");
    if (isFirst || line.starts_with("-----END ")) return Mark{{from - dashes.size(), to + dashes.size()}, isFirst};
  }
  return std::nullopt;
}

bool isBodyLine(std::string_view line) {
  return !line.empty() && !line.starts_with(dashes) &&
         std::ranges::all_of(line, [](unsigned char c) { return inRun[c] || c == '\\'; });
}

/// The first character, from `least` on, that can belong to a key whose last line begins at `at`. All lines before that
/// but one are equally long; the first may be cut.
size_t cutStart(std::string_view text, size_t least, size_t at) {
  size_t full = 0;
  for (int lines = 0; at > least; lines++) {
    const size_t begin = std::max(text.substr(0, at - 1).rfind('\n') + 1, least);  // 0 when there is none
    const std::string_view line = Base::trimmed(text.substr(begin, at - begin));
    const bool fits = lines < 2 ? line.size() >= full : line.size() == full;
    if (line.size() > longestLine || !isBodyLine(line) || !(fits || begin == least)) break;
    full = line.size();
    at = begin;
  }
  return at;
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
    if (!isHeader && !isBodyLine(body)) break;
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
  while (auto mark = nextMark(text, from)) {
    const Base::Range& line = mark->range;
    const Base::Range all = mark->isFirst ? Base::Range{line.from, lastLineEnd(text, line.to)}
                                          : Base::Range{cutStart(text, from, line.from), line.to};
    const Base::Range body = mark->isFirst ? Base::Range{line.to, all.to} : Base::Range{all.from, line.from};
    if (!hasBody(body.of(text))) {
      from = line.to;
      continue;
    }
    SecretFind found{all, SecretWhy::keyFile};
    const std::string_view key = all.of(text);
    if (key.find('\n') == std::string_view::npos && key.find("\\n") != std::string_view::npos) {
      found.value = Base::replaced(Base::replaced(key, "\\n", "\n"), "\\/", "/");
    }
    from = all.to;
    into.push_back(std::move(found));
  }
}

bool hasFirstLine(std::string_view text) {
  std::optional<Mark> mark = nextMark(text, 0);
  while (mark && !mark->isFirst) mark = nextMark(text, mark->range.to);
  return mark.has_value();
}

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
