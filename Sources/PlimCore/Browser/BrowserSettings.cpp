#include "PlimCore/Browser/BrowserSettings.h"

#include <utility>

namespace PlimCore {

BASE_FIELDS(BrowserSettings) {
  field("remote", it.remote, Base::mayBeMissing);
  field("captcha", it.captcha, Base::mayBeMissing);
  field("sign_in", it.signIn, Base::mayBeMissing);
  field("dialog", it.dialog, Base::mayBeMissing);
  field("download", it.download, Base::mayBeMissing);
  field("upload", it.upload, Base::mayBeMissing);
  field("permission", it.permission, Base::mayBeMissing);
  field("popup", it.popup, Base::mayBeMissing);
  field("ads", it.ads, Base::mayBeMissing);
}

namespace {

/// Hands the field that holds the rule of a kind to `use`; false for a kind that has none to choose.
template <class Settings, class Use>
bool withRule(Settings& settings, BlockKind kind, Use use) {
  switch (kind) {
    case BlockKind::captcha:
      return use(settings.captcha), true;
    case BlockKind::signIn:
      return use(settings.signIn), true;
    case BlockKind::dialog:
      return use(settings.dialog), true;
    case BlockKind::download:
      return use(settings.download), true;
    case BlockKind::upload:
      return use(settings.upload), true;
    case BlockKind::permission:
      return use(settings.permission), true;
    case BlockKind::popup:
      return use(settings.popup), true;
    case BlockKind::action:
      return false;
  }
  return false;
}

}  // namespace

std::vector<std::string_view> BrowserSettings::choices(BlockKind kind) {
  std::vector<std::string_view> words;
  BrowserSettings any;
  bool known = withRule(any, kind, [&](auto rule) {
    for (const auto& [each, text] : textsOf(rule)) words.push_back(text);
  });
  if (!known) words = {"ask"};
  return words;
}

std::string_view BrowserSettings::rule(BlockKind kind) const {
  std::string_view word = "ask";
  withRule(*this, kind, [&](auto rule) { word = Base::textOf(rule); });
  return word;
}

bool BrowserSettings::set(BlockKind kind, std::string_view word) {
  bool taken = word == "ask";
  withRule(*this, kind, [&](auto& rule) {
    auto known = Base::fromText<std::remove_reference_t<decltype(rule)>>(word);
    taken = known.has_value();
    rule = known.value_or(rule);
  });
  return taken;
}

std::string BrowserSettings::summary() const {
  std::string text = remote ? "remote on" : "remote off";
  for (const auto& [kind, name] : textsOf(BlockKind())) {
    text.append(", ").append(name).append(" ").append(rule(kind));
  }
  return text + (ads ? ", ads hidden" : ", ads shown");
}

}  // namespace PlimCore
