#include "PlimCore/Secrets/Passwords.h"

#include <algorithm>
#include <array>
#include <string>

#include "Base/Text/ASCII.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimCore/Secrets/Beginnings.h"
#include "PlimCore/Secrets/KeyRule.h"
#include "PlimCore/Secrets/PasswordValues.h"
#include "PlimCore/Secrets/SecretWords.h"

namespace PlimCore::Passwords {
namespace {

using namespace Base::ASCII;
using PasswordValues::mayBeKey, PasswordValues::mayBePassword, PasswordValues::Stands;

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

// The words that announce one.

enum class Says {
  password,
  key,
  bearer,
  basic,
  login,  ///< "auth": "<a name and a password in Base64>"
  curl,
  sshpass,
  mysql,
  fed,  ///< the command reads the password from the one before it: echo x | sudo -S
  hook  ///< an address that anybody may send to who knows it
};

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
    {"auth\"", Says::login, 4},   {"auth=", Says::login, 4},    {"auth:", Says::login, 4},
    {"sudo -s", Says::fed},       {"-stdin", Says::fed},        {"cryptsetup", Says::fed},
    {"chpasswd", Says::fed},      {"hook", Says::hook},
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

/// The "&" there is a part of a value: neither a shell's, nor does the next "name=" or "&amp;" begin with it.
bool isSignAt(std::string_view text, size_t at) {
  size_t to = at + 1;
  while (to < text.size() &&
         (isLetter(text[to]) || isDigit(text[to]) || std::string_view("_.-%[]").find(text[to]) != none))
    to++;
  return to > at + 1 && (to == text.size() || (text[to] != '=' && text[to] != ';'));
}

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
  auto isEnd = [&](const char& c) {
    if (c == '&') return !isSignAt(text, static_cast<size_t>(&c - text.data()));
    // A Korean ending is no part of a password in Latin letters.
    return isSpace(c) || std::string_view("\"'`<;,|").find(c) != none ||
           (isPlain && static_cast<unsigned char>(c) >= 128);
  };
  size_t to = at;
  while (to < std::min(text.size(), at + longestValue) && !isEnd(text[to])) to++;
  // The end of a sentence.
  while (stands == Stands::inText && to > at && std::string_view(".)").find(text[to - 1]) != none) to--;
  // A Korean word in a sentence is none.
  const std::string_view rest = text.substr(to, 40);
  if (!isPlain && stands == Stands::inText && !Base::trimmedBlanks(rest.substr(0, rest.find('\n'))).empty()) return {};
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
  const std::string_view start = Base::ASCII::before(text, word.from, 60);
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
  std::string_view start = Base::ASCII::before(text, label, 40);
  if (const size_t begin = start.rfind('\n'); begin != none) {
    start.remove_prefix(begin + 1);
  } else if (label > 40) {
    return false;
  }
  start = Base::trimmedBlanks(start);
  return start.empty() || start == "export" || start == "-";
}

/// As .netrc has it: "machine HOST login NAME password VALUE", on one line or with a part on each. A sentence may speak
/// of a login and a password too.
bool isInNetrc(std::string_view text, size_t word) {
  const std::string_view start = Base::ASCII::before(text, word, 200);
  const std::vector<std::string_view> parts = Base::words(start);
  const size_t count = parts.size();
  if (count < 2 || parts[count - 2] != "login") return false;
  const size_t line = start.rfind('\n');
  const bool isFirst = line != none && Base::trimmedBlanks(start.substr(line + 1)).empty();
  return isFirst || (count > 2 && parts[count - 3] == "default") || (count > 3 && parts[count - 4] == "machine");
}

/// What the label with that word is set to: `password=x`, `"password": "x"`, `--password x`, `password is x`.
Value valueOf(std::string_view text, Base::Range word) {
  const Label label = labelAt(text, word);
  size_t at = label.end;
  while (at < text.size() && std::string_view("\"'\\]").find(text[at]) != none) at++;
  const size_t gap = blanksEnd(text, at);
  const std::string_view rest = text.substr(gap);
  const bool compares = rest.starts_with("==") || rest.starts_with("=~");
  if (compares && !(label.isVariable && gap == label.end && isSettingLine(text, word.from, gap + 1))) return {};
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
  const bool isArgument = label.isOption || isInNetrc(text, word.from);
  const bool isTold = isArgument || label.isKorean || Base::ASCII::before(text, word.from, 60).find("login ") != none;
  return isTold ? valueAt(text, gap, isArgument ? Stands::asArgument : Stands::inText) : Value();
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

void addPassword(std::string_view text, const Value& value, SecretFinds& into) {
  if (mayBePassword(value.range.of(text), value.stands)) into.push_back({value.range, SecretWhy::password});
}
void addArgument(std::string_view text, Base::Range range, SecretFinds& into) {
  addPassword(text, {range, Stands::asArgument}, into);
}
void addKey(std::string_view text, const Value& value, SecretFinds& into) {
  if (mayBeKey(value.range.of(text), value.stands)) into.push_back({value.range, SecretWhy::key});
}

/// A name and a password with a colon between, in Base64.
void addLogin(std::string_view text, Base::Range login, SecretFinds& into) {
  const std::optional<std::string> plain = Base::fromBase64(login.of(text));
  if (plain && plain->find(':') != none && Base::isValidUTF8(*plain)) into.push_back({login, SecretWhy::password});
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
  if (says == Says::key && SecretWords::isIDLabel(labelBefore(text, value.range.from))) return;
  if (says == Says::key) return addKey(text, value, into);
  says == Says::login ? addLogin(text, value.range, into) : addPassword(text, value, into);
}

/// The last argument of `echo` or `printf`, which the next command reads: echo x | next
Base::Range fedBy(std::string_view text, size_t at) {
  const std::string_view line = Base::ASCII::before(text, at, 300);
  std::string_view start = line.substr(line.rfind('\n') + 1);  // all where there is none
  const size_t pipe = start.rfind('|');
  start = Base::trimmedBlanks(start.substr(0, pipe == none ? 0 : pipe));
  if (start.empty()) return {};
  const bool isQuoted = isQuote(start.back());
  const size_t to = static_cast<size_t>(start.data() - text.data()) + start.size() - isQuoted;
  const size_t open = isQuoted ? start.rfind(start.back(), start.size() - 2) : start.find_last_of(" \t");
  if (open == none) return {};
  const std::string_view command = start.substr(0, open);
  const std::string_view own = command.substr(command.find_last_of(";&|") + 1);
  if (own.find("echo") == none && own.find("printf") == none) return {};
  return {to - (start.size() - isQuoted - open - 1), to};
}

/// The parts of an address behind that word that belong to no name: https://example.com/hooks/<key>
void inHook(std::string_view text, size_t word, size_t end, SecretFinds& into) {
  constexpr size_t fewest = 20;
  const std::string_view start = Base::ASCII::before(text, word, 200);
  if (start.substr(start.find_last_of(" \t\n\"'") + 1).find("://") == none) return;
  std::string_view path = text.substr(end, longestValue);
  path = path.substr(0, path.find_first_of(" \t\r\n\"'`<>)?#"));
  for (size_t from = path.find('/'); from < path.size();) {
    const size_t to = std::min(path.find('/', from + 1), path.size());
    const std::string_view part = path.substr(from + 1, to - from - 1);
    if (part.size() >= fewest && mayBeKey(part, Stands::asArgument)) {
      into.push_back({{end + from + 1, end + to}, SecretWhy::key});
    }
    from = to;
  }
}

void behind(std::string_view text, const Word& word, size_t at, SecretFinds& into) {
  const size_t end = at + word.text.size();
  switch (word.says) {
    case Says::password:
    case Says::key:
    case Says::login:
      return behindLabel(text, {at, at + word.label}, word.says, into);
    case Says::bearer:
      return addKey(text, valueAt(text, end, Stands::inText), into);
    case Says::basic:
      return addLogin(text, valueAt(text, end, Stands::inText).range, into);
    case Says::curl: {
      for (std::string_view option : {"-u", "--user"}) {
        addArgument(text, behindColon(text, argument(text, end - 1, option, false)), into);
      }
      return;
    }
    case Says::sshpass:
      addArgument(text, argument(text, end - 1, "-p", false), into);
      [[fallthrough]];
    case Says::mysql:
      return addArgument(text, argument(text, end - 1, "-p", true), into);
    case Says::fed: {
      const Base::Range fed = fedBy(text, at);
      return addArgument(text, word.text == "chpasswd" ? behindColon(text, fed) : fed, into);
    }
    case Says::hook:
      return inHook(text, at, end, into);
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
    if (!PasswordValues::standsForOne(password.of(text))) into.push_back({password, SecretWhy::password});
  }
}

/// Lines of a .pgpass file: host:port:database:user:password
void inPasswordFile(std::string_view text, SecretFinds& into) {
  for (size_t at = text.find(':'); at != none; at = text.find('\n', at), at = text.find(':', at)) {
    if (at + 1 == text.size() || !(isDigit(text[at + 1]) || text[at + 1] == '*')) continue;
    const size_t from = text.rfind('\n', at) + 1;  // 0 when there is none
    const std::string_view line = text.substr(from, std::min(text.find('\n', at), text.size()) - from);
    if (line.size() > longestValue || std::ranges::any_of(line, isSpace)) continue;
    const std::vector<std::string_view> fields = Base::split(line, ':', true);
    if (fields.size() != 5) continue;
    const bool isSure = fields[1] == "*" || fields[1] == "5432";
    if (!isSure && (fields[1].size() < 4 || !std::ranges::all_of(fields[1], isDigit))) continue;
    const Base::Range password{from + line.size() - fields[4].size(), from + line.size()};
    addPassword(text, {password, isSure ? Stands::asArgument : Stands::inText}, into);
  }
}

}  // namespace

void find(std::string_view text, SecretFinds& into) {
  inAddresses(text, into);
  inPasswordFile(text, into);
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
