#include "PlimMCP/PersonSteps/SignInWatching.h"

#include <fmt/format.h>

#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimMCP/PersonSteps/Asking.h"
#include "PlimMCP/Runner/Observer.h"

namespace PlimMCP {
namespace {

using PlimCore::RefusedSignIn;
using PlimFill::SignInOutcome;
using PlimFill::SignInWatch;

std::optional<std::string> appOf(const JSON::Object& arguments) {
  std::optional<std::string> app = arguments.textAt("app");
  return app ? app : arguments.textAt("bundle_id");
}

/// The login whose password the text puts in, as its only vault value.
std::optional<std::string> loginIn(const std::string& text, PlimCore::SecretStore& vault) {
  std::optional<std::string> name;
  for (const auto& [range, ref] : PlimCore::SecretRef::all(text)) {
    if (ref.kind != PlimCore::SecretRef::Kind::named) continue;
    if (name) return std::nullopt;
    name = ref.text;
  }
  if (!name) return std::nullopt;
  try {
    const std::vector<PlimCore::KeptSecret> items = vault.items();
    const PlimCore::KeptSecret* kept = PlimCore::named(items, *name);
    return kept && kept->item.kind.login() ? name : std::nullopt;
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

/// The login whose password the call put in.
std::optional<std::string> passwordPut(const CoreRunner& runner, const Call& call, const ToolResult& result) {
  if (result.isError) return std::nullopt;
  if (call.tool == "sign_in") return result.structured.textAt("signed_in");
  if (call.tool != "type" && call.tool != "set_value") return std::nullopt;
  std::optional<std::string> text = call.arguments.textAt("text");
  if (!text) text = call.arguments.textAt("value");
  return text ? loginIn(*text, *runner.vault) : std::nullopt;
}

std::optional<PlimCore::SignInLook> look(const CoreRunner& runner, const std::string& app) {
  return runner.observer ? runner.observer->signInLook(app) : std::nullopt;
}

void record(CoreRunner& runner, const Caller& caller, const SignInWatch& watch, SignInOutcome outcome,
            RefusedSignIn::Teller by) {
  const std::string line =
      fmt::format("{} sign_in.{} {}", Base::textOf(runner.door), Base::textOf(outcome), watch.name);
  std::string end = fmt::format(" at {} by {}", watch.place, Base::textOf(by));
  try {
    if (!PlimFill::signedIn(*runner.vault, watch.name, outcome, {watch.place, runner.wall.since1970(), by})) return;
  } catch (const std::exception& error) {
    end = std::string(" not written: ") + error.what();
  }
  if (runner.note) runner.note(line + end, caller);
}

std::string advice(const SignInWatch& watch) {
  return fmt::format(
      "{} refused the password of {}; the vault now shows the person a warning on it. Do not put it in "
      "again: ask the person (hand_over with kind sign_in, or kind input for the right password)",
      watch.place, watch.name);
}

SignInBook::Watch going(CoreRunner& runner, const std::string& app) {
  return runner.signIns.going(app, runner.clock.now() - runner.policy.signInWatchFor);
}

/// Looks how the sign-in there ended, and tells the agent of a refusal.
ToolResult judged(CoreRunner& runner, const Caller& caller, const std::string& app, ToolResult result) {
  const SignInBook::Watch watch = going(runner, app);
  const auto now = watch ? look(runner, app) : std::nullopt;
  if (!now) return result;
  auto next = std::make_shared<SignInWatch>(*watch);
  const SignInOutcome outcome = next->judge(*now);
  const bool open = outcome == SignInOutcome::open;
  if (!runner.signIns.replace(app, watch, open ? next : nullptr) || open) return result;
  record(runner, caller, *watch, outcome, RefusedSignIn::Teller::page);
  if (outcome == SignInOutcome::passed) return result;
  runner.signIns.refused(app, watch);
  if (!result.structured.object()) return result;
  JSON::Object answer = result.members();
  answer["sign_in"] = advice(*watch);
  result.structured = std::move(answer);
  return result;
}

}  // namespace

ToolResult watchSignIn(CoreRunner& runner, const Call& call, ToolResult result) {
  const std::optional<std::string> app = runner.vault ? appOf(call.arguments) : std::nullopt;
  if (!app) return result;
  if (const auto name = passwordPut(runner, call, result)) {
    runner.signIns.begin(*app, {*name, Asking::placeText(runner, *app), runner.clock.now(),
                                look(runner, *app).value_or(PlimCore::SignInLook())});
    return result;
  }
  return call.tool == "sign_in" ? result : judged(runner, call.caller, *app, std::move(result));
}

ToolResult reportRefused(CoreRunner& runner, const Caller& caller, const std::string& app) {
  const SignInBook::Watch watch = going(runner, app);
  if (!watch || !runner.signIns.replace(app, watch)) {
    if (auto known = runner.signIns.lastRefused(app, runner.clock.now() - runner.policy.signInWatchFor)) {
      return {.structured = {{"marked", known->name}, {"already", true}, {"sign_in", advice(*known)}}};
    }
    throw ToolFailure("no_sign_in", fmt::format("no kept login's password went into {} in the last {} s, so there is "
                                                "nothing to mark",
                                                app, static_cast<int64_t>(runner.policy.signInWatchFor)));
  }
  record(runner, caller, *watch, SignInOutcome::refused, RefusedSignIn::Teller::agent);
  runner.signIns.refused(app, watch);
  return {.structured = {{"marked", watch->name}, {"sign_in", advice(*watch)}}};
}

}  // namespace PlimMCP
