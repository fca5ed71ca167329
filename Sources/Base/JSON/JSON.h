#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

namespace Base {

/// Reading failed: the text is no JSON, or a record could not be made of it. The message names the place.
struct JSONError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// A JSON value. It never changes once made, and copies share lists and objects, so copying is cheap and any thread may
/// read.
class JSON {
 public:
  using Array = std::vector<JSON>;
  class Object;
  enum class Kind { null, boolean, number, string, array, object };

  /// All numbers are doubles. One made of a whole number also keeps it exactly, for fields of 64 bits.
  struct Number {
    double value = 0;
    std::variant<std::monostate, int64_t, uint64_t> whole;
  };

  JSON() = default;
  JSON(std::nullptr_t) {}
  template <class T>
  requires std::is_same_v<T, bool> JSON(T value) : value_(value) {}
  JSON(double value) : value_(Number{value, {}}) {}
  template <class T>
  requires(std::is_integral_v<T> && !std::is_same_v<T, bool>) JSON(T value) : value_(wholeNumber(value)) {}
  JSON(std::string value) : value_(std::move(value)) {}
  JSON(std::string_view value) : value_(std::string(value)) {}
  JSON(const char* value) : value_(std::string(value)) {}
  JSON(Array value);
  JSON(Object value);
  /// An object of members: JSON{{"a", 1}, {"b", "text"}}. A list is written JSON::Array{...}.
  JSON(std::initializer_list<std::pair<std::string_view, JSON>> members);

  Kind kindOf() const { return static_cast<Kind>(value_.index()); }
  bool isNull() const { return kindOf() == Kind::null; }

  // What the value holds when it is of that kind.
  std::optional<bool> boolean() const;
  std::optional<double> number() const;
  const Number* exactNumber() const { return std::get_if<Number>(&value_); }
  const std::string* string() const { return std::get_if<std::string>(&value_); }
  const Array* array() const;
  const Object* object() const;
  /// The member of that name; missing when there is none or this is no object. A null member is there.
  const JSON* operator[](std::string_view key) const;
  /// The member's text, or whole number; missing too when it is something else.
  std::optional<std::string> textAt(std::string_view key) const;
  std::optional<int64_t> wholeAt(std::string_view key) const;
  /// Whether the member is there and true; anything else counts as false.
  bool isTrue(std::string_view key) const;

  /// How messages name the kind: "true or false", "a number", "text", "a list", "an object", "null".
  std::string_view kind() const;

  /// The value with each text changed, but for texts directly under a key of `keeping`. Keys stay.
  JSON mappingStrings(const std::set<std::string>& keeping,
                      const std::function<std::string(const std::string&)>& change) const;

  /// Compact text: keys in order, "/" as it is, whole numbers below 10^15 without a point, others as doubles.
  std::string encoded() const;

  struct Style {
    bool pretty = false;       ///< a member to a line
    bool escapeSlash = false;  ///< "/" as "\/"
    bool exactWholes = false;  ///< whole numbers of 64 bits with all their digits
  };
  std::string encoded(const Style& style) const;
  void encode(std::string& out, const Style& style) const;

  /// Throws JSONError when the text is not one JSON value: wrong UTF-8, more than `deepest` levels, anything behind it.
  static JSON parse(std::string_view text);
  static constexpr int deepest = 512;
  /// Bytes of a text that can be read.
  static constexpr size_t longest = 64 * 1024 * 1024;

  /// Equal in kind and content; texts canonically, numbers as doubles.
  friend bool operator==(const JSON& a, const JSON& b);

 private:
  template <class T>
  static Number wholeNumber(T value) {
    if constexpr (std::is_signed_v<T>) {
      return {static_cast<double>(value), static_cast<int64_t>(value)};
    } else {
      return {static_cast<double>(value), static_cast<uint64_t>(value)};
    }
  }

  std::variant<std::monostate, bool, Number, std::string, std::shared_ptr<const Array>, std::shared_ptr<const Object>>
      value_;
};

/// Members in the order of their keys; each key once.
class JSON::Object {
 public:
  using Member = std::pair<std::string, JSON>;

  Object() = default;
  Object(std::initializer_list<std::pair<std::string_view, JSON>> members);
  /// In any order; of members with the same key the last counts.
  explicit Object(std::vector<Member> members);

  /// The member of that key, made null when missing.
  JSON& operator[](std::string_view key);
  const JSON* find(std::string_view key) const;
  std::optional<std::string> textAt(std::string_view key) const;
  bool isTrue(std::string_view key) const;
  bool contains(std::string_view key) const { return find(key) != nullptr; }
  void erase(std::string_view key);
  void reserve(size_t count) { members_.reserve(count); }
  size_t size() const { return members_.size(); }
  bool empty() const { return members_.empty(); }
  auto begin() const { return members_.begin(); }
  auto end() const { return members_.end(); }
  bool operator==(const Object& other) const;

 private:
  std::vector<Member> members_;
};

}  // namespace Base
