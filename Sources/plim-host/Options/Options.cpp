#include "plim-host/Options/Options.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <iterator>

#include "PlimHost/Log/Log.h"
#include "PlimProtocol/Messages/JSONWire.h"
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

/// Rows into which the person types secret words, which no log holds.
constexpr std::array hiddenRows = {"vaultJoinWords", "vaultCodeWords"};

std::string logged(const ChangeOption& change) {
  bool secret = std::ranges::find(hiddenRows, change.id) != hiddenRows.end();
  return fmt::format("option {} = {}", change.id, secret ? "…" : change.value);
}

std::string encodedOptions(const Host& host, Lang lang) {
  return PlimProtocol::JSONWire::encode(hostOptions(host, lang));
}

/// Why the change was not made, for the log and for its asker; or what there is to say of one that was.
std::string failure(const std::exception& error, const HostOption& row, Lang lang) {
  if (auto* done = dynamic_cast<const OptionDone*>(&error)) return say(done->note, lang);
  logLine(fmt::format("option {}: {}", row.id, error.what()));
  if (auto* refused = dynamic_cast<const OptionRefused*>(&error)) {
    return fmt::format("'{}': {}", row.title, refused->why(lang));
  }
  return say(PlimWords::phrase("'%@' 옵션을 저장하지 못해 바꾸지 않았어요: %@", row.title, PlimWords::whyOf(error)),
             lang);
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
  auto client = asker ? host.clients.find(*asker) : host.clients.end();
  bool connected = client != host.clients.end();
  const Lang lang = connected ? client->second.language : asker ? Lang::ko : host.language;
  const HostOptions options = hostOptions(host, lang);
  const std::string asked = logged(change) + " by " + who;

  if (std::optional<std::string> refusal = options.refusal(change, lang)) {
    logLine(asked + ": not taken, " + *refusal);
    return refusal;
  }
  auto entry =
      std::ranges::find_if(host.optionBook, [&](const HostOptionEntry& each) { return each.takes(change.id); });
  if (!options.accepts(change) || entry == host.optionBook.end() || !(entry->pick || entry->later || entry->laterFor)) {
    logLine(asked + ": nothing to do");
    if (connected) client->second.send(MessageKind::hostOptions, PlimProtocol::JSONWire::encode(options));
    return std::nullopt;
  }
  logLine(asked);
  std::optional<std::string> note;
  try {
    if (!entry->pick) {
      if (std::function<void()> work =
              entry->later ? entry->later(host, change, who) : entry->laterFor(host, change, who, asker)) {
        auto why = [row = *options.row(change.id), lang](const std::exception& error) {
          return failure(error, row, lang);
        };
        readVault(host, VaultJob{asker, std::move(work), why});
        return std::nullopt;
      }
    } else {
      entry->pick(host, change, who);
    }
  } catch (const OptionDone& done) {
    note = say(done.note, lang);
  } catch (const std::exception& error) {
    return failure(error, *options.row(change.id), lang);
  }
  refreshOptions(host);
  return note;
}

}  // namespace plim_host
