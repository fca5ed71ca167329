#include "PlimCore/Shell/ShellHead.h"

#include <algorithm>
#include <vector>

#include "Base/Text/Text.h"
#include "PlimCore/Shell/ShellSettings.h"

namespace PlimCore::ShellHead {
namespace {

constexpr std::string_view hidden = "…";
constexpr std::string_view shells[] = {"bash", "sh", "zsh", "dash"};

struct Token {
  std::string text;     ///< without its quotes
  bool quoted = false;  ///< in part or whole
  bool stop = false;    ///< no word: the first command ends here
};

bool isASCIILetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

/// Whether the text is made of ASCII letters, digits and those signs.
bool isPlain(std::string_view text, std::string_view signs) {
  return std::ranges::all_of(text, [&](char c) {
    return isASCIILetter(c) || (c >= '0' && c <= '9') || signs.find(c) != std::string_view::npos;
  });
}

std::vector<Token> tokensOf(std::string_view command) {
  std::vector<Token> tokens;
  std::optional<Token> word;
  char quote = 0;
  auto finish = [&] {
    if (word) tokens.push_back(std::move(*word));
    word.reset();
  };
  for (char c : command) {
    if (quote && c == quote) {
      quote = 0;
    } else if (quote) {
      word->text += c;
    } else if (c == '\'' || c == '"') {
      quote = c;
      if (!word) word.emplace();
      word->quoted = true;
    } else if (ShellAccess::joiners.find(c) != std::string_view::npos) {
      finish();
      tokens.push_back({.stop = true});
      return tokens;
    } else if (c == ' ' || c == '\t') {
      finish();
    } else {
      if (!word) word.emplace();
      word->text += c;
    }
  }
  if (quote) word = Token{.stop = true};
  finish();
  return tokens;
}

bool isAssignment(std::string_view text) {
  size_t equals = text.find('=');
  return equals != std::string_view::npos && equals > 0 && isPlain(text.substr(0, equals), "_");
}

/// A flag such as "-c" or "-lc", behind which a shell takes its script.
bool isCommandFlag(std::string_view text) {
  return text.starts_with('-') && text.size() <= 4 && std::ranges::all_of(text.substr(1), isASCIILetter) &&
         text.find('c') != std::string_view::npos;
}

bool isOptionName(std::string_view text) { return text.size() <= 24 && isPlain(text, "_-"); }

/// A word's name, without the folders before it, or the sign for a hidden one.
std::string nameOf(std::string_view text, bool program, const CorePolicy& policy) {
  auto longest = static_cast<size_t>(program ? policy.shellHeadFirstChars : 4 * policy.shellHeadWordChars);
  if (text.size() > longest || !isPlain(text, "_.-/~")) return std::string(hidden);
  std::vector<std::string_view> pieces = Base::split(text, '/');
  if (pieces.empty()) return std::string(hidden);
  std::string_view name = pieces.back();
  bool hasDigit = name.find_first_of("0123456789") != std::string_view::npos;
  bool tooLong = name.size() > static_cast<size_t>(policy.shellHeadWordChars) || (name.size() > 15 && hasDigit);
  return std::string(tooLong ? hidden : name);
}

/// Names the words behind the program one by one; the word behind a flag may be its value.
class Naming {
 public:
  explicit Naming(const CorePolicy& policy) : policy_(policy) {}

  std::string operator()(const Token& token) {
    bool value = std::exchange(valuePending_, false);
    if (token.quoted) return std::string(hidden);
    if (token.text.starts_with('-') && token.text.size() > 1) return flag(token.text);
    return value ? std::string(hidden) : nameOf(token.text, false, policy_);
  }

 private:
  std::string flag(std::string_view text) {
    std::string_view name = text.substr(0, text.find('='));
    if (!isOptionName(name)) return std::string(hidden);
    valuePending_ = name.size() == text.size();
    return std::string(name);
  }

  const CorePolicy& policy_;
  bool valuePending_ = false;
};

std::optional<std::string> render(std::vector<Token> tokens, const CorePolicy& policy, bool shell) {
  auto program = std::ranges::find_if(
      tokens, [](const Token& each) { return each.quoted || each.stop || !isAssignment(each.text); });
  if (program == tokens.end() || program->quoted || program->stop || program->text.starts_with('-')) return {};
  std::string name = nameOf(program->text, true, policy);
  if (name == hidden) return {};
  tokens.erase(tokens.begin(), program + 1);

  bool script = tokens.size() > 1 && !tokens[0].quoted && isCommandFlag(tokens[0].text) && tokens[1].quoted;
  if (shell && script && std::ranges::find(shells, name) != std::end(shells)) {
    std::optional<std::string> inner = render(tokensOf(tokens[1].text), policy, false);
    return name + " " + tokens[0].text + " " + inner.value_or(std::string(hidden));
  }

  std::vector<std::string> head = {name};
  Naming named(policy);
  for (const Token& each : tokens) {
    if (each.stop || head.size() >= static_cast<size_t>(policy.shellHeadWords)) break;
    std::string word = named(each);
    if (word != hidden || head.back() != hidden) head.push_back(std::move(word));
  }
  return Base::joined(head, " ");
}

}  // namespace

std::optional<std::string> of(std::string_view command, const CorePolicy& policy) {
  return render(tokensOf(command), policy, true);
}

}  // namespace PlimCore::ShellHead
