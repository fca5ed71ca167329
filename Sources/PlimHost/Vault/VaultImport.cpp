#include "PlimHost/Vault/VaultImport.h"

#include <fmt/format.h>

#include <algorithm>
#include <fstream>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Time/Date.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimFill/Import/ExchangeFile.h"
#include "PlimFill/Import/ImportFile.h"
#include "PlimFill/Import/ImportPlan.h"
#include "PlimHost/Owner/TerminalOwner.h"
#include "PlimHost/Service/ServicesFile.h"
#include "PlimHost/Vault/E2EVault.h"
#include "PlimHost/Vault/VaultPlaces.h"
#include "PlimVault/Shared/E2EStore.h"
#include "System/HTTPS/Client.h"

namespace plim_host::VaultImport {
namespace {

using PlimFill::ImportPlan;
using PlimFill::ImportRead;

std::string plural(int64_t count, const char* thing) {
  return std::to_string(count) + " " + thing + (count == 1 ? "" : "s");
}

std::string english(const PlimWords::Phrase& phrase) { return PlimWords::say(phrase, PlimWords::Lang::en); }

/// No more of it than shows that it is too long.
std::string beginning(const Base::Path& path, int64_t most) {
  std::ifstream file(path, std::ios::binary);
  std::string bytes(static_cast<size_t>(most) + 1, '\0');
  file.read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  if (!file.is_open() || file.bad()) throw Base::FileError("cannot be read", path, errno);
  bytes.resize(static_cast<size_t>(file.gcount()));
  return bytes;
}

ImportRead readExport(std::string_view bytes, const PlimCore::Policy& policy) {
  if (const auto exchange = PlimFill::ExchangeFile::read(bytes)) {
    return PlimFill::ImportFile::exchange(exchange->items, exchange->from, policy);
  }
  return PlimFill::ImportFile::read(bytes, policy);
}

struct FateText {
  std::string operator()(const ImportPlan::Kept&) const { return "kept already"; }
  std::string operator()(const ImportPlan::Differs&) const { return "kept with another password, which stays"; }
  std::string operator()(const ImportPlan::Refused& it) const { return "stays out: " + english(it.why.phrase()); }
  std::string operator()(const ImportPlan::Repeated&) const { return "twice in the file"; }
  std::string operator()(const ImportPlan::New&) const { return "new"; }
};

struct SkipText {
  std::string operator()(const ImportRead::Skip::OfKind& it) const { return "is of the kind \"" + it.kind + "\""; }
  std::string operator()(const ImportRead::Skip::Empty&) const { return "holds nothing to keep"; }
  std::string operator()(const ImportRead::Skip::UnusableKey&) const { return "has a passkey without a usable key"; }
};

/// Of logins whose names do not tell them.
int64_t titlesLeftOut(const ImportPlan& plan) {
  return std::ranges::count_if(plan.rows, [](const ImportPlan::Row& row) {
    const std::string name = Base::replaced(row.name, "-", " ");
    return std::holds_alternative<ImportPlan::New>(row.fate) && !row.kind.isNote() &&
           name.find(Base::lower(Base::replaced(row.entry.title, "-", " "))) == std::string::npos;
  });
}

bool isNewNote(const ImportPlan::Row& row) {
  return row.take && row.kind.isNote() && std::holds_alternative<ImportPlan::New>(row.fate);
}

/// Says on the terminal what the plan is. Returns the number of lines about what stays out.
int64_t show(const ImportPlan& plan, const Importing& importing) {
  using Code = ImportPlan::Row::Code;
  int64_t fresh = 0, left = 0;
  const auto out = [&](const std::string& line) {
    importing.print(line);
    left++;
  };
  for (const ImportPlan::Row& row : plan.rows) {
    const std::string account = row.entry.account.empty() ? "" : " (" + row.entry.account + ")";
    importing.print(row.name + account + ": " + std::visit(FateText(), row.fate));
    left +=
        std::holds_alternative<ImportPlan::Refused>(row.fate) || std::holds_alternative<ImportPlan::Differs>(row.fate);
    for (const std::string& each : row.dropped) out("  without the site " + each);
    if (row.code == Code::unreadable) out("  without its 2FA secret, which cannot be read");
    if (row.code == Code::another) out("  without its 2FA secret: there is another one, which stays");
    fresh += std::holds_alternative<ImportPlan::New>(row.fate);
  }
  for (const ImportPlan::PasskeyRow& row : plan.passkeys) {
    const std::string user = row.imported.passkey.user.empty() ? "" : " (" + row.imported.passkey.user + ")";
    importing.print("passkey for " + row.imported.passkey.site + user + ": " +
                    (row.held ? "kept already" : "new, in " + row.name));
  }
  for (const ImportRead::Skip& each : plan.skipped) {
    out(fmt::format("entry {} stays out: it {}", each.line, std::visit(SkipText(), each.why)));
  }
  for (const std::string& each : plan.columns) out("the column \"" + each + "\" stays out");
  if (const int64_t titles = titlesLeftOut(plan)) {
    out(plural(titles, "title") + " stayed out: logins go by their sites");
  }
  importing.print(plural(fresh, "new item") + ", room for " + std::to_string(plan.room));
  return left;
}

/// The file can go, unless something is in it alone.
std::string farewell(int64_t out) {
  if (out == 0) return "The file still holds every password in the clear: remove it.";
  return fmt::format(
      "{} stayed out, as listed above. The file holds every password in the clear: remove it once you have what you "
      "need of that.",
      plural(out, "thing"));
}

}  // namespace

void run(const Base::Path& file, const Importing& importing) {
  const PlimCore::Policy& policy = importing.policy;
  std::string bytes = beginning(file, policy.vaultImportFileMax);
  ImportPlan plan = ImportPlan::of(readExport(bytes, policy), importing.vault, policy);
  Base::wipe(bytes);
  int64_t left = show(plan, importing);
  const int64_t notes = std::ranges::count_if(plan.rows, isNewNote);
  if (importing.withoutNotes) {
    for (ImportPlan::Row& each : plan.rows) each.take = each.take && !isNewNote(each);
    if (notes > 0) importing.print(plural(notes, "note") + " stayed out, as you asked");
    left += notes;
  }
  const ImportPlan::Outcome coming = plan.preview(importing.vault, policy);
  if (coming.added > plan.room && coming.added - notes <= plan.room && !importing.withoutNotes) {
    throw std::runtime_error("There is room for " + plural(plan.room, "item") + ". Leave out the " +
                             plural(notes, "note") + ", and the rest comes in: add --without-notes");
  }
  if (coming.added + coming.changed == 0) return importing.print("There is nothing to add. " + farewell(left));
  if (const std::optional<std::string> why = importing.confirm()) throw std::runtime_error(*why);
  const ImportPlan::Outcome outcome =
      plan.keep(importing.vault, PlimCore::VaultAgents::all, policy, Base::Date::now().since1970);
  for (const auto& each : outcome.refused) {
    importing.print(each.name + " was not kept: " + english(each.why.phrase()));
  }
  importing.print(plural(outcome.added, "item") + " added, " + std::to_string(outcome.changed) + " changed. " +
                  farewell(left + int64_t(outcome.refused.size())));
}

int command(const std::vector<std::string>& arguments) {
  constexpr const char* withoutNotes = "--without-notes";
  if (arguments == std::vector<std::string>{"open"}) return openVaultInTerminal();
  const bool leavesNotes = arguments.size() == 3 && arguments[2] == withoutNotes;
  if ((arguments.size() != 2 && !leavesNotes) || arguments[0] != "import") {
    fmt::print(stderr, "usage: plim-host vault open | import FILE [{}]\n", withoutNotes);
    return 2;
  }
  try {
    const ServicesFile::Outside outside = ServicesFile::load();
    const System::HTTPS::Client web(outside.authorities);
    const auto keychain = keychainInTerminal();
    const auto shared = [&] { return E2EVault{outside.settings, web, keychain, std::nullopt}.store(); };
    const auto vault = vaultStore({keychain, shared}, std::make_shared<PlimCore::VaultDigests>(outside.settings));
    run(arguments[1],
        {*vault, outside.settings, [] { return confirmInTerminal(PlimWords::phrase("이 항목들을 금고에 넣어요")); },
         [](const std::string& line) { fmt::print("{}\n", line); }, leavesNotes});
    return 0;
  } catch (const PlimFill::ImportFile::Refusal& refusal) {
    fmt::print(stderr, "{}\n", english(refusal.why));
  } catch (const ImportPlan::NoRoom& refusal) {
    fmt::print(stderr, "{}\n", english(refusal.phrase));
  } catch (const std::exception& error) {
    fmt::print(stderr, "{}\n", error.what());
  }
  return 1;
}

}  // namespace plim_host::VaultImport
