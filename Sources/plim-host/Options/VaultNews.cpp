#include "plim-host/Options/VaultNews.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/Options/Options.h"

namespace plim_host {
namespace {

using PlimCore::VaultFinding;
using PlimCore::VaultHealthItem;
using PlimCore::VaultHealthReport;

void checkEnded(Host& host);

/// One check at a time: what changes meanwhile is looked at by the next.
void runVaultCheck(Host& host) {
  VaultCheck& check = host.vaultCheck;
  if (!check.due || check.running || !host.vault.gate->isOpen()) return;
  check.due = false;
  check.running = host.work.start([&health = host.vault.health, post = host.post] {
    try {
      post(vaultChecked(health.run()));
    } catch (const std::exception& error) {
      logLine("vault health: not checked (" + std::string(error.what()) + ")");
      post({"vaultNotChecked", checkEnded});
    }
  });
}

/// Whatever came of it, the next is due in a day.
void checkEnded(Host& host) {
  host.vaultCheck.running = false;
  host.vaultCheck.next = host.timer.after(host.policy.vaultHealthEvery, [post = host.post] { post(vaultCheckDue()); });
  runVaultCheck(host);
}

std::set<std::string> breachedNames(const VaultHealthReport& report) {
  std::set<std::string> names;
  for (const VaultHealthItem& item : report.items) {
    if (std::ranges::any_of(item.findings,
                            [](const auto& each) { return each.template as<VaultFinding::Breached>(); })) {
      names.insert(item.name);
    }
  }
  return names;
}

/// The leaks that the person does not know of yet. A report that could not look them up changes nothing.
std::vector<std::string> newlyBreached(VaultCheck& check, const VaultHealthReport& report) {
  std::vector<std::string> added;
  if (report.breachesMissed) return added;
  const std::set<std::string> now = breachedNames(report);
  if (check.breached) std::ranges::set_difference(now, *check.breached, std::back_inserter(added));
  check.breached = now;
  return added;
}

void take(Host& host, const VaultHealthReport& report) {
  VaultCheck& check = host.vaultCheck;
  checkEnded(host);
  if (check.report == report) return;
  check.report = report;
  host.vault.health.keep(report);
  logLine("vault health: " + std::to_string(report.items.size()) + " to fix" +
          (report.breachesMissed ? "; breaches not looked up: " + *report.breachesMissed : ""));
  const std::vector<std::string> leaked = newlyBreached(check, report);
  if (leaked.empty()) return;
  const std::string names = Base::joined(leaked, ", ");
  host.notify(host, PlimWords::phrase("유출된 비밀번호가 있어요"),
              PlimWords::phrase("%@: 금고 점검에서 바꿔 주세요", names));
  host.shownOptions.note = say(PlimWords::phrase("유출된 비밀번호가 있어요: %@", names), host.language);
}

}  // namespace

Event vaultLockChanged(bool open) {
  return {"vaultLock", [open](Host& host) {
            logLine(std::string("vault: ") + (open ? "opened" : "locked"));
            if (!open) host.vault.holds->drop();
            if (open) runVaultCheck(host);
          }};
}

Event vaultJoined(std::vector<std::string> names) {
  return {"vaultJoined", [names = Base::joined(names, ", ")](Host& host) {
            logLine("vault: other devices let in " + names);
            const auto title = PlimWords::phrase("금고에 새 기기가 들어왔어요: %@", names);
            host.notify(host, title, PlimWords::phrase("모르는 기기라면 금고의 기기 목록에서 빼 주세요"));
            host.shownOptions.note = say(title, host.language);
          }};
}

Event vaultCheckDue() {
  return {"vaultCheckDue", [](Host& host) {
            host.vaultCheck.due = true;
            runVaultCheck(host);
          }};
}

Event vaultChecked(VaultHealthReport report) {
  return {"vaultChecked", [report = std::move(report)](Host& host) { take(host, report); }};
}

std::vector<std::string> twinsOf(const VaultHealthItem& item) {
  for (const VaultFinding& finding : item.findings) {
    if (auto* twins = finding.as<VaultFinding::SameAccount>()) return twins->items.besides(item.name);
  }
  return {};
}

}  // namespace plim_host
