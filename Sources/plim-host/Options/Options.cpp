#include "plim-host/Options/Options.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>
#include <map>
#include <ranges>

#include "Base/Files/NotFlushed.h"
#include "Base/UnlessEmpty.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Launch/LaunchFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Settings/Guards.h"
#include "PlimLink/QUICLink.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Options/OptionEntry.h"
#include "plim-host/Options/VaultReads.h"

namespace plim_host {
namespace {

using PlimProtocol::ChangeOption;
using PlimProtocol::HostOption;
using PlimProtocol::HostOptionRows;
using PlimProtocol::HostOptions;
using PlimProtocol::MessageKind;
using PlimWords::Lang;

/// What was typed can be a secret, so only what the row offers to pick or to press is told.
std::string logged(const ChangeOption& change, const HostOptions& options) {
  const HostOption* row = options.row(change.id);
  const auto isIt = [&](const HostOption::Choice& each) { return each.id == change.value; };
  const bool isOffered = row && (std::ranges::any_of(row->choices, isIt) || (row->action && isIt(*row->action)) ||
                                 change.value == HostOption::shows || change.value == HostOption::opens);
  return fmt::format("option {} = {}", change.id, isOffered ? change.value : "…");
}

using Book = std::shared_ptr<const HostOptions>;

/// Whether they differ in more than rows that never rest. Both have a part for each entry of the book.
bool differ(const HostOptions& before, const HostOptions& now, const HostOptionEntries& book) {
  if (before.pages != now.pages) return true;
  const auto &old = before.options.parts(), &parts = now.options.parts();
  for (size_t at = 0; at < book.size(); at++) {
    if (!book[at].isRestless && old[at] != parts[at] && old[at]->rows != parts[at]->rows) return true;
  }
  return false;
}

bool isLooking(const Host& host, const Client& client, double now) {
  return client.optionsAsked && now - *client.optionsAsked < host.policy.optionsWatched;
}

/// Whether the device is to have these.
bool wants(const Host& host, const Client& client, const HostOptions& options, double now) {
  if (!client.options) return true;
  if (*client.options == options) return false;
  return isLooking(host, client, now) || differ(*client.options, options, host.optionBook);
}

/// A page goes to a device whole. After a long one, as of a full vault, the next waits, so that the line is free for
/// all else; what changes meanwhile comes with it.
void sent(const Host& host, Client& client, const std::string& page) {
  constexpr double pace = 100'000, paceWatched = 500'000;  // bytes a second
  constexpr double freely = 1;                             // seconds' worth of them
  const double now = Base::monotonicClock().now();
  const double takes = static_cast<double>(page.size()) / (isLooking(host, client, now) ? paceWatched : pace);
  client.optionsRest = now + std::max(0.0, takes - freely);
}

/// Whether its last note may have been lost with its line: one that is there answers several times a second.
bool mayMiss(const Client& client) {
  constexpr double answerTakes = 1;
  if (!client.key || !client.link || !client.note) return false;
  return Base::monotonicClock().now() - client.link->silence() < client.note->at + answerTakes;
}

/// The rows of one entry: those from before where nothing changed.
void refresh(KeptRows::Entry& kept, const HostOptionEntry& entry, const Host& host, Lang lang) {
  std::optional<RowBasis> basis;
  if (entry.basis) basis = entry.basis(host);
  if (kept.rows && basis && kept.basis == basis) return;
  auto rows = std::make_shared<const HostOptionRows::Part>(entry.rows(host, lang), lang);
  if (!kept.rows || kept.rows->rows != rows->rows) kept.rows = std::move(rows);
  kept.basis = std::move(basis);
}

/// What there is to say of a change that threw. Beside its own control a row needs no name.
Outcome thrownBy(const std::exception& error, const HostOption& row, bool isBeside, Lang lang) {
  using PlimWords::phrase;
  if (auto* done = dynamic_cast<const OptionDone*>(&error)) return {true, say(done->note, lang)};
  logLine(fmt::format("option {}: {}", row.id, error.what()));
  if (auto* refused = dynamic_cast<const OptionRefused*>(&error)) {
    const std::string why = refused->why(lang);
    return {false, isBeside ? why : fmt::format("'{}': {}", row.title, why)};
  }
  const PlimWords::Phrase why = PlimWords::whyOf(error);
  if (dynamic_cast<const Base::NotFlushed*>(&error)) {
    return {true, say(phrase("'%@' 옵션을 바꿨지만, 전원이 끊기면 전으로 돌아갈 수 있어요: %@", row.title, why), lang)};
  }
  return {false, say(isBeside ? why : phrase("'%@' 옵션을 저장하지 못해 바꾸지 않았어요: %@", row.title, why), lang)};
}

/// Missing when the outcome comes later, by itself.
std::optional<Outcome> changed(Host& host, const ChangeOption& change, const std::string& who,
                               const OptionAsker& asker) {
  const Lang lang = languageOf(host, asker);
  const HostOptions options = hostOptions(host, lang);
  const std::string asked = logged(change, options) + " by " + who;
  auto entry =
      std::ranges::find_if(host.optionBook, [&](const HostOptionEntry& each) { return each.takes(change.id); });
  if (std::optional<std::string> refusal = options.refusal(change, lang)) {
    // Another device removed it, or it is yet to be read.
    if (!options.row(change.id) && entry != host.optionBook.end()) {
      refusal = say(PlimWords::phrase("지금은 여기에 없어요. 새 목록에서 다시 골라 주세요"), lang);
    }
    logLine(asked + ": not taken, " + *refusal);
    return Outcome{false, *std::move(refusal)};
  }
  if (!options.accepts(change) || entry == host.optionBook.end() || !entry->pick) {
    logLine(asked + ": nothing to do");
    if (Client* client = host.client(asker.device.value_or(0))) sendOptions(host, *client);
    return Outcome();
  }
  logLine(asked);
  Outcome outcome;
  const auto thrown = [row = *options.row(change.id), isBeside = bool(asker.reply), lang](const std::exception& error) {
    return thrownBy(error, row, isBeside, lang);
  };
  try {
    OptionPick::Work work;
    Guards::noting(keyOf(host, asker), [&] { work = entry->pick(host, change, who, asker); });
    if (work) {
      readVault(host, VaultJob{asker, std::move(work), [=](const auto& error) { return thrown(error).said; }});
      return std::nullopt;
    }
    // It gets them in any case, so that a switch shows what became of it.
    if (Client* client = host.client(asker.device.value_or(0))) client->options.reset();
  } catch (const std::exception& error) {
    outcome = thrown(error);
    if (!outcome.isDone) return outcome;
  }
  return outcome;
}

}  // namespace

HostOptions hostOptions(const Host& host, Lang lang) {
  std::vector<KeptRows::Entry>& kept = host.keptRows.entries[lang];
  kept.resize(host.optionBook.size());
  HostOptionRows::Parts parts;
  for (size_t at = 0; at < kept.size(); at++) {
    refresh(kept[at], host.optionBook[at], host, lang);
    parts.push_back(kept[at].rows);
  }
  HostOptions options = HostOptions::of(std::move(parts), lang);
  options.historyPage = true;
  return options;
}

void showOptions(Host& host) {
  std::map<Lang, Book> books;
  const auto book = [&](Lang lang) -> const Book& {
    Book& made = books[lang];
    if (!made) made = std::make_shared<const HostOptions>(hostOptions(host, lang));
    return made;
  };
  if (const HostOptions& now = *book(host.language);
      now.options != host.shownOptions.options || now.pages != host.shownOptions.pages) {
    host.shownOptions = now.noting(host.shownOptions.note);
  }
  const double now = Base::monotonicClock().now();
  std::optional<double> next;
  std::map<Lang, std::string> written;
  for (auto& [link, client] : host.clients) {
    const Book& options = book(client.language);
    if (!wants(host, client, *options, now)) continue;
    if (client.options && now < client.optionsRest) {
      next = std::min(next.value_or(client.optionsRest), client.optionsRest);
      continue;
    }
    std::string& bytes = written[client.language];
    if (bytes.empty()) bytes = PlimProtocol::JSONWire::encode(*options);
    client.send(MessageKind::hostOptions, bytes);
    client.options = options;
    sent(host, client, bytes);
  }
  host.keptRows.due =
      next ? host.timer.after(*next - now, [post = host.post] { post(lookAnew()); }) : Base::Timer::Alarm();
  std::erase_if(host.keptRows.entries, [&](const auto& each) { return !books.contains(each.first); });
}

void followOptions(const Host& host, Client& client) {
  client.options = std::make_shared<const HostOptions>(hostOptions(host, client.language));
}

void sendOptions(const Host& host, Client& client, std::optional<std::string> note) {
  followOptions(host, client);
  if (note) client.note = {*note, Base::monotonicClock().now()};
  const std::string page = note ? PlimProtocol::JSONWire::encode(client.options->noting(std::move(note)))
                                : PlimProtocol::JSONWire::encode(*client.options);
  client.send(MessageKind::hostOptions, page);
  sent(host, client, page);
}

void keepMissedNote(Host& host, const Client& gone) {
  if (mayMiss(gone)) host.keptRows.missedNotes[*gone.key] = gone.note->text;
}

void sendMissedNote(Host& host, Client& client) {
  if (!client.key) return;
  for (auto& [link, each] : host.clients) {
    if (&each == &client || each.key != client.key) continue;
    keepMissedNote(host, each);
    each.note.reset();
  }
  if (auto missed = host.keptRows.missedNotes.extract(*client.key)) sendOptions(host, client, missed.mapped());
}

std::optional<std::string> changeOption(Host& host, const ChangeOption& change, const std::string& who,
                                        const OptionAsker& asker) {
  const std::optional<Outcome> outcome = changed(host, change, who, asker);
  if (!outcome) return std::nullopt;
  if (asker.reply) {
    asker.reply(*outcome);
    return std::nullopt;
  }
  return Base::unlessEmpty(outcome->said);
}

}  // namespace plim_host
