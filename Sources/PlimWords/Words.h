#pragma once

#include <optional>
#include <span>
#include <string_view>

/// The English of every phrase, by its Korean key. To change a text, change its row in the table it stands in. The
/// English has the slots of its key, as "%@" in the same order or as "%2$@" where it needs another.
namespace PlimWords::Words {

struct Row {
  std::string_view korean;
  std::string_view english;
};
using Table = std::span<const Row>;

extern const Table options;
extern const Table optionBook;
extern const Table cards;
extern const Table phone;
extern const Table autoFill;
extern const Table review;
extern const Table windows;
extern const Table panel;
extern const Table settings;
extern const Table vaultDesk;

/// All of them. Where two tables have the same key, the earlier one counts.
std::span<const Table> parts();

/// The English text of a key; missing when no table has it. A decomposed key finds its composed form.
std::optional<std::string_view> english(std::string_view key);

}  // namespace PlimWords::Words
