#include "PlimHost/Secrets/SecretsFile.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Files/WholeFile.h"
#include "PlimCore/Secrets/OwnPatterns.h"

namespace plim_host::SecretsFile {

using PlimCore::SecretRulesFile;

Base::JSONFile<SecretRulesFile> file() { return PlimCore::PlimFolder::file<SecretRulesFile>("secrets.json"); }

namespace {

/// All rules or none: without one of them agents would read more.
std::optional<SecretRulesFile> whole() { return PlimCore::readWhole<SecretRulesFile>(file().path()); }

template <class T>
std::optional<T> read(const Base::JSON& json) {
  try {
    return Base::fromJSON<T>(json);
  } catch (const Base::JSONError&) {
    return std::nullopt;
  }
}

template <class T>
std::vector<T> readEach(const Base::JSON* list) {
  std::vector<T> all;
  if (!list || !list->array()) return all;
  for (const Base::JSON& each : *list->array()) {
    if (std::optional<T> one = read<T>(each)) all.push_back(*std::move(one));
  }
  return all;
}

/// Values that were shown for good are hidden again. Missing where the file is no object of JSON.
std::optional<SecretRulesFile> readable() {
  using PlimCore::RevealMode, PlimCore::SecretLevel;
  try {
    const Base::JSON json = Base::JSON::parse(Base::readFile(file().path()).value_or(""));
    if (!json.object()) return std::nullopt;
    SecretRulesFile rules{.patterns = readEach<PlimCore::SecretPattern>(json["patterns"]),
                          .keyPages = readEach<PlimCore::KeyPage>(json["keyPages"])};
    if (const Base::JSON* level = json["level"]) rules.level = read<SecretLevel>(*level).value_or(SecretLevel::strict);
    if (const Base::JSON* reveal = json["reveal"]) rules.reveal = read<RevealMode>(*reveal).value_or(RevealMode::off);
    return rules;
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

/// Leaves out what is no regular expression, and tells it.
std::vector<std::string> dropBad(SecretRulesFile& rules) {
  std::vector<std::string> problems;
  if (!rules.patterns) return problems;
  std::erase_if(*rules.patterns, [&](const PlimCore::SecretPattern& pattern) {
    auto bad = PlimCore::problem(pattern);
    if (bad) problems.push_back(bad->what());
    return bad.has_value();
  });
  return problems;
}

}  // namespace

Loaded load() {
  Loaded loaded;
  try {
    loaded.rules = whole().value_or(SecretRulesFile());
  } catch (const std::exception& error) {
    loaded = {.readable = readable(), .problem = file().name() + ": " + error.what()};
    if (loaded.readable) dropBad(*loaded.readable);
    return loaded;
  }
  const std::vector<std::string> problems = dropBad(*loaded.rules);
  if (!problems.empty()) loaded.problem = Base::joined(problems, "; ") + "; left out";
  return loaded;
}

SecretRulesFile rules() {
  try {
    return whole().value_or(SecretRulesFile());
  } catch (const std::exception&) {
    return {};
  }
}

void change(const std::function<void(SecretRulesFile&)>& change) {
  const SecretRulesFile none{.patterns = std::vector<PlimCore::SecretPattern>()};
  file().changeFrom([&] { return whole().value_or(none); }, change);
}

void save(const SecretRulesFile& given) {
  change([&](SecretRulesFile& rules) {
    rules.level = given.level;
    rules.reveal = given.reveal;
    rules.shown = given.shown;
  });
}

void show(const PlimCore::ShownValue& value) {
  change([&](SecretRulesFile& rules) {
    if (!rules.shown) rules.shown.emplace();
    if (std::ranges::find(*rules.shown, value) == rules.shown->end()) rules.shown->push_back(value);
  });
}

void hideAgain(const std::string& digest) {
  change([&](SecretRulesFile& rules) {
    if (rules.shown) std::erase_if(*rules.shown, [&](const auto& value) { return value.digest == digest; });
  });
}

}  // namespace plim_host::SecretsFile
