#include "plim-host/Options/VaultReads.h"

#include "Base/Text/Text.h"
#include "Base/UnlessEmpty.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Vault/ChangedNote.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Settings/Guards.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimHost/Vault/VaultPlaces.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimVault/Book/VaultCodes.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/NotesRead.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/Options/FillNews.h"
#include "plim-host/Options/VaultNews.h"

namespace plim_host {
namespace {

using PlimCore::TypedItem;
using PlimProtocol::KeepPlace;
using PlimProtocol::KeepValue;
using PlimWords::Lang;
using PlimWords::phrase;
using PlimWords::whyOf;

void take(Host& host, const std::shared_ptr<const VaultSnapshot>& snapshot) {
  VaultShown& shown = host.vaultShown;
  if (*shown.snapshot == *snapshot) return;
  shown.snapshot = snapshot;
  host.vaultCheck.due = true;  // another device or program may have changed it
  refreshFillIDs(host);
  host.work.start([&store = *host.vault.store, &policy = host.policy] {
    try {
      refreshDigests(store);
      foldPasskeys(store, policy);
    } catch (const std::exception& error) {
      logLine("vault: digests not read (" + std::string(error.what()) + ")");
    }
  });
}

TypedItem typedItem(const KeepValue& value) {
  TypedItem typed{.name = value.name, .secret = value.value, .oneTime = value.oneTime};
  if (value.login) {
    typed.kind = PlimCore::VaultKind::login(value.login->account);
    for (const KeepPlace& place : value.login->places) {
      if (const auto* site = std::get_if<KeepPlace::Site>(&place.value)) {
        typed.places.push_back(TypedItem::Site{site->address, site->thisHostOnly});
      } else {
        typed.places.push_back(TypedItem::App{std::get<KeepPlace::App>(place.value).bundleID});
      }
    }
  }
  if (value.note.value_or(false)) typed.kind = PlimCore::VaultKind::note();
  if (value.edit.value_or(false)) {
    typed.mode = TypedItem::Mode::edit;
  } else if (value.replace) {
    typed.mode = TypedItem::Mode::replace;
  }
  return typed;
}

/// A form sends a login's account and places as a whole, also those that nobody changed in it. Where the login was
/// changed elsewhere since it was `shown`, such ones stay as they were in the vault `before` the form came.
void keepOthersChanges(PlimCore::SecretStore& store, const PlimCore::VaultItem& shown,
                       const PlimCore::VaultItem& before) {
  const std::vector<PlimCore::KeptSecret> items = store.items();
  const PlimCore::KeptSecret* kept = current(items, shown.name);
  if (!kept || !kept->item.kind.login() || !before.kind.login()) return;
  const auto has = [](const PlimCore::VaultItem& item, const PlimCore::VaultPlace& place) {
    return std::ranges::find(item.places, place) != item.places.end();
  };
  PlimCore::VaultItem now = kept->item;
  if (now.kind == shown.kind) now.kind = before.kind;
  std::erase_if(now.places, [&](const auto& each) { return has(shown, each) && !has(before, each); });
  for (const PlimCore::VaultPlace& each : before.places) {
    if (!has(shown, each) && !has(now, each)) now.places.push_back(each);
  }
  if (now != kept->item) store.describe(now);
}

/// The name under which it was kept, or why not. `shown` is the item as the person saw it.
std::variant<std::string, TypedItem::Refusal> keep(PlimCore::SecretStore& store, const KeepValue& value,
                                                   const std::optional<PlimCore::VaultItem>& shown,
                                                   const PlimCore::Policy& policy, NotesRead& read) {
  using Kept = std::variant<std::string, TypedItem::Refusal>;
  return store.asOne([&](PlimCore::SecretStore& store) -> Kept {
    TypedItem typed = typedItem(value);
    if (typed.kind.isNote() && typed.mode == TypedItem::Mode::edit) {
      typed.name = nameOfChanged(store, typed, [&](const auto& name, const auto& text) {
        return read.has(name == value.name ? name : NotesRead::beside(value.name, name), text);
      });
    }
    const bool isBeside = typed.name != value.name;
    if (isBeside) typed.mode = TypedItem::Mode::replace;
    const std::vector<PlimCore::KeptSecret> before = store.items();
    if (auto refusal = keep(store, typed, policy, Base::systemWallClock().since1970())) return *std::move(refusal);
    const PlimCore::KeptSecret* was = shown ? current(before, value.name) : nullptr;
    if (was && typed.mode == TypedItem::Mode::edit) keepOthersChanges(store, *shown, was->item);
    const std::vector<PlimCore::KeptSecret> items = store.items();
    if (const auto* other = isBeside ? current(items, value.name) : nullptr) {
      regroup(store, {typed.name}, other->item.collections, {});
    }
    const std::string beside = NotesRead::beside(value.name, typed.name);
    if (isBeside && (!current(before, typed.name) || read.knows(beside))) read.add(beside, value.value);
    return typed.name;
  });
}

std::function<std::string(const std::exception&)> plainly(Lang lang) {
  return [lang](const std::exception& error) {
    if (const auto* done = dynamic_cast<const OptionDone*>(&error)) return say(done->note, lang);
    const auto* refused = dynamic_cast<const OptionRefused*>(&error);
    return refused ? refused->why(lang) : say(whyOf(error), lang);
  };
}

Outcome done(const VaultJob& job) {
  try {
    job.work();
    return {};
  } catch (const std::exception& error) {
    return {dynamic_cast<const OptionDone*>(&error) != nullptr, job.why(error)};
  }
}

}  // namespace

bool isVaultShared(const Host& host) { return host.vault.store->current().id == VaultFile::shared; }

void readVault(Host& host, std::optional<VaultJob> after) {
  const std::optional<std::string> key = after ? keyOf(host, after->asker) : std::nullopt;
  const bool begins = host.work.start([&vault = host.vault, post = host.post, after = std::move(after), key] {
    std::function<void(Host&)> tellAsker = [](Host&) {};
    if (after)
      tellAsker = [outcome = done(*after), asker = after->asker, key](Host& host) {
        host.shownOptions.note.reset();  // it was about what was asked before
        tell(host, asker, outcome, key);
      };
    vault.showing.run(std::move(tellAsker), [&](const std::vector<std::function<void(Host&)>>& asked) {
      const auto snapshot = std::make_shared<const VaultSnapshot>(VaultSnapshot::of(*vault.store, vault.shared.get()));
      post({"vaultRead", [asked, snapshot](Host& host) {
              host.vaultShown.reading -= static_cast<int64_t>(asked.size());
              take(host, snapshot);
              if (host.vaultCheck.due) vaultCheckDue().handle(host);
              for (const auto& tellAsker : asked) tellAsker(host);
            }});
    });
  });
  host.vaultShown.reading += begins;
}

Event vaultChanged() {
  return {"vaultChanged", [](Host& host) {
            host.vaultCheck.due = true;
            readVault(host);
          }};
}

void keepValue(Host& host, const KeepValue& value, const std::string& who, const OptionAsker& asker,
               std::shared_ptr<NotesRead> read) {
  if (!read) read = asker.device ? notesRead(host, *asker.device) : std::make_shared<NotesRead>();
  const std::string called = PlimCore::SecretRef::isName(value.name) ? value.name : "a value";
  const auto* rows = host.vaultShown.snapshot->names.read();
  const PlimCore::KeptSecret* row = rows ? current(*rows, value.name) : nullptr;
  const auto shown = row && row->item.kind.login() ? std::optional(row->item) : std::nullopt;
  auto work = [&store = *host.vault.store, &policy = host.policy, value, shown, called, who, read,
               device = keyOf(host, asker)] {
    std::optional<PlimWords::Phrase> refused;
    std::string name;
    try {
      std::variant<std::string, TypedItem::Refusal> kept;
      Guards::noting(device, store, {value.name}, [&] { kept = keep(store, value, shown, policy, *read); });
      if (auto* refusal = std::get_if<TypedItem::Refusal>(&kept)) {
        refused = refusal->phrase();
      } else {
        name = std::get<std::string>(kept);
      }
    } catch (const std::exception& error) {
      refused = phrase("금고에 넣지 못했어요 (%@): %@", store.place(), whyOf(error));
    }
    if (refused) {
      logLine("vault: " + called + " not kept, typed by " + who);
      throw OptionRefused(*refused);
    }
    const bool wasOpened = read->knows(value.name);
    if (value.note.value_or(false)) read->add(name, value.value);
    logLine("vault: kept " + name + ", typed by " + who + (value.replace ? ", replacing" : ""));
    if (name == value.name) return;
    throw OptionDone(
        wasOpened
            ? phrase("그사이 다른 곳에서 '%@' 메모가 바뀌었어요. 그 메모는 그대로 두고, 여기서 쓴 것은 "
                     "'%@'(으)로 함께 넣었어요",
                     value.name, name)
            : phrase("메모를 연 뒤에 plim이 다시 시작해서, '%@'의 어느 글을 고쳤는지 알 수 없어요. 그 메모는 그대로 "
                     "두고, 여기서 쓴 것은 '%@'(으)로 함께 넣었어요",
                     value.name, name));
  };
  readVault(host, VaultJob{asker, work, plainly(languageOf(host, asker))});
}

void shelve(Host& host, const std::vector<std::string>& names, const std::optional<std::string>& collection,
            const std::string& who, const OptionAsker& asker) {
  auto work = [&store = *host.vault.store, names, collection, who, device = keyOf(host, asker)] {
    Guards::noting(device, store, names, [&] { PlimCore::shelve(store, names, collection); });
    logLine("vault: " + Base::joined(names, ", ") + " moved to " + collection.value_or("no group") + " by " + who);
  };
  readVault(host, VaultJob{asker, work, plainly(languageOf(host, asker))});
}

void joinVault(Host& host, const PlimProtocol::JoinVault& join, const std::string& who, const OptionAsker& asker) {
  const Lang lang = languageOf(host, asker);
  const auto shared = host.vault.shared;
  if (!shared || !isVaultShared(host)) {
    return tell(host, asker,
                {false, say(phrase("이 Mac의 금고가 plim 금고가 아니라서 iPhone을 더할 수 없어요"), lang)});
  }
  auto work = [shared, words = join.words, who, device = keyOf(host, asker)] {
    std::optional<PlimVault::JoinCode> code;
    try {
      code = PlimVault::JoinCode::fromWords(words);
    } catch (const PlimVault::WordCodeError&) {
      throw OptionRefused(phrase("참가 코드를 읽지 못했어요"));
    }
    const PlimVault::JoinAsk ask = shared->joinAsked(*code);
    Guards::noteMember(ask.key, device);
    shared->add(ask, *code);
    logLine("vault: " + ask.name + " joined from the phone " + who);
  };
  readVault(host, VaultJob{asker, work, plainly(lang)});
}

void tell(Host& host, const OptionAsker& asker, const Outcome& outcome, const std::optional<std::string>& key) {
  if (asker.reply) return asker.reply(outcome);
  if (!asker.device) {
    if (!outcome.said.empty()) host.shownOptions.note = outcome.said;
    return;
  }
  Client* asking = nullptr;
  for (auto& [link, client] : host.clients) {
    if (link == *asker.device || (key && client.key == key)) asking = &client;  // it may be back on a newer link
  }
  if (asking) return sendOptions(host, *asking, Base::unlessEmpty(outcome.said));
  if (key && !outcome.said.empty()) host.keptRows.missedNotes[*key] = outcome.said;
}

std::optional<std::string> keyOf(const Host& host, const OptionAsker& asker) {
  const Client* client = host.client(asker.device.value_or(0));
  return client ? client->key : std::nullopt;
}

Lang languageOf(const Host& host, const OptionAsker& asker) {
  if (!asker.device) return host.language;
  const Client* client = host.client(*asker.device);
  return client ? client->language : Lang::ko;
}

}  // namespace plim_host
