#include "plim-host/Options/Options.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>

#include "Base/UnlessEmpty.h"
#include "PlimHost/Log/Log.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Options/OptionEntry.h"
#include "plim-host/Options/VaultReads.h"
#include "plim-host/Start/LaunchFile.h"

namespace plim_host {
namespace {

using PlimProtocol::ChangeOption;
using PlimProtocol::HostOption;
using PlimProtocol::HostOptions;
using PlimProtocol::MessageKind;
using PlimWords::Lang;

std::string logged(const ChangeOption& change) {
  const bool isSecret = PlimProtocol::OptionPages::takesSecret(change.id);
  return fmt::format("option {} = {}", change.id, isSecret ? "…" : change.value);
}

std::string encodedOptions(const Host& host, Lang lang) {
  return PlimProtocol::JSONWire::encode(hostOptions(host, lang));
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
  return {false, say(isBeside ? why : phrase("'%@' 옵션을 저장하지 못해 바꾸지 않았어요: %@", row.title, why), lang)};
}

/// Missing when the outcome comes later, by itself.
std::optional<Outcome> changed(Host& host, const ChangeOption& change, const std::string& who,
                               const OptionAsker& asker) {
  const Lang lang = languageOf(host, asker);
  const HostOptions options = hostOptions(host, lang);
  const std::string asked = logged(change) + " by " + who;
  if (std::optional<std::string> refusal = options.refusal(change, lang)) {
    logLine(asked + ": not taken, " + *refusal);
    return Outcome{false, *std::move(refusal)};
  }
  auto entry =
      std::ranges::find_if(host.optionBook, [&](const HostOptionEntry& each) { return each.takes(change.id); });
  if (!options.accepts(change) || entry == host.optionBook.end() || !(entry->pick || entry->later || entry->laterFor)) {
    logLine(asked + ": nothing to do");
    auto client = asker.device ? host.clients.find(*asker.device) : host.clients.end();
    if (client != host.clients.end()) {
      client->second.send(MessageKind::hostOptions, PlimProtocol::JSONWire::encode(options));
    }
    return Outcome();
  }
  logLine(asked);
  Outcome outcome;
  const auto thrown = [row = *options.row(change.id), isBeside = bool(asker.reply), lang](const std::exception& error) {
    return thrownBy(error, row, isBeside, lang);
  };
  try {
    if (!entry->pick) {
      if (std::function<void()> work =
              entry->later ? entry->later(host, change, who) : entry->laterFor(host, change, who, asker)) {
        readVault(host, VaultJob{asker, std::move(work), [=](const auto& error) { return thrown(error).said; }});
        return std::nullopt;
      }
    } else {
      entry->pick(host, change, who);
    }
  } catch (const std::exception& error) {
    outcome = thrown(error);
    if (!outcome.isDone) return outcome;
  }
  refreshOptions(host);
  return outcome;
}

}  // namespace

HostOptions hostOptions(const Host& host, Lang lang) {
  std::vector<HostOption> rows;
  for (const HostOptionEntry& entry : host.optionBook) {
    std::ranges::move(entry.rows(host, lang), std::back_inserter(rows));
  }
  HostOptions options = HostOptions::of(std::move(rows), lang);
  options.historyPage = true;
  return options;
}

void refreshOptions(Host& host) {
  host.shownOptions = hostOptions(host, host.language).noting(host.shownOptions.note);
  host.broadcast(MessageKind::hostOptions, [&](Lang lang) { return encodedOptions(host, lang); });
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
