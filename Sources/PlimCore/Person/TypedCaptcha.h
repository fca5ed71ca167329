#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "PlimWords/Phrase.h"

namespace PlimCore {

struct Block;

/// A captcha whose letters the person types: which field and picture of the page belong to it, and what its card says.
namespace TypedCaptcha {

/// Attributes that mark the two on the page.
constexpr std::string_view fieldMark = "data-plim-captcha-field";
constexpr std::string_view pictureMark = "data-plim-captcha-picture";

/// An element of the page.
struct Seen {
  std::string words;        ///< all that the page says about it
  std::vector<double> box;  ///< x, y, width and height; anything else is no box
  bool filled = false;      ///< a field that holds something
  bool operator==(const Seen&) const = default;
};

/// Their places in the lists.
struct Pair {
  size_t field = 0;
  size_t picture = 0;
  bool operator==(const Pair&) const = default;
};

/// What names a captcha, in small letters.
std::span<const std::string_view> words();
/// The words name a captcha.
bool named(std::string_view text);
/// The first empty field that is named one, and the named picture nearest to it.
std::optional<Pair> pick(const std::vector<Seen>& fields, const std::vector<Seen>& pictures);

PlimWords::Phrase question(const Block& block);
const PlimWords::Phrase& note();

}  // namespace TypedCaptcha

}  // namespace PlimCore
