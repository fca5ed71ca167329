#include "Base/JSON/Record.h"

#include <cmath>

#include "Base/Text/Coding.h"

namespace Base::Records {

void wrongKind(std::string_view expected, const JSON& given) {
  throw JSONError("expected " + std::string(expected) + ", found " + std::string(given.kind()));
}

void failedAt(std::string_view place, const JSONError& error) {
  throw JSONError(std::string(place) + ": " + error.what());
}

int64_t signedWhole(const JSON& json, int64_t least, int64_t most) {
  const JSON::Number* number = json.exactNumber();
  if (!number) wrongKind("a number", json);
  std::optional<int64_t> whole;
  if (auto* exact = std::get_if<int64_t>(&number->whole)) {
    whole = *exact;
  } else if (std::abs(number->value) < 0x1p63 && number->value == std::trunc(number->value)) {
    whole = static_cast<int64_t>(number->value);
  }
  if (!whole || *whole < least || *whole > most) throw JSONError("the number " + json.encoded() + " does not fit");
  return *whole;
}

uint64_t unsignedWhole(const JSON& json, uint64_t most) {
  const JSON::Number* number = json.exactNumber();
  if (!number) wrongKind("a number", json);
  std::optional<uint64_t> whole;
  if (auto* large = std::get_if<uint64_t>(&number->whole)) {
    whole = *large;
  } else if (auto* exact = std::get_if<int64_t>(&number->whole)) {
    if (*exact >= 0) whole = static_cast<uint64_t>(*exact);
  } else if (number->value >= 0 && number->value < 0x1p64 && number->value == std::trunc(number->value)) {
    whole = static_cast<uint64_t>(number->value);
  }
  if (!whole || *whole > most) throw JSONError("the number " + json.encoded() + " does not fit");
  return *whole;
}

JSON write(const Date& date, const JSONForm& form) {
  switch (form.dates) {
    case JSONForm::Dates::since2001:
      return date.since2001();
    case JSONForm::Dates::since1970:
      return date.since1970;
    case JSONForm::Dates::iso8601:
      return date.iso8601();
  }
  return {};
}

void read(Date& date, const JSON& json, const JSONForm& form) {
  if (form.dates == JSONForm::Dates::iso8601) {
    if (!json.string()) wrongKind("text", json);
    std::optional<Date> read = Date::fromISO8601(*json.string());
    if (!read) throw JSONError("\"" + *json.string() + "\" is not a date");
    date = *read;
    return;
  }
  if (!json.number()) wrongKind("a number", json);
  date = form.dates == JSONForm::Dates::since2001 ? Date::since2001(*json.number()) : Date{*json.number()};
}

JSON write(const Data& data, const JSONForm&) { return base64(data.bytes); }

void read(Data& data, const JSON& json, const JSONForm&) {
  if (!json.string()) wrongKind("text", json);
  std::optional<std::string> bytes = fromBase64(*json.string());
  if (!bytes) throw JSONError("not Base64");
  data.bytes = std::move(*bytes);
}

const JSON::Object& members(const JSON& json) {
  if (!json.object()) wrongKind("an object", json);
  return *json.object();
}

const JSON::Object::Member& onlyCase(const JSON& json, std::span<const std::string_view> names) {
  const JSON::Object::Member* found = nullptr;
  for (const JSON::Object::Member& member : members(json)) {
    if (std::ranges::find(names, member.first) == names.end()) continue;
    if (found) throw JSONError("Invalid number of keys found, expected one.");
    found = &member;
  }
  if (!found) throw JSONError("Invalid number of keys found, expected one.");
  return *found;
}

}  // namespace Base::Records
