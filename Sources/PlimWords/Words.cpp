#include "PlimWords/Words.h"

#include <unordered_map>

#include "Base/Text/Text.h"
#include "PlimWords/Phrase.h"

namespace PlimWords::Words {
namespace {

constexpr std::string_view machine = "Mac", ownMachine = "computer";

struct Texts {
  std::string korean, english;
};
using Merged = std::unordered_map<std::string_view, Texts>;

std::string inOwnWords(std::string_view korean) {
  std::string own(korean);
  for (const Row& noun : koreanNouns) own = Base::replaced(own, noun.korean, noun.english);
  return own;
}

Texts inOwnWords(const Row& row) {
  Texts own{inOwnWords(row.korean), std::string(row.english)};
  const bool begins = own.english.starts_with(machine);
  own.english = Base::replaced(own.english, machine, ownMachine);
  if (begins) own.english.front() = 'C';
  return own;
}

Merged merged() {
  Merged all;
  for (const OwnRow& row : desktop) all.emplace(row.key, Texts{inOwnWords(row.korean), std::string(row.english)});
  for (Table table : parts()) {
    for (const Row& row : table) all.try_emplace(row.korean, inOwnWords(row));
  }
  return all;
}

}  // namespace

std::span<const Table> parts() {
  static const Table all[] = {options, optionBook, cards, phone, autoFill, review, windows, panel, settings, vaultDesk};
  return all;
}

std::optional<std::string_view> text(std::string_view key, Lang lang) {
  static const Merged all = merged();
  auto found = all.find(key);
  if (found == all.end()) found = all.find(Base::nfc(key));
  if (found == all.end()) return std::nullopt;
  switch (lang) {
    case Lang::ko:
      return found->second.korean;
    case Lang::en:
      return found->second.english;
  }
  return std::nullopt;
}

}  // namespace PlimWords::Words
