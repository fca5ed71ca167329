#include "PlimCore/Shell/CommandSteps.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimCore {
namespace {

struct Part {
  std::string_view text;
  std::string_view joiner;  ///< what stands before it: "&&", ";", a line feed, or nothing
};

/// Cuts a command at "&&", ";" and line feeds, where these stand outside quotes, substitutions, comments and
/// references.
class Splitting {
 public:
  explicit Splitting(std::string_view command) : text_(command), refs_(SecretRef::all(command)) {}

  std::vector<Part> run() {
    while (at_ < text_.size()) step();
    end("");
    return std::move(parts_);
  }

 private:
  void step() {
    if (passReference()) return;
    char c = text_[at_];
    if (quote_ == '\'') {
      if (c == '\'') quote_ = 0;
      at_++;
    } else if (c == '\\') {
      at_ += 2;
    } else if (quote_) {
      if (c == quote_) quote_ = 0;
      at_++;
    } else if (c == '\'' || c == '"') {
      quote_ = c;
      at_++;
    } else if (c == '#' && beginsWord()) {
      at_ = std::min(text_.find('\n', at_), text_.size());
    } else if (!passSubstitution()) {
      passSeparator();
    }
  }

  bool passReference() {
    while (nextRef_ < refs_.size() && refs_[nextRef_].first.from < at_) nextRef_++;
    if (nextRef_ == refs_.size() || refs_[nextRef_].first.from != at_) return false;
    at_ = refs_[nextRef_].first.to;
    return true;
  }

  bool beginsWord() const {
    return at_ == 0 || std::string_view(" \t\n\r;&|()").find(text_[at_ - 1]) != std::string_view::npos;
  }

  bool passSubstitution() {
    if (text_.substr(at_).starts_with("$(")) {
      depth_++;
      at_ += 2;
      return true;
    }
    if (depth_ == 0) return false;
    if (text_[at_] == ')') depth_--;
    at_++;
    return true;
  }

  void passSeparator() {
    bool lineFeed = text_[at_] == '\n' && (at_ == 0 || text_[at_ - 1] != '\r');  // CR LF is one character, and none
    if (text_.substr(at_).starts_with("&&")) {
      end(text_.substr(at_, 2));
    } else if (text_[at_] == ';' || lineFeed) {
      end(text_.substr(at_, 1));
    } else {
      at_++;
    }
  }

  void end(std::string_view joiner) {
    size_t to = std::min(at_, text_.size());
    std::string_view part = Base::trimmed(text_.substr(start_, to - start_));
    if (!part.empty()) parts_.push_back({part, joiner_});
    at_ = start_ = to + joiner.size();
    joiner_ = joiner;
  }

  const std::string_view text_;
  const std::vector<std::pair<Base::Range, SecretRef>> refs_;
  size_t nextRef_ = 0;
  size_t at_ = 0;
  size_t start_ = 0;  // of the part under way
  std::string_view joiner_;
  char quote_ = 0;
  int depth_ = 0;
  std::vector<Part> parts_;
};

bool isAssignment(std::string_view word) { return word.find('=') != std::string_view::npos && !word.starts_with('-'); }

std::optional<CommandSteps::Mark> markOf(std::string_view step) {
  using enum CommandSteps::Mark;
  std::vector<std::string_view> words = Base::words(step);
  auto admin = std::ranges::find(words, "sudo") == words.end() ? std::nullopt : std::optional(asAdmin);
  auto program = std::ranges::find_if(
      words, [](std::string_view word) { return word != "sudo" && word != "env" && !isAssignment(word); });
  if (program == words.end()) return admin;
  if (*program == "rm" || *program == "rmdir") return removes;
  auto isDeploy = [](std::string_view word) { return word == "deploy" || word == "publish"; };
  if (std::any_of(program, words.end(), isDeploy)) return deploys;
  if (*program == "git" && program + 1 != words.end() && *(program + 1) == "push") return pushes;
  return admin;
}

/// The folder of a step that does nothing but change into it.
std::optional<std::string> folderOf(std::string_view step) {
  std::vector<std::string_view> words = Base::words(step);
  if (words.size() != 2 || words[0] != "cd" || SecretRef::any(step)) return std::nullopt;
  return std::string(words[1]);
}

std::string shown(const CommandSteps::Step& step) {
  std::string out;
  for (const CommandRun& run : step.runs) {
    const auto* text = std::get_if<std::string>(&run.value);
    out += text ? *text : "•••";
  }
  return out;
}

}  // namespace

std::vector<CommandRun> commandRuns(std::string_view text) {
  std::vector<CommandRun> runs;
  size_t done = 0;
  for (auto& [range, ref] : SecretRef::all(text)) {
    if (range.from > done) runs.push_back({std::string(text.substr(done, range.from - done))});
    runs.push_back({ref});
    done = range.to;
  }
  if (done < text.size()) runs.push_back({std::string(text.substr(done))});
  return runs;
}

CommandSteps CommandSteps::of(std::string_view command) {
  std::vector<Part> parts = Splitting(command).run();
  CommandSteps out;
  out.stopsOnFail = std::ranges::all_of(parts.begin() + !parts.empty(), parts.end(),
                                        [](const Part& part) { return part.joiner == "&&"; });
  if (parts.size() > 1) out.place = folderOf(parts.front().text);
  if (out.place) parts.erase(parts.begin());
  for (const Part& part : parts) out.steps.push_back({commandRuns(part.text), markOf(part.text)});
  return out;
}

std::string CommandSteps::gist(PlimWords::Lang lang) const {
  if (steps.empty()) return {};
  auto marked = std::ranges::find_if(steps, [](const Step& step) { return step.mark.has_value(); });
  std::string text = shown(marked == steps.end() ? steps.back() : *marked);
  if (steps.size() == 1) return text;
  return say(PlimWords::phrase("%@ 외 %@단계", text, steps.size() - 1), lang);
}

std::string name(CommandSteps::Mark mark, PlimWords::Lang lang) {
  using PlimWords::phrase;
  switch (mark) {
    case CommandSteps::Mark::removes:
      return say(phrase("지움"), lang);
    case CommandSteps::Mark::deploys:
      return say(phrase("배포"), lang);
    case CommandSteps::Mark::pushes:
      return say(phrase("푸시"), lang);
    case CommandSteps::Mark::asAdmin:
      return say(phrase("관리자"), lang);
  }
  return {};
}

}  // namespace PlimCore
