#include "Base/JSON/JSON.h"

#include <simdjson.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <span>

#include "Base/Text/Text.h"

namespace Base {
namespace {

void encodeText(std::string& out, std::string_view text, bool escapeSlash) {
  constexpr std::string_view digits = "0123456789abcdef";
  out += '"';
  size_t from = 0;
  for (size_t i = 0; i < text.size(); i++) {
    unsigned char c = static_cast<unsigned char>(text[i]);
    if (c >= 0x20 && c != '"' && c != '\\' && (c != '/' || !escapeSlash)) continue;
    out += text.substr(from, i - from);
    from = i + 1;
    out += '\\';
    switch (c) {
      case '\n':
        out += 'n';
        break;
      case '\r':
        out += 'r';
        break;
      case '\t':
        out += 't';
        break;
      case '\b':
        out += 'b';
        break;
      case '\f':
        out += 'f';
        break;
      case '"':
      case '\\':
      case '/':
        out += static_cast<char>(c);
        break;
      default:
        out += "u00";
        out += digits[c >> 4];
        out += digits[c & 15];
    }
  }
  out += text.substr(from);
  out += '"';
}

void encodeNumber(std::string& out, const JSON::Number& number, bool exact) {
  std::array<char, 32> digits;
  auto put = [&](auto value) {
    out.append(digits.data(), std::to_chars(digits.data(), digits.data() + digits.size(), value).ptr);
  };
  if (exact && std::holds_alternative<int64_t>(number.whole)) return put(std::get<int64_t>(number.whole));
  if (exact && std::holds_alternative<uint64_t>(number.whole)) return put(std::get<uint64_t>(number.whole));
  if (!std::isfinite(number.value)) {
    out += "null";
  } else {
    out += text(number.value);
  }
}

/// Writes one value, and with `pretty` its members on lines of their own.
struct Writer {
  std::string& out;
  const JSON::Style& style;

  void line(int depth) {
    if (!style.pretty) return;
    out += '\n';
    out.append(static_cast<size_t>(depth) * 2, ' ');
  }

  void write(const JSON& value, int depth) {
    switch (value.kindOf()) {
      case JSON::Kind::null:
        out += "null";
        break;
      case JSON::Kind::boolean:
        out += *value.boolean() ? "true" : "false";
        break;
      case JSON::Kind::number:
        encodeNumber(out, *value.exactNumber(), style.exactWholes);
        break;
      case JSON::Kind::string:
        encodeText(out, *value.string(), style.escapeSlash);
        break;
      case JSON::Kind::array:
        list(*value.array(), '[', ']', depth, [&](const JSON& item) { write(item, depth + 1); });
        break;
      case JSON::Kind::object:
        list(*value.object(), '{', '}', depth, [&](const JSON::Object::Member& member) {
          encodeText(out, member.first, style.escapeSlash);
          out += style.pretty ? ": " : ":";
          write(member.second, depth + 1);
        });
        break;
    }
  }

  template <class Items, class Item>
  void list(const Items& items, char open, char close, int depth, Item item) {
    out += open;
    bool isFirst = true;
    for (const auto& each : items) {
      if (!isFirst) out += ',';
      isFirst = false;
      line(depth + 1);
      item(each);
    }
    if (!isFirst) line(depth);
    out += close;
  }
};

namespace sj = simdjson::ondemand;

[[noreturn]] void refuse(simdjson::error_code error) {
  throw JSONError(std::string("not JSON: ") + simdjson::error_message(error));
}

template <class T>
T must(simdjson::simdjson_result<T>&& result) {
  T value;
  if (auto error = std::move(result).get(value)) refuse(error);
  return value;
}

JSON::Number numberOf(std::string_view token) {
  token = trimmed(token);
  if (token.find_first_of(".eE") == std::string_view::npos) {
    const char* end = token.data() + token.size();
    int64_t whole;
    if (auto read = std::from_chars(token.data(), end, whole); read.ec == std::errc() && read.ptr == end) {
      return {static_cast<double>(whole), whole};
    }
    uint64_t large;
    if (auto read = std::from_chars(token.data(), end, large); read.ec == std::errc() && read.ptr == end) {
      return {static_cast<double>(large), large};
    }
  }
  std::optional<double> value = decimalNumber(token);
  if (!value) throw JSONError("not JSON: a number that is none or too large");
  return {*value, {}};
}

bool areInOrder(std::span<const JSON::Object::Member> members) {
  auto isWrong = [](const auto& a, const auto& b) { return a.first >= b.first; };
  return std::ranges::adjacent_find(members, isWrong) == members.end();
}

/// Takes the members over, in the order of their keys; of those with the same key the last.
std::vector<JSON::Object::Member> inOrder(std::span<JSON::Object::Member> members) {
  std::vector<JSON::Object::Member> own;
  own.reserve(members.size());
  if (areInOrder(members)) {
    std::ranges::move(members, std::back_inserter(own));
    return own;
  }
  std::vector<JSON::Object::Member*> order;  // they are large, and each is moved only once
  order.reserve(members.size());
  for (JSON::Object::Member& each : members) order.push_back(&each);
  std::ranges::stable_sort(order, {}, [](const auto* each) -> std::string_view { return each->first; });
  for (JSON::Object::Member* each : order) {
    if (!own.empty() && own.back().first == each->first) own.pop_back();
    own.push_back(std::move(*each));
  }
  return own;
}

/// Makes values of a text. The members of every list and object are gathered in one place, so that each list takes the
/// room that it needs, once.
class Reader {
 public:
  /// Works for a document and for a value inside of it.
  template <class Value>
  JSON read(Value& value, int depth) {
    switch (must(value.type())) {
      case sj::json_type::null:
        if (!must(value.is_null())) throw JSONError("not JSON: a word that is none");
        return JSON();
      case sj::json_type::boolean:
        return JSON(must(value.get_bool()));
      case sj::json_type::string:
        return JSON(std::string(must(value.get_string())));
      case sj::json_type::number:
        return number(value);
      case sj::json_type::array: {
        if (depth == JSON::deepest) throw JSONError("not JSON: nested too deeply");
        const size_t first = items_.size();
        for (auto item : must(value.get_array())) {
          sj::value inner = must(std::move(item));
          items_.push_back(read(inner, depth + 1));
        }
        const auto begin = items_.begin() + static_cast<std::ptrdiff_t>(first);
        JSON::Array items(std::make_move_iterator(begin), std::make_move_iterator(items_.end()));
        items_.erase(begin, items_.end());
        return JSON(std::move(items));
      }
      case sj::json_type::object: {
        if (depth == JSON::deepest) throw JSONError("not JSON: nested too deeply");
        const size_t first = members_.size();
        for (auto item : must(value.get_object())) {
          sj::field field = must(std::move(item));
          std::string key(must(field.unescaped_key()));
          JSON member = read(field.value(), depth + 1);
          members_.emplace_back(std::move(key), std::move(member));
        }
        JSON::Object members(inOrder(std::span(members_).subspan(first)));
        members_.resize(first);
        return JSON(std::move(members));
      }
    }
    throw JSONError("not JSON");
  }

 private:
  /// The library checks the number; whole ones beyond 64 bits are right all the same.
  template <class Value>
  static JSON number(Value& value) {
    std::string_view token;
    if constexpr (requires { value.raw_json_token().value(); }) {
      token = must(value.raw_json_token());
    } else {
      token = value.raw_json_token();
    }
    JSON::Number number = numberOf(token);
    if (auto error = value.get_double().error()) refuse(error);
    if (auto* whole = std::get_if<int64_t>(&number.whole)) return JSON(*whole);
    if (auto* whole = std::get_if<uint64_t>(&number.whole)) return JSON(*whole);
    return JSON(number.value);
  }

  std::vector<JSON> items_;
  std::vector<JSON::Object::Member> members_;
};

}  // namespace

JSON::JSON(Array value) : value_(std::make_shared<const Array>(std::move(value))) {}
JSON::JSON(Object value) : value_(std::make_shared<const Object>(std::move(value))) {}
JSON::JSON(std::initializer_list<std::pair<std::string_view, JSON>> members) : JSON(Object(members)) {}

std::optional<bool> JSON::boolean() const {
  const bool* value = std::get_if<bool>(&value_);
  return value ? std::optional(*value) : std::nullopt;
}

std::optional<double> JSON::number() const {
  const Number* value = std::get_if<Number>(&value_);
  return value ? std::optional(value->value) : std::nullopt;
}

const JSON::Array* JSON::array() const {
  auto* value = std::get_if<std::shared_ptr<const Array>>(&value_);
  return value ? value->get() : nullptr;
}

const JSON::Object* JSON::object() const {
  auto* value = std::get_if<std::shared_ptr<const Object>>(&value_);
  return value ? value->get() : nullptr;
}

const JSON* JSON::operator[](std::string_view key) const {
  const Object* members = object();
  return members ? members->find(key) : nullptr;
}

std::optional<std::string> JSON::textAt(std::string_view key) const {
  const Object* members = object();
  return members ? members->textAt(key) : std::nullopt;
}

bool JSON::isTrue(std::string_view key) const {
  const Object* members = object();
  return members && members->isTrue(key);
}

std::optional<int64_t> JSON::wholeAt(std::string_view key) const {
  const JSON* member = (*this)[key];
  const Number* number = member ? member->exactNumber() : nullptr;
  const int64_t* whole = number ? std::get_if<int64_t>(&number->whole) : nullptr;
  return whole ? std::optional(*whole) : std::nullopt;
}

std::string_view JSON::kind() const {
  constexpr std::array<std::string_view, 6> names = {"null", "true or false", "a number",
                                                     "text", "a list",        "an object"};
  return names[value_.index()];
}

JSON JSON::mappingStrings(const std::set<std::string>& keeping,
                          const std::function<std::string(const std::string&)>& change) const {
  if (const std::string* text = string()) return change(*text);
  if (const Array* items = array()) {
    Array mapped;
    mapped.reserve(items->size());
    for (const JSON& item : *items) mapped.push_back(item.mappingStrings(keeping, change));
    return mapped;
  }
  if (const Object* members = object()) {
    Object mapped;
    mapped.reserve(members->size());
    for (const auto& [key, value] : *members) {
      bool keeps = value.string() && keeping.contains(key);
      mapped[key] = keeps ? value : value.mappingStrings(keeping, change);
    }
    return mapped;
  }
  return *this;
}

std::string JSON::encoded() const { return encoded(Style()); }

std::string JSON::encoded(const Style& style) const {
  std::string out;
  encode(out, style);
  return out;
}

void JSON::encode(std::string& out, const Style& style) const { Writer{out, style}.write(*this, 0); }

JSON JSON::parse(std::string_view text) {
  sj::parser parser(JSON::longest);  // for this text alone: it keeps copies of what it reads
  simdjson::padded_string padded(text);
  sj::document document = must(parser.iterate(padded));
  JSON value = Reader().read(document, 0);
  if (document.current_location().error() != simdjson::OUT_OF_BOUNDS)
    throw JSONError("not JSON: something stands behind the value");
  return value;
}

bool operator==(const JSON& a, const JSON& b) {
  if (a.kindOf() != b.kindOf()) return false;
  switch (a.kindOf()) {
    case JSON::Kind::null:
      return true;
    case JSON::Kind::boolean:
      return a.boolean() == b.boolean();
    case JSON::Kind::number:
      return a.number() == b.number();
    case JSON::Kind::string:
      return same(*a.string(), *b.string());
    case JSON::Kind::array:
      return *a.array() == *b.array();
    case JSON::Kind::object:
      return *a.object() == *b.object();
  }
  return false;
}

JSON::Object::Object(std::initializer_list<std::pair<std::string_view, JSON>> members) {
  members_.reserve(members.size());
  for (const auto& [key, value] : members) (*this)[key] = value;
}

JSON::Object::Object(std::vector<Member> members)
    : members_(areInOrder(members) ? std::move(members) : inOrder(members)) {}

JSON& JSON::Object::operator[](std::string_view key) {
  if (members_.empty() || members_.back().first < key) return members_.emplace_back(std::string(key), JSON()).second;
  auto at = std::ranges::lower_bound(members_, key, {},
                                     [](const Member& member) -> std::string_view { return member.first; });
  if (at->first != key) at = members_.emplace(at, std::string(key), JSON());
  return at->second;
}

const JSON* JSON::Object::find(std::string_view key) const {
  auto at = std::ranges::lower_bound(members_, key, {},
                                     [](const Member& member) -> std::string_view { return member.first; });
  return at != members_.end() && at->first == key ? &at->second : nullptr;
}

std::optional<std::string> JSON::Object::textAt(std::string_view key) const {
  const JSON* member = find(key);
  return member && member->string() ? std::optional(*member->string()) : std::nullopt;
}

bool JSON::Object::isTrue(std::string_view key) const {
  const JSON* member = find(key);
  return member && member->boolean() == true;
}

void JSON::Object::erase(std::string_view key) {
  std::erase_if(members_, [&](const Member& member) { return member.first == key; });
}

bool JSON::Object::operator==(const Object& other) const { return members_ == other.members_; }

}  // namespace Base
