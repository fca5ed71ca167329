#include "PlimCore/Person/PushBook.h"

namespace PlimCore {

BASE_FIELDS(PushBook::Entry) {
  field("token", it.token);
  field("sandbox", it.sandbox);
  field("lang", it.lang);
}

BASE_FIELDS(PushBook) { field("entries", it.entries); }

bool PushBook::set(const std::string& device, const std::string& token, bool sandbox, PlimWords::Lang lang) {
  Entry entry{token, sandbox, lang};
  auto known = entries.find(device);
  if (known != entries.end() && known->second == entry) return false;
  drop(token);
  entries[device] = std::move(entry);
  return true;
}

bool PushBook::said(PlimWords::Lang lang, const std::string& device) {
  auto entry = entries.find(device);
  if (entry == entries.end() || entry->second.lang == lang) return false;
  entry->second.lang = lang;
  return true;
}

bool PushBook::drop(const std::string& token) {
  return std::erase_if(entries, [&](const auto& each) { return each.second.token == token; }) > 0;
}

std::vector<PushBook::Entry> PushBook::targets(const std::set<std::string>& paired,
                                               const std::set<std::string>& connected) const {
  std::vector<Entry> targets;
  for (const auto& [device, entry] : entries) {
    if (paired.contains(device) && !connected.contains(device)) targets.push_back(entry);
  }
  return targets;
}

std::optional<PushedAsk::Outcome> PushedAsk::meet(const PromptCard& shown, double now) const {
  if (shown.id != card) return std::nullopt;
  return Outcome{pressed && now < until ? shown.button(*pressed) : std::nullopt};
}

std::optional<PushedAsk::Outcome> PushedAsk::meet(const std::vector<PromptCard>& any, double now) const {
  for (const PromptCard& shown : any) {
    if (std::optional<Outcome> outcome = meet(shown, now)) return outcome;
  }
  return std::nullopt;
}

}  // namespace PlimCore
