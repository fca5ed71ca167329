#include "PlimCore/Secrets/KeyRule.h"

#include <algorithm>

#include "Base/Text/ASCII.h"
#include "Base/Text/Text.h"
#include "PlimCore/Secrets/Runs.h"
#include "PlimCore/Secrets/SecretWords.h"

namespace PlimCore {
namespace {

using namespace Base::ASCII;

/// More than any key has; such a run is a file or a picture.
constexpr size_t longestKey = 512;

/// A name with a random end is none: so many characters of a key belong to no word.
constexpr size_t fewestInKey = 20;

/// The run without the label that it may begin with, and without what joins it to others.
Base::Range withoutLabel(std::string_view text, Base::Range run) {
  size_t to = run.to;
  while (to > run.from && text[to - 1] == '=') to--;  // a key in Base64 may end so
  const bool isQuoted = run.to < text.size() && isQuote(text[run.to]);
  if (to < run.to && isQuoted && (run.from == 0 || text[run.from - 1] != text[run.to]))
    return {run.to, run.to};  // NAME="
  if (size_t label = text.substr(run.from, to - run.from).rfind('='); label != std::string_view::npos) {
    run.from += label + 1;
  }
  auto joins = [](char c) { return c == '.' || c == '/' || c == '~'; };
  while (run.from < run.to && joins(text[run.from])) run.from++;
  while (run.to > run.from && joins(text[run.to - 1])) run.to--;
  return run;
}

/// A sum over other data, or an id: hexadecimal digits.
bool isSum(std::string_view run) {
  return std::ranges::all_of(run, [](char c) { return isHexDigit(c) || c == '-'; });
}

/// A file, an address or a name in parts rather than a key that happens to have a "/" in it.
bool isPath(std::string_view text, Base::Range piece) {
  const std::string_view run = piece.of(text);
  if (run.find('/') == std::string_view::npos) return false;
  if (piece.from > 0 && std::string_view("/.~-").find(text[piece.from - 1]) != std::string_view::npos) return true;
  for (size_t from = 0; from < run.size();) {
    const size_t to = std::min(run.find('/', from), run.size());
    const std::string_view part = run.substr(from, to - from);
    if (part.size() >= 4 && SecretWords::wordShare(part) > 0.8) return true;
    if (part.size() >= 16 && isSum(part)) return true;
    from = to + 1;
  }
  return std::ranges::count(run, '/') * 10 > static_cast<std::ptrdiff_t>(run.size());
}

/// One line of a file in Base64 among others: a certificate, an attachment. All but the last are full.
bool isLineOfData(std::string_view text, Base::Range piece) {
  constexpr size_t full = 56, longest = 200;
  auto isRun = [&](std::string_view line, size_t least) {
    line = Base::trimmed(line);
    return line.size() >= least && std::ranges::all_of(line, [](unsigned char c) { return inRun[c]; });
  };
  // Few characters around it tell, however long the text's lines are.
  const std::string_view start = before(text, piece.from, longest);
  if (const size_t begin = start.rfind('\n'); begin != std::string_view::npos && begin > 0) {
    const size_t last = start.rfind('\n', begin - 1) + 1;  // 0 when there is none
    if (Base::trimmedBlanks(start.substr(begin + 1)).empty() && isRun(start.substr(last, begin - last), full))
      return true;
  }
  const std::string_view behind = Base::trimmedBlanks(text.substr(piece.to, longest));
  if (piece.size() < full || !(behind.starts_with('\n') || behind.starts_with("\r\n"))) return false;
  const size_t next = behind.find('\n') + 1;
  return isRun(behind.substr(next, behind.find('\n', next) - next), 20);
}

/// An alphabet: most characters are the next after the one before.
bool isSequence(std::string_view run) {
  size_t steps = 0;
  for (size_t at = 1; at < run.size(); at++) steps += run[at] == run[at - 1] + 1;
  return steps * 2 > run.size();
}

/// Made to be known by everybody: a public key, an alphabet, the name of a C++ function in a program.
bool isPublic(std::string_view run) {
  constexpr std::string_view certificate = "LS0tLS1CRUdJTiBDRVJUSUZJQ0FUR";  // its first line in Base64
  return run.starts_with("AAAA") || run.starts_with("pk_") || run.starts_with("_Z") || run.starts_with(certificate) ||
         isSequence(run);
}

/// The name of a file or a host: it ends in a point and a few letters.
bool isFileName(std::string_view run) {
  const size_t point = run.rfind('.');
  const std::string_view end = run.substr(point == std::string_view::npos ? run.size() : point + 1);
  return end.size() >= 2 && end.size() <= 6 && std::ranges::all_of(end, isLetter);
}

/// A public key, a file, an address, an id, or a sum over other data.
bool isSomethingElse(std::string_view text, Base::Range piece, std::string_view label) {
  const bool isOfLetter = piece.to < text.size() && text[piece.to] == '@';  // its id
  const bool isSumLabel =
      label == "h1" || label == "b" || label == "bh";  // in lists of packages, and of a signed letter
  return isOfLetter || isSumLabel || SecretWords::isIDLabel(label) || isPublic(piece.of(text)) ||
         isFileName(piece.of(text)) || SecretWords::nameDigest(before(text, piece.from, 24)) ||
         isLineOfData(text, piece);
}

}  // namespace

std::string_view labelBefore(std::string_view text, size_t at) {
  auto skip = [&](std::string_view any) {
    size_t count = 0;
    for (; at > 0 && count < 4 && any.find(text[at - 1]) != std::string_view::npos; count++) at--;
    return count;
  };
  skip("\"'`\\ \t");
  if (skip(":=>") == 0) return {};
  skip("\"'`\\ \t]");
  const size_t to = at;
  while (at > 0 && to - at < 40 &&
         (isLetter(text[at - 1]) || isDigit(text[at - 1]) || text[at - 1] == '_' || text[at - 1] == '-' ||
          static_cast<unsigned char>(text[at - 1]) >= 128)) {
    at--;
  }
  return text.substr(at, to - at);
}

void KeyRule::find(std::string_view text, Base::Range run, SecretFinds& into) const {
  Base::Range piece = withoutLabel(text, run);
  // A key in Base64 has "/" in it too, and may begin with one.
  Base::Range whole = piece;
  while (whole.from > run.from && text[whole.from - 1] == '/') whole.from--;
  const std::string_view label = labelBefore(text, whole.from);
  if (!label.empty()) piece = whole;
  if (SecretWords::isSecretLabel(label) || !isPath(text, piece)) return judge(text, piece, false, into);
  for (size_t from = piece.from; from < piece.to;) {
    const size_t to = std::min(text.find('/', from), piece.to);
    judge(text, {from, to}, true, into);
    from = to + 1;
  }
}

void KeyRule::judge(std::string_view text, Base::Range piece, bool isInPath, SecretFinds& into) const {
  const std::string_view run = piece.of(text);
  if (run.size() < (keyPage ? minCharsOnKeyPage : minChars) || run.size() > longestKey) return;
  const auto digits = static_cast<size_t>(std::ranges::count_if(run, isDigit));
  const auto letters = static_cast<size_t>(std::ranges::count_if(run, isLetter));
  const bool isSum = PlimCore::isSum(run);
  if (digits < 1 || letters < (isSum ? 2 : run.size() / 3)) return;

  const bool readsAsWords = SecretWords::wordShare(run) >= wordShare || SecretWords::withoutWords(run) < fewestInKey;
  const std::string_view label = labelBefore(text, piece.from);
  const bool isLabelled = SecretWords::isSecretLabel(label);
  const bool isNear = isLabelled || SecretWords::nameSecret(before(text, piece.from, nearChars));
  if (level == SecretLevel::loose && !isNear && !keyPage) return;
  // What looks like something else needs a label that says otherwise.
  const bool isDoubtful =
      !keyPage && (readsAsWords || (!isLabelled && (isSum || isInPath || isSomethingElse(text, piece, label))));
  if (isDoubtful && level != SecretLevel::strict) return;
  const int signs = !readsAsWords + isNear;
  into.push_back({.range = piece,
                  .why = keyPage      ? SecretWhy::keyPage
                         : signs >= 2 ? SecretWhy::key
                                      : SecretWhy::likely,
                  .by = isDoubtful ? FoundBy::strict : FoundBy::rule});
}

}  // namespace PlimCore
