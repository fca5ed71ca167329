#include "PlimCore/Secrets/OwnPatterns.h"

#include <algorithm>

namespace PlimCore {
namespace {

constexpr auto none = std::string_view::npos;

/// The longest text that every match of the expression holds. It knows only plain characters in a row, and gives up on
/// choices and flags.
std::string needed(std::string_view regex) {
  if (regex.find('|') != none || regex.find("(?") != none) return {};
  std::string longest, row;
  auto endRow = [&] {
    if (row.size() > longest.size()) longest = row;
    row.clear();
  };
  int depth = 0;
  for (size_t at = 0; at < regex.size(); at++) {
    char c = regex[at];
    bool isPlain = depth == 0 && std::string_view("[](){}^$.*+?").find(c) == none;
    if (c == '\\' && at + 1 < regex.size()) {
      c = regex[++at];
      isPlain = isPlain && !std::isalnum(static_cast<unsigned char>(c));
    } else if (c == '[') {
      at = std::min(regex.find(']', at + 2), regex.size());
    } else if (c == '(' || c == ')') {
      depth += c == '(' ? 1 : -1;
    }
    const char next = at + 1 < regex.size() ? regex[at + 1] : ' ';
    const bool mayMiss = next == '?' || next == '*' || next == '{';
    if (isPlain && !mayMiss) {
      row += c;
    } else {
      endRow();
    }
  }
  endRow();
  return longest;
}

/// No part of the expression matches a line break or looks at what stands around the match.
bool staysInLine(std::string_view regex) {
  for (std::string_view part :
       {"\\s", "\\n", "\\r", "\\R", "\\W", "\\D", "\\S", "\\v", "\\x", "\\u", "\\p", "\\P", "\\A",
        "\\z", "\\Z", "\\G", "\\X", "\\N", "[^",  "(?",  "^",   "$",   "\\H", "\\V", "\\0", "\\c"}) {
    if (regex.find(part) != none) return false;
  }
  return regex.find('\n') == none;
}

}  // namespace

BadPattern::BadPattern(const SecretPattern& pattern)
    : std::invalid_argument("secret pattern " + pattern.name + " is not a regular expression: " + pattern.regex) {}

std::optional<BadPattern> problem(const SecretPattern& pattern) {
  try {
    Base::Pattern compiled(pattern.regex);
    return std::nullopt;
  } catch (const std::invalid_argument&) {
    return BadPattern(pattern);
  }
}

OwnPatterns::OwnPatterns(const std::vector<SecretPattern>& patterns) {
  for (const SecretPattern& each : patterns) {
    if (std::optional<BadPattern> bad = problem(each)) throw BadPattern(*bad);
    patterns_.push_back({Base::Pattern(each.regex), needed(each.regex), staysInLine(each.regex)});
  }
}

void OwnPatterns::find(std::string_view text, SecretFinds& into) const {
  for (const Each& each : patterns_) {
    bool gaveUp = false;
    auto search = [&](size_t from, size_t to) {
      std::vector<Base::Pattern::Match> matches;
      try {
        if (!gaveUp) matches = each.pattern.all(text.substr(from, to - from));
      } catch (const Base::Pattern::GaveUp&) {
        gaveUp = true;  // once is enough, as it takes long
      }
      if (gaveUp) matches = {{{0, to - from}, {}}};
      for (const Base::Pattern::Match& match : matches) {
        if (match.whole.size() > 0)
          into.push_back({{from + match.whole.from, from + match.whole.to}, SecretWhy::yourRule});
      }
    };
    if (each.needs.empty() || !each.staysInLine) {
      if (text.find(each.needs) != none) search(0, text.size());
      continue;
    }
    for (size_t at = text.find(each.needs); at != none; at = text.find(each.needs, at)) {
      const size_t from = at == 0 ? 0 : text.rfind('\n', at) + 1;
      const size_t to = std::min(text.find('\n', at), text.size());
      search(from, to);
      at = to;
    }
  }
}

}  // namespace PlimCore
