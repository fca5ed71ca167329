#include "PlimMCP/Vault/HealthTool.h"

#include <set>

#include "Base/ByKind.h"
#include "Base/Time/Date.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultHealth.h"
#include "PlimMCP/Vault/KeyReach.h"

namespace PlimMCP {
namespace {

using PlimCore::VaultFinding;
using Visible = std::set<std::string>;

constexpr std::string_view notChecked =
    "the vault has not been checked yet: it is checked when it changes or opens, and daily";
constexpr std::string_view howTo =
    "To change a password: sign in (sign_in), open the site's change-password page, type {{vault:NAME}} into its "
    "current-password field, call make_password with name NAME (and the site), then type {{vault:NAME}} into the new "
    "and confirm fields and submit; the old password stays kept: when the site refuses the new one, make_password with "
    "name NAME and previous: true puts "
    "the one before back (again: one further back). Fix breached first. For "
    "refused_at, the site said no to its password last time: ask the person whether it changed before trying again. "
    "For two_factor, ask the person: they add the site's 2FA secret to the login on the vault page";

JSON::Array among(const std::vector<std::string>& names, const Visible& visible) {
  JSON::Array seen;
  for (const std::string& name : names) {
    if (visible.contains(name)) seen.push_back(name);
  }
  return seen;
}

void add(JSON::Object& view, const std::string& item, const VaultFinding& finding, const Visible& visible) {
  std::visit(
      Base::ByKind{
          [&](const VaultFinding::Breached& it) { view["breached"] = it.count; },
          [&](const VaultFinding::Reused& it) {
            const std::vector<std::string> others = it.items.besides(item);
            const JSON::Array seen = among(others, visible);
            if (seen.size() < others.size()) view["reused_with_others"] = others.size() - seen.size();
            view["reused_with"] = seen;
          },
          [&](const VaultFinding::Old& it) { view["set"] = Base::Date{it.since}.iso8601(); },
          [&](const PlimCore::RefusedSignIn& it) { view["refused_at"] = it.site; },
          [&](const VaultFinding::SameAccount& it) { view["same_account"] = among(it.items.besides(item), visible); },
          [&](const VaultFinding::Weak&) { view["weak"] = true; },
          [&](const VaultFinding::TwoFactor&) { view["two_factor"] = "offered by the site, not kept"; }},
      finding.value);
}

}  // namespace

ToolResult vaultHealth(CoreRunner& runner, const Call& call) {
  if (!runner.vault) return ToolResult::failure("failed", "this computer has no vault");
  const std::optional<PlimCore::VaultHealthReport> report = runner.health ? runner.health->lastHealth() : std::nullopt;
  if (!report) return {.structured = {{"to_fix", JSON::Array()}, {"checked", false}, {"note", notChecked}}};
  Visible visible;
  try {
    for (const PlimCore::KeptSecret& kept : runner.vault->items()) {
      if (mayUse(kept, runner, call.caller)) visible.insert(kept.name());
    }
  } catch (const std::exception& error) {
    return ToolResult::failure("failed", std::string("the vault could not be read: ") + error.what());
  }
  JSON::Array toFix;
  for (const PlimCore::VaultHealthItem& item : report->items) {
    if (!visible.contains(item.name)) continue;
    JSON::Object view = {{"name", item.name}};
    for (const VaultFinding& finding : item.findings) add(view, item.name, finding, visible);
    toFix.push_back(std::move(view));
  }
  JSON::Object answer = {{"to_fix", std::move(toFix)}, {"checked", true}, {"note", howTo}};
  if (report->breachesMissed) answer["breaches"] = "not looked up at the last check (no network); the rest stands";
  return {.structured = std::move(answer)};
}

}  // namespace PlimMCP
