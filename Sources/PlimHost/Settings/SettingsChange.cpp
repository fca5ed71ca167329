#include "PlimHost/Settings/SettingsChange.h"

#include <algorithm>
#include <map>

#include "Base/Text/OneLine.h"
#include "Base/Text/Text.h"
#include "PlimHost/Settings/SettingFiles.h"

namespace plim_host::SettingsChange {
namespace {

using Secret = SettingFile::Secret;

/// One thing that a file says. Lines are compared by their texts, and shown without secrets.
struct Line {
  std::string text, shown;
  Line(std::string text, bool hidden, std::string_view name)
      : text(std::move(text)), shown(hidden ? std::string(name) + "•••" : this->text) {}
  bool operator==(const Line& other) const { return text == other.text; }
};
using Lines = std::vector<Line>;

constexpr std::string_view passwordFlag = "--password";  ///< the word behind it is one

void add(Lines& lines, Secret secret, const std::string& path, const Base::JSON& value, bool hidden = false) {
  const std::string name = path.empty() ? "" : path + ": ";
  if (const Base::JSON::Object* object = value.object(); object && !object->empty()) {
    for (const auto& [key, each] : *object) {
      add(lines, secret, path.empty() ? key : path + "." + key, each,
          hidden || (secret == Secret::key && key == "key"));
    }
  } else if (const Base::JSON::Array* array = value.array(); array && !array->empty()) {
    bool isPassword = false;
    for (const Base::JSON& each : *array) {
      lines.emplace_back(name + each.encoded(), hidden || isPassword, name);
      isPassword = each.string() && *each.string() == passwordFlag;
    }
  } else {
    lines.emplace_back(name + value.encoded(), hidden, name);
  }
}

Lines linesOf(Secret secret, const Bytes& bytes) {
  Lines lines;
  if (const std::optional<Base::JSON> json = parsedSetting(bytes)) {
    add(lines, secret, "", *json);
    return lines;
  }
  const std::string text = bytes.value_or("");
  const bool hidden = secret == Secret::key;
  bool isPassword = false;
  for (std::string_view each : Base::lines(text)) {
    if (Base::trimmed(each).empty()) continue;
    lines.emplace_back(std::string(Base::trimmed(each)), hidden || isPassword, "");
    isPassword = each.find(passwordFlag) != each.npos;
  }
  return lines;
}

/// Takes off what both begin with and end with. What is left tells all, also where only the order differs.
void trim(Lines& a, Lines& b) {
  const auto head = std::ranges::mismatch(a, b);
  a.erase(a.begin(), head.in1);
  b.erase(b.begin(), head.in2);
  while (!a.empty() && !b.empty() && a.back() == b.back()) {
    a.pop_back();
    b.pop_back();
  }
}

/// Takes away what stands in both, each as often as in both.
void takeShared(Lines& a, Lines& b) {
  std::map<std::string_view, int64_t> spare;
  for (const Line& each : b) spare[each.text]++;
  std::map<std::string_view, int64_t> shared;
  Lines goneOnly;
  for (const Line& each : a) {
    if (spare[each.text]-- > 0) {
      shared[each.text]++;
    } else {
      goneOnly.push_back(each);
    }
  }
  Lines newOnly;
  for (const Line& each : b) {
    if (shared[each.text]-- <= 0) newOnly.push_back(each);
  }
  a = std::move(goneOnly);
  b = std::move(newOnly);
}

}  // namespace

std::vector<PlimWords::Phrase> loosened(std::string_view file, const Bytes& before, const Bytes& now) {
  return before == now ? std::vector<PlimWords::Phrase>() : settingFiles().at(file).loosened(before, now);
}

std::optional<std::string> difference(std::string_view file, const Bytes& before, const Bytes& now) {
  constexpr size_t most = 10'000;        // characters that a person reads on a card
  constexpr size_t longest = 1'000'000;  // bytes that are worth a look
  const Secret secret = settingFiles().at(file).secret;
  if (secret == Secret::all) return "";
  if (now && now->size() > longest) return std::nullopt;
  Lines gone = linesOf(secret, before), added = linesOf(secret, now);
  if (parsedSetting(before) && parsedSetting(now)) {
    Lines goneOnly = gone, newOnly = added;
    takeShared(goneOnly, newOnly);
    if (!goneOnly.empty() || !newOnly.empty()) {
      gone = std::move(goneOnly);
      added = std::move(newOnly);
    }
  }
  trim(gone, added);
  std::vector<std::string> lines;
  for (const Line& each : added) lines.push_back("+ " + Base::onOneLine(each.shown));
  for (const Line& each : gone) lines.push_back("- " + Base::onOneLine(each.shown));
  std::string all = Base::joined(lines, "\n");
  return Base::characters(all) > most ? std::nullopt : std::optional(std::move(all));
}

}  // namespace plim_host::SettingsChange
