#include "PlimHost/Browser/BrowserFile.h"

#include <fmt/format.h>

#include "Base/Text/Text.h"

namespace plim_host::BrowserFile {
namespace {

using PlimCore::BlockKind;
using PlimCore::BrowserSettings;

/// The browser tells nobody that a page wishes for one.
bool isAlwaysDenied(BlockKind kind) { return kind == BlockKind::permission; }

std::string usage() {
  std::string usage = "usage: plim-host browser [remote on|off]";
  for (const auto& [kind, word] : textsOf(BlockKind())) {
    if (isAlwaysDenied(kind)) continue;
    usage += fmt::format("\n       plim-host browser {} {}", word, Base::joined(BrowserSettings::choices(kind), "|"));
  }
  return usage;
}

/// False when there is no such rule, or it does not take the value.
bool set(BrowserSettings& settings, const std::string& rule, const std::string& value) {
  if (rule == "remote" && (value == "on" || value == "off")) {
    settings.remote = value == "on";
    return true;
  }
  std::optional<BlockKind> kind = Base::fromText<BlockKind>(rule);
  return kind && settings.set(*kind, value);
}

void change(const std::vector<std::string>& arguments) {
  BrowserSettings trial;
  if (arguments.size() < 2 || !set(trial, arguments[0], arguments[1])) fail(usage());
  if (isAlwaysDenied(Base::fromText<BlockKind>(arguments[0]).value_or(BlockKind::action)) && arguments[1] != "deny") {
    fail(
        "a page in the agents' browser never gets camera, location or other permissions: the browser tells nobody "
        "that it wants one, so you cannot be asked");
  }
  try {
    file().change([&](BrowserSettings& settings) { set(settings, arguments[0], arguments[1]); });
  } catch (const std::exception& error) {
    fail(file().path().string() + ": " + error.what());
  }
}

}  // namespace

const PersonFile<BrowserSettings>& file() {
  static const PersonFile<BrowserSettings> file({.name = "browser.json",
                                                 .then = "using the defaults (" + BrowserSettings().summary() + ")",
                                                 .told = [](const BrowserSettings& before, const BrowserSettings& now) {
                                                   return "browser: " + before.summary() + " -> " + now.summary();
                                                 }});
  return file;
}

std::vector<PlimCore::KeptTab> tabs() {
  return PlimCore::PlimFolder::file<std::vector<PlimCore::KeptTab>>(PlimCore::KeptTabs::file).loadClosed(logLine);
}

BrowserSettings load() { return file().load(); }

int command(const std::vector<std::string>& arguments) {
  if (!arguments.empty()) change(arguments);
  const BrowserSettings settings = load();
  std::vector<std::string> rules;
  for (const auto& [kind, word] : textsOf(BlockKind())) {
    rules.push_back(fmt::format("{} {}", word, isAlwaysDenied(kind) ? "deny" : settings.rule(kind)));
  }
  fmt::print("local door: on, remote door: {}  ({})\n", settings.remote ? "on" : "off", file().path().string());
  fmt::print("when blocked: {}\n", Base::joined(rules, ", "));
  if (settings.remote) fmt::print("Remote agents can use the plim browser, with every site signed in there.\n");
  return 0;
}

}  // namespace plim_host::BrowserFile
