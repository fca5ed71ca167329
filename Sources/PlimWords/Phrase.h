#pragma once

#include <concepts>
#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "Base/JSON/Record.h"

/// Every text for a person is written once, in Korean, and said in the reader's language:
///
///     Phrase text = phrase("QUIC 포트 %@는 경로 계층이 안쪽에서 쓰는 포트예요", port);
///     say(text, Lang::en)
///
/// A slot is "%@" and a percent sign "%%", in the code as in the tables of English texts (Words.h), so that one search
/// finds both. Texts for agents are English and no phrases.
namespace PlimWords {

enum class Lang { ko, en };
constexpr auto textsOf(Lang) { return Base::texts<Lang>({{Lang::ko, "ko"}, {Lang::en, "en"}}); }

/// The language of a tag such as "en-US" or "ko_KR": English for all but Korean, and Korean where there is none.
Lang langOfTag(std::optional<std::string_view> tag);

/// A sentence with its values, to be said later and perhaps elsewhere: it travels in messages to devices.
struct Phrase {
  struct Value;

  std::string key;            ///< the Korean text with its slots
  std::vector<Value> values;  ///< in the order of the slots

  friend bool operator==(const Phrase& a, const Phrase& b);
};

/// A finished text, the same in every language, or a phrase that is said in the language of the one around it.
struct Phrase::Value {
  std::variant<std::string, Phrase> value;

  Value() = default;
  Value(std::string text) : value(std::move(text)) {}
  Value(std::string_view text) : value(std::string(text)) {}
  Value(const char* text) : value(std::string(text)) {}
  template <std::integral Number>
  requires(!std::same_as<Number, bool> && !std::same_as<Number, char>) Value(Number number)
      : value(std::to_string(number)) {}
  Value(Phrase phrase) : value(std::move(phrase)) {}

  friend bool operator==(const Value& a, const Value& b);
};

BASE_JSON(Phrase);

/// A key that has a slot for each value; any other does not compile.
template <class... Values>
struct KeyFor {
  template <class Text>
  requires std::convertible_to<const Text&, std::string_view>
  consteval KeyFor(const Text& key) : text(key) {
    size_t slots = 0;
    for (size_t at = text.find('%'); at != std::string_view::npos; at = text.find('%', at + 2)) {
      char next = at + 1 < text.size() ? text[at + 1] : ' ';
      if (next != '@' && next != '%') throw "a percent sign in a key is written %%, a slot %@";
      slots += next == '@';
    }
    if (slots != sizeof...(Values)) throw "the key has another number of slots than there are values";
  }
  std::string_view text;
};

/// Values are texts, whole numbers and phrases.
template <class... Values>
Phrase phrase(KeyFor<std::type_identity_t<Values>...> key, Values&&... values) {
  return {std::string(key.text), {Phrase::Value(std::forward<Values>(values))...}};
}

/// A text that is only known while running, said as it is where no English text has it as key.
Phrase phraseOf(std::string_view text);

std::string say(const Phrase& phrase, Lang lang);

/// An error that a person reads as `say(whyOf(error), lang)`; `what()` is English, for the log and for agents.
struct SpokenError : std::runtime_error {
  explicit SpokenError(Phrase why) : std::runtime_error(say(why, Lang::en)), why(std::move(why)) {}
  Phrase why;
};
/// Any error, to be said within another phrase.
Phrase whyOf(const std::exception& error);

}  // namespace PlimWords

template <>
struct std::hash<PlimWords::Phrase> {
  size_t operator()(const PlimWords::Phrase& phrase) const;
};
