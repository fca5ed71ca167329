#include "PlimCore/Secrets/Passwords.h"

#include <algorithm>
#include <array>
#include <string>

#include "Base/Text/Coding.h"
#include "PlimCore/Secrets/Beginnings.h"
#include "PlimCore/Secrets/SecretWords.h"

namespace PlimCore::Passwords {
namespace {

constexpr auto none = std::string_view::npos;

bool isDigit(char c) { return c >= '0' && c <= '9'; }
bool isLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool isBlank(char c) { return c == ' ' || c == '\t'; }
bool isSpace(char c) { return isBlank(c) || c == '\n' || c == '\r'; }
char lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }

std::string lower(std::string_view text) {
  std::string out(text);
  std::ranges::transform(out, out.begin(), [](char c) { return lower(c); });
  return out;
}

bool startsLoosely(std::string_view text, std::string_view word) {
  return text.size() >= word.size() &&
         std::equal(word.begin(), word.end(), text.begin(), [](char a, char b) { return a == lower(b); });
}

size_t blanksEnd(std::string_view text, size_t at, size_t most = 8) {
  const size_t end = std::min(text.size(), at + most);
  while (at < end && isBlank(text[at])) at++;
  return at;
}

// What may be a password, and what merely stands in its place.

/// A word that stands for the password in an explanation, or says something about it.
bool standsFor(std::string_view value) {
  static constexpr std::string_view words[] = {
      "null",     "none",    "nil",      "true",   "false",    "undefined", "string",  "text",     "optional",
      "required", "hidden",  "redacted", "masked", "changeme", "change_me", "example", "yourpass", "empty",
      "prompt",   "bearer",  "basic",    "reset",  "forgot",   "invalid",   "missing", "expired",  "wrong",
      "disabled", "enabled", "object",   "number", "boolean",  "default",   "unknown", "current",  "readonly"};
  const std::string folded = lower(value);
  if (std::ranges::none_of(value, isDigit) && SecretWords::nameSecret(folded)) return true;  // "your-password"
  if (std::ranges::any_of(words, [&](std::string_view word) { return folded == word; })) return true;
  return std::ranges::all_of(value, [&](char c) { return c == value.front() || c == '.'; });  // "****"
}

/// A name or a call in a program: `config.password2`, `getpass()`.
bool isExpression(std::string_view value) {
  if (value.find_first_of("([{") != none) return true;
  const size_t point = value.find('.');
  return point != none && point + 1 < value.size() && isLetter(value[0]) && isLetter(value[point + 1]) &&
         std::ranges::all_of(value, [](char c) { return isLetter(c) || isDigit(c) || c == '_' || c == '.'; });
}

bool isDateOrNumber(std::string_view value) {
  return std::ranges::all_of(value, [](char c) { return isDigit(c) || std::string_view("-:.,/TZ+").find(c) != none; });
}

bool mayBePassword(std::string_view value, bool isSure) {
  if (value.size() < 4 || value.size() > 128 || std::string_view("$<%{[(/").find(value[0]) != none) return false;
  if (standsFor(value) || isExpression(value)) return false;
  if (std::ranges::none_of(value, [](char c) { return isLetter(c) || isDigit(c); })) return false;
  if (isSure) return true;
  const bool hasLetter = std::ranges::any_of(value, isLetter), hasDigit = std::ranges::any_of(value, isDigit);
  const bool hasSign = value.find_first_of("!@#$%^&*+=?~") != none;
  return value.size() >= 6 && hasLetter && (hasDigit || hasSign) && !isDateOrNumber(value);
}

/// A key that is too short to be told by its own form.
bool mayBeKey(std::string_view value) {
  const auto digits = std::ranges::count_if(value, isDigit);
  return value.size() >= 12 && value.size() <= 512 && digits >= 2 && !isDateOrNumber(value) && !standsFor(value) &&
         !isExpression(value) && value.find('/') == none && SecretWords::wordShare(value) < 0.7 &&
         std::ranges::all_of(value, [](char c) { return c > ' ' && c < 127; });
}

// The words that announce one.

enum class Says { password, key, bearer, basic, curl, sshpass, mysql };

struct Word {
  std::string_view text;  ///< in lower case, four bytes at least
  Says says;
};

constexpr auto words = std::to_array<Word>({
    {"password", Says::password}, {"passwd", Says::password},  {"passphrase", Says::password},
    {"passcode", Says::password}, {"pass", Says::password},    {"pwd=", Says::password},
    {"pwd:", Says::password},     {"pwd\"", Says::password},   {"비밀번호", Says::password},
    {"비번", Says::password},     {"암호", Says::password},    {"패스워드", Says::password},
    {"token", Says::key},         {"secret", Says::key},       {"_key", Says::key},
    {"-key", Says::key},          {"ikey", Says::key},         {"i key", Says::key},
    {"토큰", Says::key},          {"bearer ", Says::bearer},   {"basic ", Says::basic},
    {"curl ", Says::curl},        {"sshpass ", Says::sshpass}, {"mysql", Says::mysql},
});

constexpr Beginnings beginnings = [] {
  Beginnings all(0, true);
  for (const Word& word : words) all.add(word.text);
  return all;
}();

// What stands behind the word.

/// A value with how it is set off from the rest.
struct Value {
  Base::Range range;
  bool isSure = false;  ///< it is quoted or an argument, so that any text may be one
};

/// The quotes or the blank around a value that begins there.
Value valueAt(std::string_view text, size_t at, bool isSure) {
  while (at < text.size() && text[at] == '\\') at++;
  if (at < text.size() && (text[at] == '"' || text[at] == '\'' || text[at] == '`')) {
    const size_t to = text.find_first_of(std::string{text[at], '\n'}, at + 1);
    if (to == none || text[to] == '\n') return {{at, at}, false};
    const size_t end = text[to - 1] == '\\' ? to - 1 : to;
    const Base::Range range{at + 1, std::max(end, at + 1)};
    const bool hasBlank = std::ranges::any_of(range.of(text), isSpace);
    return {hasBlank ? Base::Range{at, at} : range, true};
  }
  size_t to = at;
  while (to < text.size() && !isSpace(text[to]) && std::string_view("\"'`<;,&|").find(text[to]) == none) to++;
  while (to > at && std::string_view(".)").find(text[to - 1]) != none) to--;  // the end of a sentence
  return {{at, to}, isSure};
}

/// What a label is set to: `password=x`, `"password": "x"`, `--password x`, `password is x`. Empty when nothing.
Value valueOf(std::string_view text, size_t word, size_t at) {
  const bool isOption = word >= 2 && text[word - 1] == '-' && (text[word - 2] == '-' || isBlank(text[word - 2]));
  // The label may go on: PASSWORD_PROD, password2.
  const size_t label = at;
  while (at < text.size() &&
         (isDigit(text[at]) || text[at] == '_' || (at > label && text[at] >= 'A' && text[at] <= 'Z'))) {
    at++;
  }
  while (at < text.size() && std::string_view("\"'\\]").find(text[at]) != none) at++;
  const size_t gap = blanksEnd(text, at);
  std::string_view rest = text.substr(gap);
  if (rest.starts_with("==") || rest.starts_with("=~")) return {};
  for (std::string_view sign : {":=", "=>", "=", ":"}) {
    if (!rest.starts_with(sign)) continue;
    const size_t from = gap + sign.size(), value = blanksEnd(text, from);
    return valueAt(text, value, sign == "=" && gap == at && value == from);
  }
  if (rest.starts_with(">") && gap == at) return valueAt(text, gap + 1, true);
  for (std::string_view verb : {"is ", "는 ", "은 ", "가 "}) {
    if (rest.starts_with(verb)) return valueAt(text, blanksEnd(text, gap + verb.size()), false);
  }
  const bool isNetrc =
      gap > at && text.substr(word - std::min<size_t>(word, 60), std::min<size_t>(word, 60)).find("login ") != none;
  if (gap > at && (isOption || isNetrc)) return valueAt(text, gap, true);
  return {};
}

/// The argument of an option in the rest of a command: `-u x`, or with `mayTouch` `-px`.
Base::Range argument(std::string_view text, size_t from, std::string_view option, bool mayTouch) {
  const std::string_view rest = text.substr(from, 400);
  const std::string_view command = rest.substr(0, rest.find_first_of("\n|;"));
  for (size_t at = command.find(option, 1); at != none; at = command.find(option, at + 1)) {
    const size_t end = from + at + option.size(), value = blanksEnd(text, end);
    if (isBlank(command[at - 1]) && (value == end) == mayTouch) return valueAt(text, value, true).range;
  }
  return {};
}

void add(std::string_view text, Base::Range range, SecretWhy why, SecretFinds& into) {
  if (why == SecretWhy::password ? mayBePassword(range.of(text), true) : mayBeKey(range.of(text))) {
    into.push_back({range, why});
  }
}

/// The part behind the colon of "name:password".
Base::Range behindColon(std::string_view text, Base::Range login) {
  const size_t colon = login.of(text).find(':');
  return colon == none ? Base::Range{} : Base::Range{login.from + colon + 1, login.to};
}

void behind(std::string_view text, const Word& word, size_t at, SecretFinds& into) {
  const size_t end = at + word.text.size();
  switch (word.says) {
    case Says::password:
    case Says::key: {
      if (end < text.size() && text[end] >= 'a' && text[end] <= 'z') return;  // "tokens", "passing"
      const bool holdsSign = word.text.back() == '=' || word.text.back() == ':' || word.text.back() == '"';
      const Value value = valueOf(text, at, holdsSign ? end - 1 : end);
      const std::string_view its = value.range.of(text);
      if (word.says == Says::password && mayBePassword(its, value.isSure)) {
        into.push_back({value.range, SecretWhy::password});
      } else if (word.says == Says::key) {
        add(text, value.range, SecretWhy::key, into);
      }
      return;
    }
    case Says::bearer:
      return add(text, valueAt(text, end, false).range, SecretWhy::key, into);
    case Says::basic: {
      const Base::Range login = valueAt(text, end, false).range;
      std::optional<std::string> plain = Base::fromBase64(login.of(text));
      if (plain && plain->find(':') != none) into.push_back({login, SecretWhy::password});
      return;
    }
    case Says::curl: {
      for (std::string_view option : {"-u", "--user"}) {
        add(text, behindColon(text, argument(text, end - 1, option, false)), SecretWhy::password, into);
      }
      return;
    }
    case Says::sshpass:
      add(text, argument(text, end - 1, "-p", false), SecretWhy::password, into);
      [[fallthrough]];
    case Says::mysql:
      return add(text, argument(text, end - 1, "-p", true), SecretWhy::password, into);
  }
}

/// `scheme://user:password@host`
void inAddresses(std::string_view text, SecretFinds& into) {
  for (size_t at = text.find('@'); at != none; at = text.find('@', at + 1)) {
    const size_t reach = at - std::min<size_t>(at, 256);
    size_t from = at;
    while (from > reach && !isSpace(text[from - 1]) && text[from - 1] != '/' && text[from - 1] != '"') from--;
    if (from < 3 || text.substr(from - 3, 3) != "://") continue;
    const Base::Range password = behindColon(text, {from, at});
    const std::string_view its = password.of(text);
    if (!its.empty() && std::string_view("$<%{[(").find(its[0]) == none && !standsFor(its)) {
      into.push_back({password, SecretWhy::password});
    }
  }
}

}  // namespace

void find(std::string_view text, SecretFinds& into) {
  inAddresses(text, into);
  for (size_t at = beginnings.next(text, 0); at < text.size(); at = beginnings.next(text, at)) {
    const std::string_view here = text.substr(at);
    auto word = std::ranges::find_if(words, [&](const Word& each) { return startsLoosely(here, each.text); });
    if (word == words.end()) {
      at++;
      continue;
    }
    behind(text, *word, at, into);
    at += word->text.size();
  }
}

}  // namespace PlimCore::Passwords
