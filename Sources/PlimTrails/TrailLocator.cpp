#include "PlimTrails/TrailLocator.h"

#include <algorithm>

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
}

namespace {

using Chain = std::vector<const TrailNode*>;

/// The elements of a chain up to the root that are fit to find others by; the root never is.
Chain steadyAnchors(Chain chain, const TrailPolicy& policy) {
  if (chain.size() < 2) return {};
  chain.pop_back();
  std::erase_if(chain,
                [&](const TrailNode* each) { return !each->named() || policy.unsteadyRoles.contains(each->role); });
  return chain;
}

std::vector<TrailAnchor> asContext(const Chain& anchors, size_t depth) {
  std::vector<TrailAnchor> context;
  for (const TrailNode* each : anchors) {
    if (context.size() >= depth) break;
    context.push_back({each->role, each->label, each->identifier});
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

/// An identifier counts before the label.
template <class Named>
bool fitsName(const Named& wanted, const TrailNode& node, bool byIdentifier = true) {
  if (node.role != wanted.role) return false;
  if (byIdentifier && wanted.identifier && !wanted.identifier->empty()) return node.identifier == wanted.identifier;
  return node.label == wanted.label;
}

template <class Item>
TrailMatch only(const std::vector<Item>& hits, int64_t handle) {
  if (hits.empty()) return {TrailMatch::None{}};
  if (hits.size() > 1) return {TrailMatch::Many{static_cast<int64_t>(hits.size())}};
  return {TrailMatch::One{handle}};
}

TrailMatch findNamed(const TrailLocator& locator, const TrailNode& root, const TrailPolicy& policy) {
  const TrailWalk walk(root);
  auto hits = [&](bool byIdentifier) {
    std::vector<int64_t> handles;
    for (size_t i = 0; i < walk.size(); i++) {
      if (!fitsName(locator, walk[i], byIdentifier)) continue;
      if (!locator.context.empty() &&
          asContext(steadyAnchors(walk.ancestors(i), policy), locator.context.size()) != locator.context) {
        continue;
      }
      handles.push_back(walk[i].handle);
    }
    return handles;
  };
  std::vector<int64_t> found = hits(true);
  // An identifier may be made anew at each start of an application; then the label still tells the element.
  if (found.empty() && locator.identifier && !locator.identifier->empty() && !locator.label.empty())
    found = hits(false);
  return only(found, found.empty() ? 0 : found.front());
}

/// The elements that an unnamed one may lie in.
Chain scopes(const TrailLocator& locator, const TrailNode& root, const TrailPolicy& policy) {
  if (locator.context.empty()) return {&root};
  Chain found;
  const TrailWalk walk(root);
  for (size_t i = 1; i < walk.size(); i++) {
    if (!fitsName(locator.context.front(), walk[i])) continue;
    Chain chain = walk.ancestors(i);
    chain.insert(chain.begin(), &walk[i]);
    if (asContext(steadyAnchors(std::move(chain), policy), locator.context.size()) == locator.context) {
      found.push_back(&walk[i]);
    }
  }
  return found;
}

TrailMatch findUnnamed(const TrailLocator& locator, const TrailNode& root, const TrailPolicy& policy) {
  const Chain found = scopes(locator, root, policy);
  if (found.size() != 1) return only(found, 0);
  if (!locator.findable() || !locator.ordinal || !locator.of || *locator.ordinal < 0 ||
      *locator.ordinal >= *locator.of) {
    return {TrailMatch::None{}};
  }
  const std::vector<int64_t> alike = unnamed(locator.role, *found.front());
  const auto count = static_cast<int64_t>(alike.size());
  if (count < *locator.of) return {TrailMatch::None{}};
  if (count > *locator.of) return {TrailMatch::Many{count}};
  return {TrailMatch::One{alike[static_cast<size_t>(*locator.ordinal)]}};
}

}  // namespace

std::optional<TrailLocator> TrailLocator::make(int64_t handle, const TrailNode& root, const TrailPolicy& policy) {
  const TrailWalk walk(root);
  const std::optional<size_t> at = walk.find(handle);
  if (!at) return std::nullopt;
  const TrailNode& node = walk[*at];
  const auto depth = static_cast<size_t>(std::max<int64_t>(policy.contextDepth, 0));
  const Chain anchors = steadyAnchors(walk.ancestors(*at), policy);
  TrailLocator locator{node.role, node.label, node.identifier, asContext(anchors, depth), {}, {}};
  if (node.named()) return locator;
  const std::vector<int64_t> alike = unnamed(node.role, locator.context.empty() ? root : *anchors.front());
  locator.of = static_cast<int64_t>(alike.size());
  if (auto place = std::ranges::find(alike, handle); place != alike.end()) locator.ordinal = place - alike.begin();
  return locator;
}

bool TrailLocator::findable() const { return named() || (ordinal && (of == 1 || !context.empty())); }

TrailMatch TrailLocator::find(const TrailNode& root, const TrailPolicy& policy) const {
  return named() ? findNamed(*this, root, policy) : findUnnamed(*this, root, policy);
}

}  // namespace PlimTrails
