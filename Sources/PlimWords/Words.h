#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

/// The English of every phrase, by its Korean key. To change a text, change its row in the table it stands in. The
/// English has the slots of its key, as "%@" in the same order or as "%2$@" where it needs another. Of "[value|values]"
/// it takes the word that goes with the number before it.
///
/// Keys travel to phones and keep their words. What this machine says in their place is `text`.
namespace PlimWords {
enum class Lang;
}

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

/// What this desktop says for a key, in place of the key and of its English.
struct OwnRow {
  std::string_view key, korean, english;
};
extern const std::span<const OwnRow> desktop;
extern const Table koreanNouns;  ///< with their particles, as keys have them and as this desktop says them

/// All tables of English texts. Where two tables have the same key, the earlier one counts.
std::span<const Table> parts();

/// What a person reads for a key, its slots not yet filled. A decomposed key finds its composed form. Missing where no
/// table has the key: it is a text that only running brought up.
std::optional<std::string_view> text(std::string_view key, Lang lang);

}  // namespace PlimWords::Words
