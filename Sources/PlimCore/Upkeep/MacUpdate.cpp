#include "PlimCore/Upkeep/MacUpdate.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimCore::MacUpdate {

BASE_FIELDS(Release) {
  field("build", it.build);
  field("zip", it.zip);
  field("sha256", it.sha256);
  field("dmg", it.dmg);
  field("commit", it.commit);
}

std::optional<int64_t> build(const std::optional<std::string>& text) {
  auto isDigit = [](char each) { return each >= '0' && each <= '9'; };
  if (!text || !std::ranges::all_of(*text, isDigit)) return std::nullopt;
  return Base::wholeNumber(*text);
}

Mode mode(std::optional<Mode> chosen, bool unreadable) { return unreadable ? Mode::off : chosen.value_or(Mode::auto_); }

bool looks(Mode mode, std::optional<double> lastLooked, double now, double every) {
  return mode != Mode::off && (!lastLooked || now - *lastLooked >= every);
}

bool waitsForAnswers(std::optional<double>& since, bool isAsked, double now) {
  constexpr double longest = 3600;
  if (!isAsked) since.reset();
  if (isAsked && !since) since = now;
  return isAsked && now - *since < longest;
}

Next next(const Facts& facts) {
  if (!facts.running || !facts.latest || *facts.running >= *facts.latest) return Next::nothing;
  if (facts.asked) return facts.ready ? Next::install : Next::prepare;
  if (facts.mode != Mode::auto_ || facts.failed) return Next::nothing;
  if (!facts.ready) return Next::prepare;
  return facts.busy ? Next::nothing : Next::install;
}

}  // namespace PlimCore::MacUpdate
