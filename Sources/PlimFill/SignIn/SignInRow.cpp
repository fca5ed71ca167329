#include "PlimFill/SignIn/SignInRow.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimFill {
namespace {

/// The row of a login that the passkey goes with: one of the same item, else one of the same account.
SignInRow* rowFor(const KeptPasskey& passkey, std::vector<SignInRow>& rows) {
  const std::string_view user = Base::trimmedBlanks(passkey.passkey.user);
  const auto sameItem = [&](const SignInRow& row) { return row.login->kept.name() == passkey.name(); };
  const auto sameAccount = [&](const SignInRow& row) {
    const std::string account = row.account().value_or("");
    const std::string_view its = Base::trimmedBlanks(account);
    return !its.empty() && Base::sameIgnoringCase(its, user);
  };
  for (SignInRow& row : rows) {
    if (!row.passkey && sameItem(row)) return &row;
  }
  for (SignInRow& row : rows) {
    if (!row.passkey && sameAccount(row)) return &row;
  }
  return nullptr;
}

}  // namespace

std::vector<SignInRow> SignInRow::rows(const std::vector<VaultCandidate>& logins,
                                       const std::vector<KeptPasskey>& passkeys) {
  std::vector<SignInRow> rows, alone;
  for (const VaultCandidate& each : logins) rows.push_back({each, {}});
  for (const KeptPasskey& each : passkeys) {
    if (SignInRow* row = rowFor(each, rows)) {
      row->passkey = each;
    } else {
      alone.push_back({{}, each});
    }
  }
  std::ranges::move(alone, std::back_inserter(rows));
  return rows;
}

std::optional<std::string> SignInRow::name() const {
  if (login) return login->kept.name();
  return passkey ? std::optional(passkey->name()) : std::nullopt;
}

std::optional<std::string> SignInRow::account() const {
  if (login && login->kept.item.kind.login()) return login->kept.item.kind.login()->account;
  return passkey ? std::optional(passkey->passkey.user) : std::nullopt;
}

PlimWords::Phrase SignInRow::button() const {
  if (!login) return PlimWords::phrase("%@ · 패스키", account().value_or(""));
  using PlimWords::phrase;
  const std::string its = account().value_or("");
  const auto who = its.empty() ? phrase("%@", name().value_or("")) : phrase("%@ · %@", name().value_or(""), its);
  return login->kept.item.refused ? phrase("%@ · 지난번에 거절됨", who) : who;
}

}  // namespace PlimFill
