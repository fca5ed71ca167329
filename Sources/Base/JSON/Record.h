#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <limits>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "Base/JSON/JSON.h"
#include "Base/Time/Date.h"

/// The one way between records and JSON.
///
/// A record's header declares it, and one .cpp lists its fields once:
///
///     struct CallStep { std::string what; std::optional<int64_t> ms; };        BASE_JSON(CallStep);
///
///     BASE_FIELDS(CallStep) {
///       field("what", it.what);
///       field("ms", it.ms);                        // an optional is left out when empty, and may be missing
///       field("how", it.how, Base::mayBeMissing);  // keeps its default when missing
///     }
///
/// An enumeration has one table of its texts beside it, found by its type:
///
///     enum class Door { local, remote };
///     constexpr auto textsOf(Door) { return Base::texts<Door>({{Door::local, "mcp"}, {Door::remote, "remote"}}); }
///
/// Cases with data are a struct around a variant `value` of small records; each is an object of one member named after
/// the case:
///
///     struct Action { std::variant<Click, Close> value; };                       BASE_JSON(Action);
///     BASE_CASES(Action, "click", "close")                                       // in the order of the variant
///
/// Cases that are nested in that struct have no default values of their own: the compiler could not make the variant. A
/// single unlabelled value is the field "_0" of its case. Reading throws JSONError and names the place.
namespace Base {

/// What differs from file to file.
struct JSONForm {
  enum class Dates { since2001, since1970, iso8601 };
  Dates dates = Dates::since2001;
  /// A record that cannot be read is left out of an outermost list or map; else it is an error.
  bool leavesOut = false;

  /// For what lies within such a list.
  JSONForm inner() const { return {dates}; }
};

/// Bytes as a field: Base64 in JSON.
struct Data {
  std::string bytes;
  auto operator<=>(const Data&) const = default;
};

template <class E, size_t N>
constexpr std::array<std::pair<E, std::string_view>, N> texts(const std::pair<E, std::string_view> (&rows)[N]) {
  return std::to_array(rows);
}

template <class E>
concept HasTexts = std::is_enum_v<E> && requires {
  textsOf(E{});
};

template <HasTexts E>
constexpr std::string_view textOf(E value) {
  for (const auto& [each, text] : textsOf(E{})) {
    if (each == value) return text;
  }
  return {};
}

template <HasTexts E>
constexpr std::optional<E> fromText(std::string_view text) {
  for (const auto& [each, its] : textsOf(E{})) {
    if (its == text) return each;
  }
  return std::nullopt;
}

template <class T>
JSON toJSON(const T& value, const JSONForm& form = {});
template <class T>
T fromJSON(const JSON& json, const JSONForm& form = {});

inline constexpr struct MayBeMissing {
} mayBeMissing;

// The rest of this header is the machinery.

namespace Records {

template <class T>
concept IsRecord = requires(T& value, const JSON& json, const JSONForm& form) {
  { recordToJSON(value, form) } -> std::same_as<JSON>;
  recordFromJSON(value, json, form);
};

template <class T>
struct Of {};

[[noreturn]] void wrongKind(std::string_view expected, const JSON& given);
/// Throws the error again with the place in front.
[[noreturn]] void failedAt(std::string_view place, const JSONError& error);
int64_t signedWhole(const JSON& json, int64_t least, int64_t most);
uint64_t unsignedWhole(const JSON& json, uint64_t most);
JSON write(const Date& date, const JSONForm& form);
void read(Date& date, const JSON& json, const JSONForm& form);
JSON write(const Data& data, const JSONForm& form);
void read(Data& data, const JSON& json, const JSONForm& form);
const JSON::Object& members(const JSON& json);
/// The one member that names a case; others are ignored.
const JSON::Object::Member& onlyCase(const JSON& json, std::span<const std::string_view> names);

template <class T>
inline constexpr bool isOptional = false;
template <class T>
inline constexpr bool isOptional<std::optional<T>> = true;
template <class T>
concept IsMap = requires {
  typename T::mapped_type;
};
template <class T>
concept IsList = requires(T list) {
  typename T::value_type;
  list.insert(list.end(), std::declval<typename T::value_type>());
}
&&!IsMap<T> && !std::same_as<T, std::string>;

template <class T>
JSON write(const T& value, const JSONForm& form) {
  if constexpr (std::same_as<T, JSON>) {
    return value;
  } else if constexpr (IsRecord<T>) {
    return recordToJSON(value, form);
  } else if constexpr (HasTexts<T>) {
    return JSON(textOf(value));
  } else if constexpr (std::is_arithmetic_v<T> || std::same_as<T, std::string>) {
    return JSON(value);
  } else if constexpr (isOptional<T>) {
    return value ? write(*value, form) : JSON();
  } else if constexpr (IsMap<T>) {
    JSON::Object members;
    for (const auto& [key, each] : value) {
      if constexpr (HasTexts<typename T::key_type>) {
        members[textOf(key)] = write(each, form);
      } else {
        members[key] = write(each, form);
      }
    }
    return members;
  } else if constexpr (IsList<T>) {
    JSON::Array items;
    items.reserve(value.size());
    for (const auto& each : value) items.push_back(write(static_cast<const typename T::value_type&>(each), form));
    return items;
  } else {
    static_assert(std::is_empty_v<T>, "declare the record with BASE_JSON");
    return JSON::Object();
  }
}

template <class T>
void read(T& value, const JSON& json, const JSONForm& form) {
  if constexpr (std::same_as<T, JSON>) {
    value = json;
  } else if constexpr (IsRecord<T>) {
    recordFromJSON(value, json, form);
  } else if constexpr (HasTexts<T>) {
    if (!json.string()) wrongKind("text", json);
    std::optional<T> found = fromText<T>(*json.string());
    if (!found) throw JSONError("\"" + *json.string() + "\" is not one of the known values");
    value = *found;
  } else if constexpr (std::same_as<T, bool>) {
    if (!json.boolean()) wrongKind("true or false", json);
    value = *json.boolean();
  } else if constexpr (std::is_integral_v<T> && std::is_signed_v<T>) {
    value = static_cast<T>(signedWhole(json, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
  } else if constexpr (std::is_integral_v<T>) {
    value = static_cast<T>(unsignedWhole(json, std::numeric_limits<T>::max()));
  } else if constexpr (std::is_floating_point_v<T>) {
    if (!json.number()) wrongKind("a number", json);
    value = static_cast<T>(*json.number());
  } else if constexpr (std::same_as<T, std::string>) {
    if (!json.string()) wrongKind("text", json);
    value = *json.string();
  } else if constexpr (isOptional<T>) {
    if (json.isNull()) {
      value.reset();
    } else {
      read(value.emplace(), json, form);
    }
  } else if constexpr (IsMap<T>) {
    value.clear();
    const JSONForm within = form.inner();
    for (const auto& [key, each] : members(json)) {
      try {
        typename T::mapped_type inner{};
        read(inner, each, within);
        if constexpr (HasTexts<typename T::key_type>) {
          if (auto known = fromText<typename T::key_type>(key)) value.emplace(*known, std::move(inner));
        } else {
          value.emplace(key, std::move(inner));
        }
      } catch (const JSONError& error) {
        if (!IsRecord<typename T::mapped_type> || !form.leavesOut) failedAt(key, error);
      }
    }
  } else if constexpr (IsList<T>) {
    if (!json.array()) wrongKind("a list", json);
    value.clear();
    const JSONForm within = form.inner();
    for (size_t i = 0; i < json.array()->size(); i++) {
      try {
        typename T::value_type inner{};
        read(inner, (*json.array())[i], within);
        value.insert(value.end(), std::move(inner));
      } catch (const JSONError& error) {
        if (!IsRecord<typename T::value_type> || !form.leavesOut) failedAt(std::to_string(i), error);
      }
    }
  } else {
    static_assert(std::is_empty_v<T>, "declare the record with BASE_JSON");
    members(json);
  }
}

class FieldWriter {
 public:
  explicit FieldWriter(const JSONForm& form) : form_(form) {}
  template <class T>
  void operator()(std::string_view key, const T& value) {
    if constexpr (isOptional<T>) {
      if (value) out_[key] = write(*value, form_);
    } else {
      out_[key] = write(value, form_);
    }
  }
  template <class T>
  void operator()(std::string_view key, const T& value, MayBeMissing) {
    (*this)(key, value);
  }
  JSON take() { return std::move(out_); }

 private:
  const JSONForm& form_;
  JSON::Object out_;
};

class FieldReader {
 public:
  FieldReader(const JSON& json, const JSONForm& form) : members_(members(json)), form_(form) {}
  template <class T>
  void operator()(std::string_view key, T& value) {
    if (!find(key, value) && !isOptional<T>) throw JSONError("\"" + std::string(key) + "\" is missing");
  }
  template <class T>
  void operator()(std::string_view key, T& value, MayBeMissing) {
    find(key, value);
  }

 private:
  template <class T>
  bool find(std::string_view key, T& value) {
    const JSON* json = members_.find(key);
    if (!json) return false;
    try {
      read(value, *json, form_);
    } catch (const JSONError& error) {
      failedAt(key, error);
    }
    return true;
  }
  const JSON::Object& members_;
  const JSONForm& form_;
};

template <class T, size_t N>
JSON writeCase(const T& value, const std::array<std::string_view, N>& names, const JSONForm& form) {
  static_assert(N == std::variant_size_v<decltype(value.value)>, "each case needs its name");
  JSON::Object out;
  std::visit([&](const auto& data) { out[names[value.value.index()]] = write(data, form); }, value.value);
  return out;
}

template <size_t I = 0, class T, size_t N>
void readCaseOf(T& value, size_t index, const JSON& data, const JSONForm& form) {
  if constexpr (I < N) {
    if (I != index) return readCaseOf<I + 1, T, N>(value, index, data, form);
    std::variant_alternative_t<I, decltype(value.value)> inner{};
    read(inner, data, form);
    value.value.template emplace<I>(std::move(inner));
  }
}

template <class T, size_t N>
void readCase(T& value, const std::array<std::string_view, N>& names, const JSON& json, const JSONForm& form) {
  const auto& [name, data] = onlyCase(json, names);
  try {
    readCaseOf<0, T, N>(value, static_cast<size_t>(std::ranges::find(names, name) - names.begin()), data, form);
  } catch (const JSONError& error) {
    failedAt(name, error);
  }
}

}  // namespace Records

template <class T>
JSON toJSON(const T& value, const JSONForm& form) {
  return Records::write(value, form);
}

template <class T>
T fromJSON(const JSON& json, const JSONForm& form) {
  T value{};
  Records::read(value, json, form);
  return value;
}

}  // namespace Base

#define BASE_JSON(Type)                                                    \
  ::Base::JSON recordToJSON(const Type& it, const ::Base::JSONForm& form); \
  void recordFromJSON(Type& it, const ::Base::JSON& json, const ::Base::JSONForm& form)

#define BASE_FIELDS(Type)                                                                 \
  template <class Field, class It>                                                        \
  static void fieldsOf(::Base::Records::Of<Type>, Field& field, It& it);                  \
  ::Base::JSON recordToJSON(const Type& it, const ::Base::JSONForm& form) {               \
    ::Base::Records::FieldWriter field(form);                                             \
    fieldsOf(::Base::Records::Of<Type>(), field, it);                                     \
    return field.take();                                                                  \
  }                                                                                       \
  void recordFromJSON(Type& it, const ::Base::JSON& json, const ::Base::JSONForm& form) { \
    ::Base::Records::FieldReader field(json, form);                                       \
    fieldsOf(::Base::Records::Of<Type>(), field, it);                                     \
  }                                                                                       \
  template <class Field, class It>                                                        \
  static void fieldsOf(::Base::Records::Of<Type>, [[maybe_unused]] Field& field, [[maybe_unused]] It& it)

#define BASE_CASES(Type, ...)                                                                    \
  ::Base::JSON recordToJSON(const Type& it, const ::Base::JSONForm& form) {                      \
    return ::Base::Records::writeCase(it, std::to_array<std::string_view>({__VA_ARGS__}), form); \
  }                                                                                              \
  void recordFromJSON(Type& it, const ::Base::JSON& json, const ::Base::JSONForm& form) {        \
    ::Base::Records::readCase(it, std::to_array<std::string_view>({__VA_ARGS__}), json, form);   \
  }
