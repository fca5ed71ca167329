#include "Base/Text/Pattern.h"

#include <unicode/regex.h>
#include <unicode/utext.h>

#include <algorithm>
#include <stdexcept>

namespace Base {
namespace {

/// The engine counts in steps of about a millisecond.
int32_t mostTime(std::string_view text) {
  return static_cast<int32_t>(100 + std::min<size_t>(text.size() / 250, 10'000));
}

void goOn(UErrorCode status) {
  if (U_FAILURE(status)) throw Pattern::GaveUp(std::string("A search was given up: ") + u_errorName(status));
}

}  // namespace

struct Pattern::Compiled {
  std::unique_ptr<icu::RegexPattern> pattern;

  /// Runs `search` with a matcher over the text; positions are bytes.
  template <class Search>
  auto with(std::string_view text, Search search) const {
    UErrorCode status = U_ZERO_ERROR;
    std::unique_ptr<icu::RegexMatcher> matcher(pattern->matcher(status));
    std::unique_ptr<UText, decltype(&utext_close)> bytes(
        utext_openUTF8(nullptr, text.data(), static_cast<int64_t>(text.size()), &status), &utext_close);
    goOn(status);
    matcher->reset(bytes.get());
    matcher->setTimeLimit(mostTime(text), status);
    return search(*matcher);
  }
};

namespace {

Pattern::Match matchOf(icu::RegexMatcher& matcher) {
  UErrorCode status = U_ZERO_ERROR;
  auto range = [&](int32_t group) -> std::optional<Range> {
    int64_t from = matcher.start64(group, status), to = matcher.end64(group, status);
    if (from < 0) return std::nullopt;
    return Range{static_cast<size_t>(from), static_cast<size_t>(to)};
  };
  Pattern::Match match{*range(0), {}};
  for (int32_t group = 1; group <= matcher.groupCount(); group++) match.groups.push_back(range(group));
  return match;
}

}  // namespace

Pattern::Pattern(std::string_view expression, std::string_view flags) : compiled_(std::make_unique<Compiled>()) {
  uint32_t options = 0;
  for (char flag : flags) {
    options |= flag == 'i' ? UREGEX_CASE_INSENSITIVE : flag == 'm' ? UREGEX_MULTILINE : flag == 's' ? UREGEX_DOTALL : 0;
  }
  UErrorCode status = U_ZERO_ERROR;
  UParseError where;
  compiled_->pattern.reset(icu::RegexPattern::compile(
      icu::UnicodeString::fromUTF8(icu::StringPiece(expression.data(), static_cast<int32_t>(expression.size()))),
      options, where, status));
  if (U_FAILURE(status)) {
    throw std::invalid_argument("The pattern \"" + std::string(expression) + "\" is wrong: " + u_errorName(status));
  }
}

Pattern::~Pattern() = default;
Pattern::Pattern(Pattern&&) noexcept = default;
Pattern& Pattern::operator=(Pattern&&) noexcept = default;

std::optional<Pattern::Match> Pattern::first(std::string_view text, size_t from) const {
  return compiled_->with(text, [&](icu::RegexMatcher& matcher) -> std::optional<Match> {
    UErrorCode status = U_ZERO_ERROR;
    const bool found = matcher.find(static_cast<int64_t>(from), status);
    goOn(status);
    return found ? std::optional(matchOf(matcher)) : std::nullopt;
  });
}

std::vector<Pattern::Match> Pattern::all(std::string_view text) const {
  return compiled_->with(text, [](icu::RegexMatcher& matcher) {
    std::vector<Match> found;
    UErrorCode status = U_ZERO_ERROR;
    while (matcher.find(status) && U_SUCCESS(status)) found.push_back(matchOf(matcher));
    goOn(status);
    return found;
  });
}

}  // namespace Base
