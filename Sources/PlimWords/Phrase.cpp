#include "PlimWords/Phrase.h"

#include "Base/Text/Text.h"
#include "PlimWords/Words.h"

namespace PlimWords {
namespace {

/// Writes a text with its slots filled, reading it once from left to right.
class Filling {
 public:
  Filling(std::string_view text, const std::vector<std::string>& said) : rest_(text), said_(said) {}

  std::string run() {
    for (size_t at = rest_.find('%'); at != std::string_view::npos; at = rest_.find('%')) {
      out_ += rest_.substr(0, at);
      rest_.remove_prefix(at + 1);
      if (!percentSign() && !nextSlot() && !numberedSlot()) out_ += '%';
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
    out_ += slot < said_.size() ? said_[slot] : "%@";
    return true;
  }

  bool numberedSlot() {
    size_t dollar = rest_.find('$');
    if (dollar == std::string_view::npos || !rest_.substr(dollar + 1).starts_with('@')) return false;
    std::optional<int64_t> number = Base::wholeNumber(rest_.substr(0, dollar));
    if (!number || *number < 1) return false;
    rest_.remove_prefix(dollar + 2);
    auto slot = static_cast<uint64_t>(*number);
    out_ += slot <= said_.size() ? said_[slot - 1] : "%" + std::to_string(slot) + "$@";
    return true;
  }

  std::string_view rest_;
  const std::vector<std::string>& said_;
  std::string out_;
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
  std::string plain = Base::replaced(Base::lower(tag.value_or("")), "_", "-");
  std::vector<std::string_view> pieces = Base::split(plain, '-');
  return !pieces.empty() && pieces.front() == "en" ? Lang::en : Lang::ko;
}

Lang langHere(std::optional<std::string_view> tag, const std::function<bool()>& showsKorean) {
  const bool isChosen = tag && !tag->empty() && tag != "C" && tag != "POSIX";
  return isChosen && langOfTag(tag) == Lang::ko && showsKorean() ? Lang::ko : Lang::en;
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
  return Filling(Words::text(phrase.key, lang).value_or(phrase.key), values).run();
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
