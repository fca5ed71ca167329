#include "PlimCore/Filter/RuleFilter.h"

#include <algorithm>
#include <map>

#include "PlimCore/Filter/Around.h"
#include "PlimCore/Settings/CorePolicy.h"
#include "PlimCore/Vault/DigestingStore.h"
#include "PlimCore/Vault/KeyFile.h"
#include "PlimCore/Vault/MemoryStore.h"

namespace PlimCore {
namespace {

KeyRule ruleOf(const CorePolicy& policy, const SecretRulesFile& file) {
  return {file.level.value_or(SecretLevel::normal), static_cast<size_t>(policy.agentSecretMinChars),
          policy.agentSecretWordShare, static_cast<size_t>(policy.agentSecretNearChars)};
}

/// A field holds what an agent wrote, maybe a guess.
bool isField(const TextSource& from) {
  const std::string role = from.role.value_or("");
  return role == "AXTextField" || role == "AXTextArea" || role == "AXSecureTextField" || role == "AXComboBox" ||
         role == "AXCell";
}

/// Fields are places of their own, so that an agent that writes guesses there finds none under an id it has seen
/// beside.
SeenSecrets::Where whereOf(const TextSource& from) {
  const TextPlace& at = from.place;
  if (!from.command.empty()) return {"command " + from.command, "commands"};
  if (from.copy) return {"copy " + std::to_string(*from.copy), ""};
  const std::string around = Around::of(at), place = at.site ? around : around + "\n" + at.title.value_or("");
  return {isField(from) ? "field\n" + place : place, around};
}

/// What is known by its digest: the vault's values, and those seen in this run.
class KnownNow {
 public:
  KnownNow(const RuleFilter::Parts& parts, const std::string& around, bool isStrict, bool isField = false,
           const std::vector<WordForm>& held = {})
      : vault_(parts.digests ? parts.digests->known() : nullptr), seen_(parts.seen->known(around, isStrict)) {
    if (vault_ && !vault_->isEmpty()) known_.push_back({vault_.get(), SecretWhy::vault, SecretSure::kept});
    // The reason that is remembered with a seen value outweighs this one.
    if (!seen_.everywhere->isEmpty()) {
      known_.push_back({seen_.everywhere.get(), SecretWhy::likely, SecretSure::form});
    }
    if (!seen_.here->isEmpty() && !isField) {
      known_.push_back({seen_.here.get(), SecretWhy::vault, SecretSure::place, *seen_.forms});
    }
    for (const std::vector<WordForm>* alike : {seen_.alike.get(), &held}) {
      if (!alike->empty()) known_.push_back({nullptr, SecretWhy::vault, SecretSure::place, {}, *alike});
    }
  }
  const std::vector<SecretFinder::Known>& operator()() const { return known_; }

 private:
  const std::shared_ptr<const KnownTexts> vault_;
  const SeenSecrets::Known seen_;
  std::vector<SecretFinder::Known> known_;
};

std::vector<Base::Range> rangesOf(const SecretFinds& finds) {
  std::vector<Base::Range> ranges;
  for (const SecretFind& each : finds) ranges.push_back(each.range);
  return ranges;
}

}  // namespace

RuleFilter::RuleFilter(const CorePolicy& policy, const SecretRulesFile& file, Parts parts)
    : finder_(ruleOf(policy, file), file),
      isStrict_(file.level == SecretLevel::strict),
      reveal_(file.reveal.value_or(RevealMode::ask)),
      parts_(std::move(parts)),
      shown_(file.shown.value_or(std::vector<ShownValue>())) {}

std::shared_ptr<RuleFilter> RuleFilter::standard(const CorePolicy& policy) {
  Parts parts;
  parts.store = std::make_shared<MemoryStore>();
  parts.seen = std::make_shared<SeenSecrets>(static_cast<size_t>(policy.agentSecretsKept));
  return std::make_shared<RuleFilter>(policy, SecretRulesFile{}, std::move(parts));
}

SecretFinds RuleFilter::find(std::string_view text, const TextSource& from, bool isRead) const {
  const KnownNow known(parts_, whereOf(from).around, isStrict_, isField(from), from.held);
  return withoutShown(text, isRead || from.kind == TextSource::Kind::screenText
                                ? finder_.findRead(text, from.place, known())
                                : finder_.find(text, from.place, known()));
}

SecretFinds RuleFilter::withoutShown(std::string_view text, SecretFinds finds) const {
  std::erase_if(finds, [&](const SecretFind& each) {
    if (!mayBeShown(each.why)) return false;
    const std::string_view value = each.in(text);
    return isShown(value) || (parts_.digests && parts_.digests->isOpen(value));
  });
  return finds;
}

bool RuleFilter::isShown(std::string_view value) const {
  Base::Monitor::Hold hold(monitor_);
  if (shown_.empty()) return false;
  const ShownValue its = ShownValue::of(value);
  return std::ranges::any_of(
      shown_, [&](const ShownValue& each) { return each.digest == its.digest && each.chars == its.chars; });
}

SecretRef RuleFilter::reference(const SecretFind& find, std::string_view value, const TextSource& from) const {
  if (find.isAlike) return parts_.seen->alike(from, whereOf(from));
  std::vector<std::string> names;
  if (find.why == SecretWhy::vault) {
    for (const std::string& key : parts_.digests->keysOf(value)) names.push_back(DigestingStore::nameIn(key));
  }
  const SeenSecrets::Where where = whereOf(from);
  // What was put in somewhere near is known there already, and nowhere else.
  if (names.empty() && find.why == SecretWhy::vault) {
    return parts_.seen->reference(value, find.why, from, where, SecretSure::place, find.by);
  }
  return names.empty() ? parts_.seen->reference(value, find.why, from, where, find.sure, find.by)
                       : parts_.seen->vaultReference(value, std::move(names), from, where);
}

std::string RuleFilter::covered(std::string_view text, const SecretFinds& finds, const TextSource& from) const {
  std::string out;
  std::map<std::string_view, std::string> references;  // a value may stand there a thousand times
  size_t at = 0;
  for (const SecretFind& each : finds) {
    std::string& written = references[each.in(text)];
    if (written.empty()) written = reference(each, each.in(text), from).description();
    out += text.substr(at, each.range.from - at);
    out += written;
    at = each.range.to;
  }
  return out += text.substr(at);
}

std::string RuleFilter::hide(std::string_view text, const TextSource& from) const {
  return covered(text, find(text, from, false), from);
}

std::vector<Base::Range> RuleFilter::spans(std::string_view text, const TextSource& from) const {
  return rangesOf(find(text, from, false));
}

std::vector<Base::Range> RuleFilter::runs(std::string_view read, const TextSource& from) const {
  return rangesOf(find(read, from, true));
}

std::string RuleFilter::veil(std::string_view text) const {
  const KnownNow known(parts_, "", isStrict_);
  return covered(text, withoutShown(text, finder_.findSure(text, TextPlace(), known())), TextSource::result);
}

std::vector<HiddenSecret> RuleFilter::hidden(std::string_view text) const {
  std::vector<HiddenSecret> hidden;
  for (auto& [range, ref] : SecretRef::all(text)) {
    if (std::ranges::find(hidden, ref, &HiddenSecret::ref) != hidden.end()) continue;
    if (auto seen = parts_.seen->find(ref)) hidden.push_back({std::move(ref), seen->why, std::move(seen->source)});
  }
  return hidden;
}

Reveal RuleFilter::reveal(const SecretRef& ref) const {
  std::optional<SeenSecrets::Seen> seen = parts_.seen->find(ref);
  if (!seen) return {Reveal::Unknown{}};
  if (!mayBeShown(seen->why)) return {Reveal::Refused{seen->why}};
  if (reveal_ == RevealMode::off) return {Reveal::Off{}};
  return {Reveal::Ask{std::move(seen->value), seen->why, std::move(seen->source)}};
}

std::optional<std::string> RuleFilter::seenAs(const SecretRef& ref) const {
  std::optional<SeenSecrets::Seen> seen = parts_.seen->find(ref);
  if (!seen || seen->why == SecretWhy::vault) return std::nullopt;
  return std::move(seen->value);
}

ShownValue RuleFilter::showForGood(const SecretRef& ref) {
  const Reveal reveal = this->reveal(ref);
  const Reveal::Ask* ask = reveal.as<Reveal::Ask>();
  if (!ask) throw NotRevealable(ref);
  ShownValue shown = ShownValue::of(ask->value);
  Base::Monitor::Hold hold(monitor_);
  if (std::ranges::find(shown_, shown) == shown_.end()) shown_.push_back(shown);
  return shown;
}

std::optional<std::string> RuleFilter::hold(const std::string& keyFile) {
  if (!KeyFile::isKey(keyFile)) return std::nullopt;
  return parts_.seen->reference(keyFile, SecretWhy::keyFile, TextSource::result).description();
}

}  // namespace PlimCore
