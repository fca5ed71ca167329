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

}  // namespace

Loaded load() {
  Loaded loaded;
  try {
    loaded.rules = whole().value_or(SecretRulesFile());
  } catch (const std::exception& error) {
    return {std::nullopt, file().name() + ": " + error.what()};
  }
  if (!loaded.rules->patterns) return loaded;
  std::vector<std::string> problems;
  std::erase_if(*loaded.rules->patterns, [&](const PlimCore::SecretPattern& pattern) {
    auto bad = PlimCore::problem(pattern);
    if (bad) problems.push_back(bad->what());
    return bad.has_value();
  });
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
