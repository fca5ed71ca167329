#include "PlimCore/Secrets/KeyRule.h"

#include <algorithm>

#include "PlimCore/Secrets/Runs.h"
#include "PlimCore/Secrets/SecretWords.h"

namespace PlimCore {
namespace {

/// More than any key has; such a run is a file or a picture.
constexpr size_t longestKey = 512;

bool isDigit(char c) { return c >= '0' && c <= '9'; }
bool isLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool isHex(char c) { return isDigit(c) || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F'); }

/// The run without the label that it may begin with, and without what joins it to others.
Base::Range withoutLabel(std::string_view text, Base::Range run) {
  size_t to = run.to;
  while (to > run.from && text[to - 1] == '=') to--;  // a key in Base64 may end so
  if (size_t label = text.substr(run.from, to - run.from).rfind('='); label != std::string_view::npos) {
    run.from += label + 1;
  }
  auto joins = [](char c) { return !isDigit(c) && !isLetter(c) && c != '='; };
  while (run.from < run.to && joins(text[run.from])) run.from++;
  while (run.to > run.from && joins(text[run.to - 1])) run.to--;
  return run;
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
    from = to + 1;
  }
  return std::ranges::count(run, '/') * 10 > static_cast<std::ptrdiff_t>(run.size());
}

/// One line of a file in Base64 among others: a certificate, an attachment.
bool isLineOfData(std::string_view text, Base::Range piece) {
  auto isFull = [&](size_t from, size_t to) {
    return to >= from + piece.size() / 2 && to - from >= 20 &&
           std::all_of(text.begin() + static_cast<std::ptrdiff_t>(from), text.begin() + static_cast<std::ptrdiff_t>(to),
                       [](char c) { return inRun[static_cast<unsigned char>(c)]; });
  };
  if (piece.size() < 56) return false;
  if (piece.from >= 2 && text[piece.from - 1] == '\n') {
    size_t to = piece.from - 1;
    if (text[to - 1] == '\r') to--;
    const size_t line = text.substr(0, to).rfind('\n');
    if (isFull(line == std::string_view::npos ? 0 : line + 1, to)) return true;
  }
  size_t next = piece.to;
  if (next < text.size() && text[next] == '\r') next++;
  if (next >= text.size() || text[next] != '\n') return false;
  return isFull(next + 1, std::min(text.find_first_of("\r\n", next + 1), text.size()));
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
  const Base::Range piece = withoutLabel(text, run);
  if (!isPath(text, piece)) return judge(text, piece, false, into);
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
  const bool isSum = std::ranges::all_of(run, [](char c) { return isHex(c) || c == '-'; });
  if (digits < 2 || letters < (isSum ? 2 : run.size() / 3)) return;

  const bool readsAsWords = SecretWords::wordShare(run) >= wordShare;
  const std::string_view before =
      text.substr(piece.from - std::min(piece.from, nearChars), std::min(piece.from, nearChars));
  const bool isLabelled = SecretWords::isSecretLabel(labelBefore(text, piece.from));
  const bool isNear = isLabelled || SecretWords::nameSecret(before);
  if (level == SecretLevel::loose && !isNear && !keyPage) return;
  if (level != SecretLevel::strict && !keyPage) {
    if (readsAsWords) return;
    // What is a sum, an address, a public key or a file by its looks needs a label that says otherwise.
    const std::string_view justBefore = before.substr(before.size() - std::min<size_t>(before.size(), 24));
    const bool isData = isSum || isInPath || run.starts_with("AAAA") || isLineOfData(text, piece) ||
                        (piece.to < text.size() && text[piece.to] == '@') || SecretWords::nameDigest(justBefore) ||
                        justBefore.ends_with("h1:");
    if (isData && !isLabelled) return;
  }
  const int signs = !readsAsWords + isNear;
  into.push_back({piece, keyPage ? SecretWhy::keyPage : signs >= 2 ? SecretWhy::key : SecretWhy::likely});
}

}  // namespace PlimCore
