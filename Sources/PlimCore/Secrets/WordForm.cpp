#include "PlimCore/Secrets/WordForm.h"

#include <algorithm>

#include "Base/Text/ASCII.h"

namespace PlimCore {
namespace {

constexpr size_t fewInText = 4;

uint8_t kindOf(char c) {
  if (Base::ASCII::isDigit(c)) return 1;
  if (Base::ASCII::isLower(c)) return 2;
  return Base::ASCII::isUpper(c) ? 4 : 8;
}

bool parts(char c) {
  return Base::ASCII::isSpace(c) || std::string_view("\"'`,;:()[]{}<>=|").find(c) != std::string_view::npos;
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
  for (size_t at = 0; at < text.size(); at++) {
    const size_t from = at;
    while (at < text.size() && !parts(text[at])) at++;
    const auto form = static_cast<size_t>(at > from ? formAt({from, at}) : std::ssize(forms));
    if (form == forms.size()) continue;
    counts[form]++;
    words.push_back({from, at});
  }
  std::erase_if(words, [&](Base::Range word) { return counts[static_cast<size_t>(formAt(word))] <= fewInText; });
  return words;
}

}  // namespace PlimCore
