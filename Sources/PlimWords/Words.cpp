#include "PlimWords/Words.h"

#include <unordered_map>

#include "Base/Text/Text.h"

namespace PlimWords::Words {
namespace {

using Merged = std::unordered_map<std::string_view, std::string_view>;

Merged merged() {
  Merged all;
  for (Table table : parts()) {
    for (const Row& row : table) all.emplace(row.korean, row.english);
  }
  return all;
}

}  // namespace

std::span<const Table> parts() {
  static const Table all[] = {options, optionBook, cards, phone, autoFill, review, windows, panel, settings, vaultDesk};
  return all;
}

std::optional<std::string_view> english(std::string_view key) {
  static const Merged all = merged();
  auto found = all.find(key);
  if (found == all.end()) found = all.find(Base::nfc(key));
  if (found == all.end()) return std::nullopt;
  return found->second;
}

}  // namespace PlimWords::Words
