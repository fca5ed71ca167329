#include "PlimFill/Import/ExchangedItem.h"

#include <algorithm>
#include <set>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/FillPolicy.h"
#include "PlimFill/Import/ImportFile.h"

namespace PlimFill {
namespace {

using PlimCore::OneTimeSecret;
using Skip = ImportRead::Skip;

constexpr size_t privateKeySize = 32;

/// Takes one item apart.
class ItemReading {
 public:
  ItemReading(const ExchangedItem& item, int line, ImportRead& into)
      : item_(item), line_(line), into_(into), codes_(item.codes), note_(noteOf(item)) {}

  void read() {
    for (const ExchangedItem::Login& each : item_.logins) {
      add(each.account, each.password, item_.sites, code(each.account, item_.logins.size() == 1));
    }
    while (!codes_.empty()) {
      const std::string account = codes_.front().account;
      add(account, "", item_.sites, code(account, true));
    }
    if (!wasAdded_ && !note_.empty()) add("", "", {}, "");
    readPasskeys();
    for (const std::string& each : std::set(item_.others.begin(), item_.others.end())) skip(Skip::OfKind{each});
    if (!wasAdded_ && item_.passkeys.empty() && item_.others.empty()) skip(Skip::Empty{});
  }

 private:
  static std::string noteOf(const ExchangedItem& item) {
    std::vector<std::string> notes = item.notes;
    std::erase(notes, "");
    return Base::joined(notes, "\n\n");
  }

  /// The address of the account's code, which is used up; of any when it is the only one to ask.
  std::string code(const std::string& account, bool isOnly) {
    auto found = std::ranges::find(codes_, Base::lower(account), [](auto& each) { return Base::lower(each.account); });
    if (found == codes_.end() && isOnly) found = codes_.begin();
    if (found == codes_.end()) return "";
    const ExchangedItem::Code code = *found;
    codes_.erase(found);
    const auto secret = OneTimeSecret::of(code.secret, code.algorithm, code.digits, code.period);
    if (secret) return secret->address(code.account.empty() ? account : code.account, code.issuer);
    skip(Skip::OfKind{"2FA"});
    return "";
  }

  /// The note goes with the first entry.
  void add(const std::string& account, const std::string& password, const std::vector<std::string>& sites,
           const std::string& code) {
    ImportedEntry entry{item_.title, account, password, sites, code, wasAdded_ ? "" : note_, line_};
    wasAdded_ = true;
    if (!password.empty() || !code.empty() || !entry.note.empty()) into_.entries.push_back(std::move(entry));
  }

  void readPasskeys() {
    for (const ExchangedItem::Key& each : item_.passkeys) {
      if (each.key && each.key->size() == privateKeySize) {
        into_.passkeys.push_back({each.passkey, *each.key, item_.title, line_});
      } else {
        skip(Skip::UnusableKey{});
      }
    }
  }

  void skip(decltype(Skip::why) why) { into_.skipped.push_back({line_, std::move(why), item_.title}); }

  const ExchangedItem& item_;
  const int line_;
  ImportRead& into_;
  std::vector<ExchangedItem::Code> codes_;  // those that no login took yet
  const std::string note_;
  bool wasAdded_ = false;
};

}  // namespace

ImportRead ImportFile::exchange(const std::vector<ExchangedItem>& items, const std::string& from,
                                const PlimCore::FillPolicy& policy) {
  ImportRead read{.source = ImportRead::Exchange{from}};
  for (size_t i = 0; i < items.size(); i++) ItemReading(items[i], static_cast<int>(i + 1), read).read();
  for (const ExchangedItem& each : items) {
    for (const std::string& field : each.fields) {
      if (std::ranges::find(read.columns, field) == read.columns.end()) read.columns.push_back(field);
    }
  }
  checkCount(read.entries.size() + read.passkeys.size(), policy);
  return read;
}

}  // namespace PlimFill
