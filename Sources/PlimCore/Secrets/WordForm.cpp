#include "PlimCore/Secrets/WordForm.h"

#include <algorithm>

#include "Base/Text/ASCII.h"

namespace PlimCore {
namespace {

constexpr size_t fewInText = 4;

constexpr uint8_t figures = 1, small = 2, capitals = 4, others = 8, letters = small | capitals;

uint8_t kindOf(char c) {
  if (Base::ASCII::isDigit(c)) return figures;
  if (Base::ASCII::isLower(c) || static_cast<unsigned char>(c) >= 0x80) return small;
  return Base::ASCII::isUpper(c) ? capitals : others;
}

bool parts(char c) {
  return Base::ASCII::isSpace(c) || std::string_view("\"'`,;:()[]{}<>=|").find(c) != std::string_view::npos;
}

/// Calls `work` with each longest stretch of the characters.
template <class Is, class Work>
void eachStretch(std::string_view text, Is is, Work work) {
  for (size_t at = 0; at < text.size(); at++) {
    const size_t from = at;
    while (at < text.size() && is(text[at])) at++;
    if (at > from) work(Base::Range{from, at});
  }
}

/// With figures in place of the letters that a reader of pictures takes them for.
std::string withFigures(std::string_view read) {
  constexpr std::string_view taken = "OoQDlI|ZSsBbgq", figure = "00001112558699";
  std::string text(read);
  for (char& c : text) {
    if (const size_t at = taken.find(c); at != taken.npos) c = figure[at];
  }
  return text;
}

/// Whether the word could be a value of that form, of which a quarter may have gone or come. Of figures there may be
/// any more.
bool couldBe(const WordForm& form, std::string_view word) {
  const size_t quarter = std::max<size_t>(form.length / 4, 1);
  if (word.size() + quarter < form.length) return false;
  if (form.kinds == figures) return true;
  const uint8_t kinds = WordForm::of(word).kinds;
  const auto same = [&](uint8_t of) { return bool(kinds & of) == bool(form.kinds & of); };
  return word.size() <= form.length + quarter && same(figures) && same(letters);
}

}  // namespace

WordForm WordForm::of(std::string_view word) {
  WordForm form{word.size()};
  for (char c : word) form.kinds |= kindOf(c);
  return form;
}

std::vector<Base::Range> WordForm::crowds(std::string_view text, std::span<const WordForm> forms) {
  std::vector<Base::Range> words;
  if (forms.empty()) return words;
  std::vector<size_t> counts(forms.size());
  auto formAt = [&](Base::Range word) { return std::ranges::find(forms, of(word.of(text))) - forms.begin(); };
  eachStretch(
      text, [](char c) { return !parts(c); },
      [&](Base::Range word) {
        const auto form = static_cast<size_t>(formAt(word));
        if (form == forms.size()) return;
        counts[form]++;
        words.push_back(word);
      });
  std::erase_if(words, [&](Base::Range word) { return counts[static_cast<size_t>(formAt(word))] <= fewInText; });
  return words;
}

std::vector<Base::Range> WordForm::alike(std::string_view text, std::span<const WordForm> forms, bool isRead) {
  std::vector<Base::Range> found;
  if (forms.empty()) return found;
  const std::string figured = isRead ? withFigures(text) : std::string(text);
  for (const WordForm& form : forms) {
    const bool isNumber = form.kinds == figures;
    const auto add = [&](Base::Range each) {
      const bool isMisread = isNumber && std::ranges::none_of(each.of(text), Base::ASCII::isDigit);
      if (couldBe(form, each.of(text)) && !isMisread) found.push_back(each);
    };
    if (isNumber) {
      eachStretch(figured, Base::ASCII::isDigit, add);  // also in a longer word
    } else {
      eachStretch(
          text, [](char c) { return !parts(c); }, add);
    }
  }
  return found;
}

}  // namespace PlimCore
