#include "PlimCore/Person/PersonInput.h"

#include "Base/Text/Text.h"
#include "PlimCore/Settings/CorePolicy.h"
#include "PlimCore/Shared/SignInPlace.h"
#include "PlimCore/Vault/VaultItem.h"

namespace PlimCore {
namespace {

constexpr size_t longestName = 61;

bool hasLineBreak(std::string_view text) {
  for (size_t at = 0; at < text.size();) {
    if (Base::isNewline(Base::nextCodePoint(text, at))) return true;
  }
  return false;
}

bool isNameLetter(char letter) { return (letter >= 'a' && letter <= 'z') || (letter >= '0' && letter <= '9'); }

VaultPlace placeOf(const SignInPlace& at) {
  if (const WebOrigin* origin = at.origin()) return VaultPlace::site(*origin, VaultSite::Match::site);
  return VaultPlace::app(*at.bundleID());
}

}  // namespace

namespace PersonInputs {

std::optional<std::string> keptName(PersonInput kind) {
  switch (kind) {
    case PersonInput::email:
    case PersonInput::phone:
    case PersonInput::name:
      return std::string(Base::textOf(kind));
    default:
      return std::nullopt;
  }
}

bool heldToPlace(PersonInput kind) { return kind == PersonInput::account || kind == PersonInput::password; }

std::optional<std::string> value(PersonInput kind, std::string_view typed, const CorePolicy& policy) {
  if (kind != PersonInput::password) typed = Base::trimmedBlanks(typed);
  if (typed.empty() || hasLineBreak(typed)) return std::nullopt;
  if (Base::characters(typed) > static_cast<size_t>(policy.givenTextMaxChars)) return std::nullopt;
  return std::string(typed);
}

VaultItem item(PersonInput kind, std::string name, const SignInPlace& at, const std::optional<std::string>& account) {
  VaultItem item;
  item.name = std::move(name);
  if (kind == PersonInput::password) item.kind = VaultKind::login(account.value_or(""));
  if (heldToPlace(kind)) item.places = {placeOf(at)};
  return item;
}

std::string name(const SignInPlace& place) {
  std::string from = Base::lower(place.origin() ? place.origin()->host : *place.bundleID());
  std::vector<size_t> starts = Base::characterStarts(from);
  std::string name;
  for (size_t i = 0; i + 1 < starts.size() && i < longestName; i++) {
    char letter = from[starts[i]];
    bool single = starts[i + 1] - starts[i] == 1;
    name += single && (isNameLetter(letter) || letter == '-' || letter == '_' || letter == '.') ? letter : '-';
  }
  return !name.empty() && isNameLetter(name[0]) ? name : "x" + name;
}

std::string free(const std::string& wanted, const std::set<std::string>& taken) {
  std::string name = wanted;
  for (int number = 2; taken.contains(name); number++) name = wanted + "-" + std::to_string(number);
  return name;
}

}  // namespace PersonInputs

std::optional<std::string> CardField::entry() const {
  if (std::holds_alternative<Captcha>(value)) return std::string(captchaEntry);
  if (!input() || *input() == PersonInput::password) return std::nullopt;
  return std::string(Base::textOf(*input()));
}

}  // namespace PlimCore
