#include "PlimTrails/TrailLocator.h"

#include <algorithm>
#include <functional>

#include "Base/Text/Text.h"
#include "PlimCore/Outline/CellPlace.h"
#include "PlimTrails/TrailHeadings.h"
#include "PlimTrails/TrailWords.h"

namespace PlimTrails {

BASE_FIELDS(TrailAnchor) {
  field("role", it.role);
  field("label", it.label);
  field("identifier", it.identifier);
}

BASE_FIELDS(TrailLocator) {
  field("role", it.role);
  field("label", it.label);
  field("identifier", it.identifier);
  field("context", it.context);
  field("ordinal", it.ordinal);
  field("of", it.of);
  field("row", it.row);
  field("beside", it.beside, Base::mayBeMissing);
}

namespace {

using Chain = std::vector<const TrailNode*>;

/// The elements of a chain up to the root that are fit to find others by; the root never is. Of what lies in a row only
/// those with a label are: words tell the row itself, and its identifier may be another entry's by then.
Chain steadyAnchors(Chain chain, const TrailPolicy& policy, bool isInRow = false) {
  if (chain.size() < 2) return {};
  chain.pop_back();
  std::erase_if(chain, [&](const TrailNode* each) {
    if (isInRow && (each->label.empty() || each->role == "AXRow" || each->role == "AXCell")) return true;
    return !each->named() || policy.unsteadyRoles.contains(each->role);
  });
  return chain;
}

std::vector<TrailAnchor> asContext(const Chain& anchors, size_t depth, bool byLabels = false) {
  std::vector<TrailAnchor> context;
  for (const TrailNode* each : anchors) {
    if (context.size() >= depth) break;
    context.push_back({each->role, each->label, byLabels ? std::nullopt : lasting(each->identifier)});
  }
  return context;
}

/// The handles of the elements of that role without a name inside of a scope.
std::vector<int64_t> unnamed(const std::string& role, const TrailNode& scope) {
  std::vector<int64_t> handles;
  const TrailWalk walk(scope);
  for (size_t i = 1; i < walk.size(); i++) {
    if (walk[i].role == role && !walk[i].named()) handles.push_back(walk[i].handle);
  }
  return handles;
}

/// What stands just before and behind an element without a name, up to the next ones like it; nothing where it is the
/// only one or no words stand there.
std::vector<std::string> besideOf(int64_t handle, const std::string& role, const TrailNode& scope) {
  const TrailWalk walk(scope);
  const size_t at = walk.find(handle).value_or(0);
  const std::vector<int64_t> alike = unnamed(role, scope);
  if (at == 0 || alike.size() < 2) return {};
  auto isAlike = [&](size_t i) { return std::ranges::find(alike, walk[i].handle) != alike.end(); };
  std::string before, behind;
  for (size_t i = at - 1; i > 0 && before.empty() && !isAlike(i); i--) before = TrailRows::saidBy(walk[i]);
  for (size_t i = at + 1; i < walk.size() && behind.empty() && !isAlike(i); i++) {
    if (!walk.isInside(i, at)) behind = TrailRows::saidBy(walk[i]);
  }
  if (before.empty() && behind.empty()) return {};
  return {std::move(before), std::move(behind)};
}

bool has(const std::optional<std::string>& identifier) { return identifier && !identifier->empty(); }

/// An identifier counts before the label.
template <class Named>
bool fitsName(const Named& wanted, const TrailNode& node, bool byIdentifier = true) {
  if (node.role != wanted.role) return false;
  if (byIdentifier && has(wanted.identifier)) return node.identifier == wanted.identifier;
  return node.label == wanted.label;
}

/// Whether a button has other words now, but for numbers: it keeps its identifier when "Save" becomes "Save and send".
bool doesOther(const TrailLocator& wanted, const TrailNode& node) {
  constexpr std::string_view pressed[] = {"AXButton", "AXLink", "AXMenuItem", "AXMenuButton"};
  if (std::ranges::find(pressed, node.role) == std::end(pressed) || wanted.label.empty()) return false;
  auto words = [](std::string label) {
    std::erase_if(label, [](char sign) { return std::string_view("0123456789.,").find(sign) != std::string::npos; });
    return Base::joined(Base::words(label), " ");
  };
  return words(wanted.label) != words(node.label);
}

/// The elements around with the documents among them by their kind alone: office programs call one by its file, as in
/// "Budget - Spreadsheets".
std::vector<TrailAnchor> inAnyDocument(std::vector<TrailAnchor> context) {
  for (TrailAnchor& each : context) {
    const size_t kind = each.role == "AXUnknown" ? each.label.rfind(" - ") : std::string::npos;
    if (kind != std::string::npos) each.label.erase(0, kind);
  }
  return context;
}

template <class Item>
TrailMatch only(const std::vector<Item>& hits, int64_t handle) {
  if (hits.empty()) return {TrailMatch::None{}};
  if (hits.size() > 1) return {TrailMatch::Many{static_cast<int64_t>(hits.size())}};
  return {TrailMatch::One{handle}};
}

/// Looks for one element on one screen.
class Search {
 public:
  /// `byLabels`: identifiers say nothing. `anyDocument`: nor does the name of the document.
  Search(const TrailLocator& wanted, bool byLabels, bool anyDocument, const TrailNode& root, const TrailPolicy& policy)
      : wanted_(wanted), byLabels_(byLabels), anyDocument_(anyDocument), screen_(root), policy_(policy) {}

  TrailMatch run() const {
    if (wanted_.row) return inRow();
    return wanted_.named() ? named() : byPlace();
  }

 private:
  bool fitsContext(Chain chain) const {
    const bool isInRow = wanted_.row.has_value();
    std::vector<TrailAnchor> context =
        asContext(steadyAnchors(std::move(chain), policy_, isInRow), wanted_.context.size(), isInRow || byLabels_);
    return anyDocument_ ? inAnyDocument(std::move(context)) == inAnyDocument(wanted_.context)
                        : context == wanted_.context;
  }

  TrailMatch named() const {
    auto hits = [&](bool byIdentifier) {
      std::vector<int64_t> handles;
      for (size_t i = 0; i < screen_.size(); i++) {
        if (!fitsName(wanted_, screen_[i], byIdentifier) || doesOther(wanted_, screen_[i])) continue;
        if (wanted_.context.empty() || fitsContext(screen_.ancestors(i))) handles.push_back(screen_[i].handle);
      }
      return handles;
    };
    std::vector<int64_t> found = hits(true);
    // An identifier may be made anew at each start of an application; then the label still tells the element.
    if (found.empty() && has(wanted_.identifier) && !wanted_.label.empty()) found = hits(false);
    return only(found, found.empty() ? 0 : found.front());
  }

  /// In a list that has changed an identifier may belong to another entry, so it counts only with its label.
  TrailMatch inRow() const {
    if (!wanted_.findable()) return {TrailMatch::None{}};
    std::vector<size_t> rows = {0};
    if (!wanted_.row->words.empty()) rows = TrailRows::find(screen_, *wanted_.row);
    if (rows.size() != 1) return only(rows, 0);
    const size_t row = rows.front();
    if (wanted_.label.empty() && !wanted_.ordinal) return {TrailMatch::One{screen_[row].handle}};  // the row itself

    std::vector<int64_t> alike, same;
    std::optional<size_t> last;
    for (size_t i = row + (wanted_.ordinal ? 1 : 0); screen_.isInside(i, row); i++) {
      const TrailNode& node = screen_[i];
      if (last && screen_.isInside(i, *last)) continue;  // a cell in a cell of the same name is the same one
      if (node.role != wanted_.role || node.label != wanted_.label || !fitsContext(screen_.ancestors(i))) continue;
      if (!node.label.empty()) last = i;
      alike.push_back(node.handle);
      if (has(wanted_.identifier) && node.identifier == wanted_.identifier) same.push_back(node.handle);
    }
    if (same.size() == 1) return {TrailMatch::One{same.front()}};
    // Of several that only their identifiers told apart none is taken.
    if (wanted_.ordinal && has(wanted_.identifier) && alike.size() > 1) return {TrailMatch::None{}};
    const TrailMatch match = wanted_.ordinal ? among(alike) : only(alike, alike.empty() ? 0 : alike.front());
    const auto* one = std::get_if<TrailMatch::One>(&match.value);
    if (!one || wanted_.beside.empty()) return match;
    const size_t at = *screen_.find(one->handle);
    return TrailHeadings::of(screen_, at, row, wanted_.beside) == wanted_.beside ? match
                                                                                 : TrailMatch{TrailMatch::None{}};
  }

  /// The elements that an unnamed one may lie in.
  Chain scopes() const {
    if (wanted_.context.empty()) return {&screen_[0]};
    Chain found;
    for (size_t i = 1; i < screen_.size(); i++) {
      if (!fitsName(wanted_.context.front(), screen_[i])) continue;
      Chain chain = screen_.ancestors(i);
      chain.insert(chain.begin(), &screen_[i]);
      if (fitsContext(std::move(chain))) found.push_back(&screen_[i]);
    }
    return found;
  }

  TrailMatch byPlace() const {
    const Chain found = scopes();
    if (found.size() != 1) return only(found, 0);
    if (!wanted_.findable()) return {TrailMatch::None{}};
    const TrailMatch match = among(unnamed(wanted_.role, *found.front()));
    const auto* one = std::get_if<TrailMatch::One>(&match.value);
    const bool isOther = one && besideOf(one->handle, wanted_.role, *found.front()) != wanted_.beside;
    return isOther ? TrailMatch{TrailMatch::None{}} : match;
  }

  /// The one at its place, as long as there are as many as there were.
  TrailMatch among(const std::vector<int64_t>& alike) const {
    const auto count = static_cast<int64_t>(alike.size());
    if (!wanted_.ordinal || !wanted_.of || *wanted_.ordinal < 0 || *wanted_.ordinal >= *wanted_.of ||
        count < *wanted_.of) {
      return {TrailMatch::None{}};
    }
    if (count > *wanted_.of) return {TrailMatch::Many{count}};
    return {TrailMatch::One{alike[static_cast<size_t>(*wanted_.ordinal)]}};
  }

  const TrailLocator& wanted_;
  const bool byLabels_, anyDocument_;
  const TrailWalk screen_;
  const TrailPolicy& policy_;
};

/// The locator with each of its texts changed.
TrailLocator changed(TrailLocator locator, const std::function<std::string(const std::string&)>& change) {
  locator.label = change(locator.label);
  for (TrailAnchor& each : locator.context) each.label = change(each.label);
  if (locator.row) {
    for (auto* texts : {&locator.row->words, &locator.row->wholes})
      std::ranges::transform(*texts, texts->begin(), change);
  }
  std::ranges::transform(locator.beside, locator.beside.begin(), change);
  return locator;
}

/// The locator without identifiers that do not last, as trails of before have them. In a row they count with a label.
TrailLocator byLastingNames(TrailLocator locator) {
  if (!locator.row) locator.identifier = lasting(locator.identifier);
  for (TrailAnchor& each : locator.context) each.identifier = lasting(each.identifier);
  std::erase_if(locator.context, [](const TrailAnchor& each) { return each.label.empty() && !has(each.identifier); });
  return locator;
}

}  // namespace

std::optional<TrailLocator> TrailLocator::make(int64_t handle, const TrailNode& root, const TrailPolicy& policy,
                                               const std::optional<TrailRowSeen>& row) {
  const TrailWalk walk(root);
  const std::optional<size_t> at = walk.find(handle);
  if (!at) return std::nullopt;
  const TrailNode& node = walk[*at];
  const auto depth = static_cast<size_t>(std::max<int64_t>(policy.contextDepth, 0));
  const Chain anchors = steadyAnchors(walk.ancestors(*at), policy, row.has_value());
  TrailLocator locator{node.role,
                       node.label,
                       row ? node.identifier : lasting(node.identifier),
                       asContext(anchors, depth, row.has_value()),
                       {},
                       {}};
  if (row) {
    locator.row = row->row;
    locator.beside = TrailHeadings::of(walk, *at, row->at);
    if (!node.label.empty() || *at == row->at) return locator;
    std::vector<size_t> alike;
    for (size_t i = row->at + 1; walk.isInside(i, row->at); i++) {
      const Chain its = steadyAnchors(walk.ancestors(i), policy, true);
      if (walk[i].role == node.role && walk[i].label.empty() && asContext(its, depth, true) == locator.context) {
        alike.push_back(i);
      }
    }
    locator.of = static_cast<int64_t>(alike.size());
    locator.ordinal = std::ranges::find(alike, *at) - alike.begin();
    return locator;
  }
  if (node.named()) return locator;
  const TrailNode& scope = locator.context.empty() ? root : *anchors.front();
  const std::vector<int64_t> alike = unnamed(node.role, scope);
  locator.beside = besideOf(handle, node.role, scope);
  locator.of = static_cast<int64_t>(alike.size());
  if (auto place = std::ranges::find(alike, handle); place != alike.end()) locator.ordinal = place - alike.begin();
  return locator;
}

bool TrailLocator::findable() const {
  if (row) return !row->words.empty() || !label.empty();
  return named() || (ordinal && (of == 1 || !context.empty()));
}

TrailMatch TrailLocator::find(const TrailNode& root, const TrailPolicy& policy, const TrailParameters& params) const {
  const TrailLocator full = changed(*this, [&](const auto& text) { return *filled(text, params).string(); });
  const bool byLabels = full != *this;
  const TrailLocator given = byLastingNames(full);
  const TrailMatch match = Search(given, byLabels, false, root, policy).run();
  if (match != TrailMatch{TrailMatch::None{}} || inAnyDocument(given.context) == given.context) return match;
  TrailMatch other = Search(given, byLabels, true, root, policy).run();
  if (auto* one = std::get_if<TrailMatch::One>(&other.value)) one->isInOther = true;
  return other;
}

TrailLocator TrailLocator::marked(const TrailParameters& params, const std::optional<TrailRowSeen>& seen) const {
  TrailLocator made = changed(*this, [&](const auto& text) { return TrailWords::marked(text, params); });
  if (row && seen) made.row = seen->marked(params);
  if (made == *this) return made;
  if (made.label != label && PlimCore::isCellPlace(label)) made.beside.clear();  // another cell each time
  made.identifier.reset();
  for (TrailAnchor& each : made.context) each.identifier.reset();
  return made;
}

std::vector<std::string> TrailLocator::texts() const {
  std::vector<std::string> texts;
  changed(*this, [&](const std::string& text) {
    texts.push_back(text);
    return text;
  });
  return texts;
}

}  // namespace PlimTrails
