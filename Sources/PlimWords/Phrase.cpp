#include "PlimWords/Phrase.h"

#include "Base/Text/Text.h"
#include "PlimWords/Words.h"

namespace PlimWords {
namespace {

/// Writes a text with its slots filled, reading it once from left to right.
class Filling {
 public:
  /// `counts`: the text is one of ours and may have words that follow a number.
  Filling(std::string_view text, const std::vector<std::string>& said, bool counts)
      : rest_(text), said_(said), marks_(counts ? "%[" : "%") {}

  std::string run() {
    for (size_t at = rest_.find_first_of(marks_); at != std::string_view::npos; at = rest_.find_first_of(marks_)) {
      const char mark = rest_[at];
      out_ += rest_.substr(0, at);
      rest_.remove_prefix(at + 1);
      const bool isTaken = mark == '[' ? countedWord() : percentSign() || nextSlot() || numberedSlot();
      if (!isTaken) out_ += mark;
    }
    out_ += rest_;
    return std::move(out_);
  }

 private:
  // Each takes what stands behind a percent sign, or leaves it and answers false.

  bool percentSign() {
    if (!rest_.starts_with('%')) return false;
    rest_.remove_prefix(1);
    out_ += '%';
    return true;
  }

  bool nextSlot() {
    if (!rest_.starts_with('@')) return false;
    rest_.remove_prefix(1);
    size_t slot = slot_++;
    fill(slot + 1, "%@");
    return true;
  }

  bool numberedSlot() {
    size_t dollar = rest_.find('$');
    if (dollar == std::string_view::npos || !rest_.substr(dollar + 1).starts_with('@')) return false;
    std::optional<int64_t> number = Base::wholeNumber(rest_.substr(0, dollar));
    if (!number || *number < 1) return false;
    rest_.remove_prefix(dollar + 2);
    auto slot = static_cast<uint64_t>(*number);
    fill(slot, "%" + std::to_string(slot) + "$@");
    return true;
  }

  bool countedWord() {
    const size_t bar = rest_.find('|'), end = rest_.find(']');
    if (end == std::string_view::npos || bar > end) return false;
    out_ += last_ == "1" ? rest_.substr(0, bar) : rest_.substr(bar + 1, end - bar - 1);
    rest_.remove_prefix(end + 1);
    return true;
  }

  void fill(uint64_t slot, const std::string& missing) {
    out_ += last_ = slot <= said_.size() ? said_[slot - 1] : missing;
  }

  std::string_view rest_;
  const std::vector<std::string>& said_;
  const std::string_view marks_;
  std::string out_, last_;
  size_t slot_ = 0;
};

std::string said(const Phrase::Value& value, Lang lang) {
  const auto* text = std::get_if<std::string>(&value.value);
  return text ? *text : say(std::get<Phrase>(value.value), lang);
}

Base::JSON toJSON(const Phrase::Value& value, const Base::JSONForm& form) {
  const auto* text = std::get_if<std::string>(&value.value);
  if (text) return {{"text", {{"_0", *text}}}};
  return {{"phrase", {{"_0", recordToJSON(std::get<Phrase>(value.value), form)}}}};
}

Phrase::Value valueFrom(const Base::JSON& json, const Base::JSONForm& form) {
  const Base::JSON* text = json["text"];
  const Base::JSON* phrase = json["phrase"];
  if (!text == !phrase) throw Base::JSONError("Invalid number of keys found, expected one.");
  const Base::JSON* data = (*(text ? text : phrase))["_0"];
  if (!data) throw Base::JSONError("\"_0\" is missing");
  return text ? Phrase::Value(Base::fromJSON<std::string>(*data, form))
              : Phrase::Value(Base::fromJSON<Phrase>(*data, form));
}

}  // namespace

Lang langOfTag(std::optional<std::string_view> tag) {
  const std::string plain = Base::replaced(Base::lower(tag.value_or("")), "_", "-");
  const std::vector<std::string_view> pieces = Base::split(plain, '-');
  return pieces.empty() || pieces.front() == "ko" ? Lang::ko : Lang::en;
}

bool operator==(const Phrase& a, const Phrase& b) { return Base::same(a.key, b.key) && a.values == b.values; }

bool operator==(const Phrase::Value& a, const Phrase::Value& b) {
  const auto* text = std::get_if<std::string>(&a.value);
  const auto* other = std::get_if<std::string>(&b.value);
  return text && other ? Base::same(*text, *other) : a.value == b.value;
}

Base::JSON recordToJSON(const Phrase& phrase, const Base::JSONForm& form) {
  Base::JSON::Array values;
  for (const Phrase::Value& each : phrase.values) values.push_back(toJSON(each, form));
  return {{"key", phrase.key}, {"values", std::move(values)}};
}

void recordFromJSON(Phrase& phrase, const Base::JSON& json, const Base::JSONForm& form) {
  struct Plain {
    std::string key;
    std::vector<Base::JSON> values;
  } plain;
  Base::Records::FieldReader field(json, form);
  field("key", plain.key);
  field("values", plain.values);
  phrase = {std::move(plain.key), {}};
  for (const Base::JSON& each : plain.values) phrase.values.push_back(valueFrom(each, form));
}

Phrase phraseOf(std::string_view text) { return {Base::replaced(text, "%", "%%"), {}}; }

std::string say(const Phrase& phrase, Lang lang) {
  std::vector<std::string> values;
  for (const Phrase::Value& each : phrase.values) values.push_back(said(each, lang));
  const std::optional<std::string_view> known = Words::text(phrase.key, lang);
  return Filling(known.value_or(phrase.key), values, known.has_value()).run();
}

Phrase whyOf(const std::exception& error) {
  const auto* spoken = dynamic_cast<const SpokenError*>(&error);
  return spoken ? spoken->why : phrase("%@", error.what());
}

}  // namespace PlimWords

size_t std::hash<PlimWords::Phrase>::operator()(const PlimWords::Phrase& phrase) const {
  auto mix = [](size_t seed, size_t next) { return seed * 1099511628211u ^ next; };
  size_t sum = std::hash<std::string>()(Base::nfc(phrase.key));
  for (const PlimWords::Phrase::Value& each : phrase.values) {
    const auto* text = std::get_if<std::string>(&each.value);
    sum =
        mix(sum, text ? std::hash<std::string>()(Base::nfc(*text)) : (*this)(std::get<PlimWords::Phrase>(each.value)));
  }
  return sum;
}
