#include "PlimCore/Secrets/ShellValues.h"

#include <algorithm>
#include <deque>
#include <vector>

#include "PlimCore/Secrets/SecretErrors.h"

namespace PlimCore {
namespace {

/// Follows the quotes of a shell command, as far as it takes to know what they are at a place.
class Quotes {
 public:
  explicit Quotes(std::string_view command) : command_(command) {}

  /// How a variable has to be written there so that its value becomes part of the word, whatever is in it.
  std::string written(size_t at, const std::string& variable, const SecretRef& ref) {
    while (at_ < at) step();
    const std::string plain = "${" + variable + "}";
    if (inHere_) {
      if (here_.front().isQuoted) {
        throw SecretRefused(ref, ref.description() +
                                     " stands in a here-document with a quoted end mark, where the shell puts no value "
                                     "in; take the quotes off the end mark");
      }
      return plain;
    }
    switch (quote()) {
      case '"':
        return plain;
      case '\'':
        return "'\"" + plain + "\"'";
      case '$':  // $'...'
        return "'\"" + plain + "\"$'";
      default:
        return "\"" + plain + "\"";
    }
  }

 private:
  struct Here {
    std::string end;
    bool isQuoted = false;
    bool isIndented = false;
  };

  char quote() const { return open_.empty() ? ' ' : open_.back(); }
  bool isAt(std::string_view text) const { return command_.substr(at_).starts_with(text); }

  void step() {
    if (inHere_) return stepHere();
    const char c = command_[at_];
    const char in = quote();
    if (c == '\\' && in != '\'') {
      at_ = std::min(at_ + 2, command_.size());
    } else if (in == '\'' || in == '$') {
      if (c == '\'') open_.pop_back();
      at_++;
    } else if (isAt("$((")) {
      open('=', 3);
    } else if (isAt("$(")) {
      open('(', 2);
    } else if (c == '"' || c == '`') {
      in == c ? close(1) : open(c, 1);
    } else if (in == '"') {
      at_++;
    } else if (isAt("$'")) {
      open('$', 2);
    } else if (c == '\'') {
      open(c, 1);
    } else if (in == '=' || in == '+') {
      stepSum();
    } else {
      stepCommand();
    }
  }

  void open(char what, size_t length) {
    open_.push_back(what);
    at_ += length;
  }
  void close(size_t length) {
    open_.pop_back();
    at_ += length;
  }

  /// In $((...)), where "<<" and "#" are signs of numbers.
  void stepSum() {
    if (isAt("(")) return open('+', 1);
    if (isAt(")") && quote() == '+') return close(1);
    isAt("))") ? close(2) : void(at_++);
  }

  void stepCommand() {
    if (isAt("((")) return open('=', 2);
    if (isAt("(")) return open('(', 1);
    if (isAt(")") && quote() == '(') return close(1);
    if (isAt("<<") && !isAt("<<<")) return openHere();
    if (isAt("#") && isWordBegin()) {  // quotes in a comment mean nothing
      at_ = std::min(command_.find('\n', at_), command_.size());
      return;
    }
    inHere_ = isAt("\n") && !here_.empty();
    at_++;
  }
  bool isWordBegin() const {
    return at_ == 0 || std::string_view(" \t\n;&|()").find(command_[at_ - 1]) != std::string_view::npos;
  }

  void openHere() {
    Here here;
    at_ += 2;
    if (isAt("-")) here.isIndented = true, at_++;
    while (isAt(" ") || isAt("\t")) at_++;
    for (; at_ < command_.size() && std::string_view(" \t\n;&|<>()").find(command_[at_]) == std::string_view::npos;
         at_++) {
      const char c = command_[at_];
      if (c == '"' || c == '\'' || c == '\\') {
        here.isQuoted = true;
      } else {
        here.end += c;
      }
    }
    here_.push_back(std::move(here));
  }

  void stepHere() {
    const size_t end = std::min(command_.find('\n', at_), command_.size());
    std::string_view line = command_.substr(at_, end - at_);
    if (here_.front().isIndented) line.remove_prefix(std::min(line.find_first_not_of('\t'), line.size()));
    if (isLineBegin() && line == here_.front().end) {
      here_.pop_front();
      inHere_ = !here_.empty();
      at_ = std::min(end + 1, command_.size());
    } else {
      at_++;
    }
  }
  bool isLineBegin() const { return at_ == 0 || command_[at_ - 1] == '\n'; }

  const std::string_view command_;
  size_t at_ = 0;
  std::vector<char> open_;  // quotes, "(" of commands, "=" and "+" of sums with their brackets; outermost first
  std::deque<Here> here_;   // here-documents that wait for their lines, or have them now
  bool inHere_ = false;
};

}  // namespace

Resolved withShellValues(const std::string& command, const std::function<std::string(const SecretRef&)>& value) {
  Resolved resolved{{Action::Shell{}}, {}};
  std::string text;
  std::vector<SecretRef> put;
  Quotes quotes(command);
  size_t from = 0;
  for (const auto& [range, ref] : SecretRef::all(command)) {
    auto known = std::ranges::find(put, ref);
    const std::string variable = std::string(shellValueName) + std::to_string(known - put.begin() + 1);
    text += command.substr(from, range.from - from) + quotes.written(range.from, variable, ref);
    if (known == put.end()) {
      resolved.environment[variable] = value(ref);
      put.push_back(ref);
    }
    from = range.to;
  }
  resolved.action.value = Action::Shell{text + command.substr(from)};
  return resolved;
}

}  // namespace PlimCore
