#include "PlimCore/Secrets/Passwords.h"

#include <algorithm>
#include <array>
#include <string>

#include "Base/Text/ASCII.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimCore/Secrets/Beginnings.h"
#include "PlimCore/Secrets/SecretWords.h"

namespace PlimCore::Passwords {
namespace {

using namespace Base::ASCII;

constexpr auto none = std::string_view::npos;

/// In bytes, for values behind a label.
constexpr size_t longestValue = 1024;

bool startsLoosely(std::string_view text, std::string_view word) {
  return text.size() >= word.size() &&
         std::equal(word.begin(), word.end(), text.begin(), [](char a, char b) { return a == lower(b); });
}

size_t blanksEnd(std::string_view text, size_t at, size_t most = 24) {
  const size_t end = std::min(text.size(), at + most);
  while (at < end && isBlank(text[at])) at++;
  return at;
}

// What may be a password, and what merely stands in its place.

/// A word that stands for the password in an explanation, or says something about it.
bool standsFor(std::string_view value) {
  static constexpr std::string_view words[] = {
      "null",     "none",     "nil",     "true",     "false",   "undefined", "string",    "text",
      "optional", "required", "hidden",  "redacted", "masked",  "changeme",  "change_me", "example",
      "yourpass", "empty",    "prompt",  "bearer",   "basic",   "reset",     "forgot",    "invalid",
      "missing",  "expired",  "wrong",   "pass",     "foo",     "bar",       "disabled",  "enabled",
      "object",   "number",   "boolean", "default",  "unknown", "current",   "readonly"};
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

/// Where a value stands, which says what else it might be.
enum class Stands {
  inText,     ///< a word of a letter, or a name of a program
  asArgument  ///< quoted, or set apart by the shell: whatever it is, it is the value
};

bool mayBePassword(std::string_view value, Stands stands) {
  if (value.size() < 4 || value.size() > 128 || std::string_view("$<%{[(/").find(value[0]) != none) return false;
  if (std::ranges::none_of(value, [](char c) { return isLetter(c) || isDigit(c); }) || standsFor(value)) return false;
  if (stands == Stands::asArgument) return true;
  const bool hasLetter = std::ranges::any_of(value, isLetter), hasDigit = std::ranges::any_of(value, isDigit);
  const bool hasSign = value.find_first_of("!@#$%^&*+=?~") != none;
  return value.size() >= 6 && hasLetter && (hasDigit || hasSign) && !isDateOrNumber(value) && !isExpression(value);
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
  size_t label = text.size();  ///< so much of it is a label; what follows only tells it from others
};

constexpr auto words = std::to_array<Word>({
    {"password", Says::password}, {"passwd", Says::password},   {"passphrase", Says::password},
    {"passcode", Says::password}, {"pass", Says::password},     {"pwd=", Says::password, 3},
    {"pwd:", Says::password, 3},  {"pwd\"", Says::password, 3}, {"pw: ", Says::password, 2},
    {"pw is", Says::password, 2}, {"psk=", Says::password, 3},  {"비밀번호", Says::password},
    {"비번", Says::password},     {"암호", Says::password},     {"패스워드", Says::password},
    {"token", Says::key},         {"secret", Says::key},        {"_key", Says::key},
    {"-key", Says::key},          {"ikey", Says::key},          {"i key", Says::key},
    {"토큰", Says::key},          {"bearer ", Says::bearer},    {"basic ", Says::basic},
    {"curl ", Says::curl},        {"sshpass ", Says::sshpass},  {"mysql", Says::mysql},
});

constexpr Beginnings beginnings = [] {
  Beginnings all(0, true);
  for (const Word& word : words) all.add(word.text);
  return all;
}();

// What stands behind the word.

struct Value {
  Base::Range range;  ///< empty when there is none
  Stands stands = Stands::inText;
};

/// The value that begins there, with or without quotes.
Value valueAt(std::string_view text, size_t at, Stands stands) {
  while (at < text.size() && text[at] == '\\') at++;
  if (at < text.size() && isQuote(text[at])) {
    const std::string_view rest = text.substr(at + 1, longestValue);
    const size_t to = at + 1 + std::min(rest.find_first_of(std::string{text[at], '\n'}), rest.size());
    if (to == text.size() || text[to] != text[at]) return {};
    const Base::Range range{at + 1, text[to - 1] == '\\' ? std::max(to - 1, at + 1) : to};
    return std::ranges::any_of(range.of(text), isSpace) ? Value() : Value{range, Stands::asArgument};
  }
  const bool isPlain = at < text.size() && static_cast<unsigned char>(text[at]) < 128;
  auto isEnd = [&](char c) {
    // A Korean ending is no part of a password in Latin letters.
    return isSpace(c) || std::string_view("\"'`<;,&|").find(c) != none ||
           (isPlain && static_cast<unsigned char>(c) >= 128);
  };
  size_t to = at;
  while (to < std::min(text.size(), at + longestValue) && !isEnd(text[to])) to++;
  while (to > at && std::string_view(".)").find(text[to - 1]) != none) to--;  // the end of a sentence
  return {{at, to}, stands};
}

/// A label that holds one of the words, and what it is.
struct Label {
  size_t end = 0;
  bool isVariable = false;  ///< in capitals: DB_PASSWORD
  bool isOption = false;    ///< --password
  bool isKorean = false;
};

Label labelAt(std::string_view text, Base::Range word) {
  const std::string_view start = before(text, word.from, 60);
  Label label{word.to};
  // It may go on: PASSWORD_PROD, password2.
  while (label.end < text.size() &&
         (isDigit(text[label.end]) || text[label.end] == '_' || (label.end > word.to && isUpper(text[label.end])))) {
    label.end++;
  }
  label.isVariable = isUpper(text[word.to - 1]);
  const std::string_view argument = start.substr(start.find_last_of(" \t\"'") + 1);  // all where there is none
  label.isOption = argument.starts_with('-') && argument.find('=') == none;
  label.isKorean = static_cast<unsigned char>(text[word.from]) >= 128;
  return label;
}

/// The line is nothing but a setting, whose value is the rest of it.
bool isSettingLine(std::string_view text, size_t label, size_t value) {
  const std::string_view rest = text.substr(value, 200);
  const std::string_view line = Base::trimmedBlanks(rest.substr(0, rest.find_first_of("\r\n")));
  if (line.empty() || std::ranges::any_of(line, isSpace) || line.ends_with(',') || line.ends_with(';')) return false;
  auto isName = [](char c) { return isLetter(c) || isDigit(c) || c == '.' || c == '_' || c == '-'; };
  for (size_t most = 60; label > 0 && most > 0 && isName(text[label - 1]); most--) label--;
  std::string_view start = before(text, label, 40);
  if (const size_t begin = start.rfind('\n'); begin != none) {
    start.remove_prefix(begin + 1);
  } else if (label > 40) {
    return false;
  }
  start = Base::trimmedBlanks(start);
  return start.empty() || start == "export" || start == "-";
}

/// What the label with that word is set to: `password=x`, `"password": "x"`, `--password x`, `password is x`.
Value valueOf(std::string_view text, Base::Range word) {
  const Label label = labelAt(text, word);
  size_t at = label.end;
  while (at < text.size() && std::string_view("\"'\\]").find(text[at]) != none) at++;
  const size_t gap = blanksEnd(text, at);
  const std::string_view rest = text.substr(gap);
  if (rest.starts_with("==") || rest.starts_with("=~")) return {};
  for (std::string_view sign : {":=", "=>", "=", ":", ","}) {
    if (!rest.starts_with(sign)) continue;
    // A comma parts the names of a list; only a variable or an option has its value behind one.
    if (sign == "," && (at == label.end || !(label.isVariable || label.isOption))) return {};
    const size_t from = gap + sign.size(), value = blanksEnd(text, from);
    const bool touches = sign == "=" && gap == label.end && value == from;
    const bool isSure =
        (touches && label.isVariable) || ((touches || label.isVariable) && isSettingLine(text, word.from, value));
    return valueAt(text, value, isSure ? Stands::asArgument : Stands::inText);
  }
  if (rest.starts_with(">") && gap == at) {  // <password>x</password>
    const Value value = valueAt(text, gap + 1, Stands::asArgument);
    return text.substr(value.range.to).starts_with("</") ? value : Value();
  }
  for (std::string_view verb : {"is ", "는 ", "은 ", "가 "}) {
    if (rest.starts_with(verb)) return valueAt(text, blanksEnd(text, gap + verb.size()), Stands::inText);
  }
  if (gap == at || rest.starts_with('-')) return {};
  const bool isArgument = label.isOption || before(text, word.from, 60).find("login ") != none;  // as .netrc has it
  return isArgument || label.isKorean ? valueAt(text, gap, isArgument ? Stands::asArgument : Stands::inText) : Value();
}

/// The argument of an option in the rest of a command: `-u x`, or with `mayTouch` `-px`.
Base::Range argument(std::string_view text, size_t from, std::string_view option, bool mayTouch) {
  const std::string_view rest = text.substr(from, 400);
  const std::string_view command = rest.substr(0, rest.find_first_of("\n|;"));
  for (size_t at = command.find(option, 1); at != none; at = command.find(option, at + 1)) {
    const size_t end = from + at + option.size(), value = blanksEnd(text, end);
    if (isBlank(command[at - 1]) && (value == end) == mayTouch) return valueAt(text, value, Stands::asArgument).range;
  }
  return {};
}

void add(std::string_view text, Base::Range range, SecretWhy why, SecretFinds& into) {
  if (why == SecretWhy::password ? mayBePassword(range.of(text), Stands::asArgument) : mayBeKey(range.of(text))) {
    into.push_back({range, why});
  }
}

/// The part behind the colon of "name:password".
Base::Range behindColon(std::string_view text, Base::Range login) {
  const size_t colon = login.of(text).find(':');
  return colon == none ? Base::Range{} : Base::Range{login.from + colon + 1, login.to};
}

/// The word is a part of another: "compass", "tokens".
bool isInWord(std::string_view text, Base::Range word) {
  return (word.to < text.size() && isLower(text[word.to])) ||
         (word.from > 0 && text[word.from] == 'p' && isLower(text[word.from - 1]));
}

void behindLabel(std::string_view text, Base::Range word, Says says, SecretFinds& into) {
  if (isInWord(text, word)) return;
  const Value value = valueOf(text, word);
  if (says == Says::key) {
    add(text, value.range, SecretWhy::key, into);
  } else if (mayBePassword(value.range.of(text), value.stands)) {
    into.push_back({value.range, SecretWhy::password});
  }
}

void behind(std::string_view text, const Word& word, size_t at, SecretFinds& into) {
  const size_t end = at + word.text.size();
  switch (word.says) {
    case Says::password:
    case Says::key:
      return behindLabel(text, {at, at + word.label}, word.says, into);
    case Says::bearer:
      return add(text, valueAt(text, end, Stands::inText).range, SecretWhy::key, into);
    case Says::basic: {
      const Base::Range login = valueAt(text, end, Stands::inText).range;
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
