#include "PlimMCP/Observe/Find.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/OutlineSection.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Texts/AgentText.h"
#include "PlimMCP/Observe/AnswerParts.h"
#include "PlimMCP/Observe/Outline.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {

using PlimCore::AXNode;
using PlimCore::AXSnapshot;
using PlimCore::ElementID;
using PlimCore::OutlineView;
using Matches = std::vector<const AXNode*>;

namespace {

struct Search {
  Observer::OutlineWish where;
  std::optional<std::string> role;
  double wait = 0;    ///< seconds
  bool gone = false;  ///< wait until nothing matches
  bool exact = false;

  const std::optional<std::string>& text() const { return where.search; }
  /// For the messages.
  std::string waited() const { return wait > 0 ? fmt::format(" after {:.1f} s", wait) : ""; }
};

Search read(const JSON::Object& arguments, const PlimCore::ToolPolicy& policy) {
  Search search{.where = outlineWish(arguments, true)};
  search.where.search = ToolArguments::optionalString("text", arguments);
  search.role = ToolArguments::optionalString("role", arguments);
  if (const JSON* wait = arguments.find("wait")) {
    search.wait = wait->number().value_or(-1);
    if (search.wait < 0 || search.wait > policy.agentWaitMax) {
      throw ArgumentError(fmt::format("wait is 0 to {:.1f} seconds", policy.agentWaitMax));
    }
  }
  search.gone = ToolArguments::boolean("gone", arguments, false);
  if (!search.text() && !search.role) {
    throw ArgumentError("find needs text, role or both; " + ToolArguments::sent(arguments));
  }
  search.exact = arguments.isTrue("exact");
  return search;
}

/// Decides how often a search that waits looks again: neither more looks than fit into the wait, nor longer than that
/// on a screen that is slow to read.
class Looks {
 public:
  Looks(const CoreRunner& runner, double wait)
      : runner_(runner),
        left_(static_cast<int64_t>(std::ceil(wait / runner.policy.agentWaitStep))),
        end_(runner.clock.now() + wait) {}

  bool last() const { return left_ <= 0 || runner_.clock.now() >= end_ || PlimCore::CallBudget::cap(1) <= 0; }
  /// Whether a look is one of those that also read a picture, which takes as long as several others.
  bool readsPixels() const { return taken_ % 4 == 3; }
  /// Waits for the next look.
  void next() {
    left_--;
    taken_++;
    if (!Base::pause(runner_.clock, PlimCore::CallBudget::cap(runner_.policy.agentWaitStep))) {
      throw ToolFailure("failed", "the call was stopped while it waited");
    }
  }

 private:
  const CoreRunner& runner_;
  int64_t left_;
  int64_t taken_ = 0;
  const double end_;
};

/// Adds the text below the first heading that was found.
void addSection(JSON::Object& answer, const Matches& matches, const AXSnapshot& snapshot, const CoreRunner& runner) {
  auto heading = std::ranges::find(matches, PlimCore::OutlineSection::heading, &AXNode::role);
  if (heading == matches.end()) return;
  const OutlineView view = OutlineView::text;
  auto rows = PlimCore::OutlineSection::rows(snapshot.root, (*heading)->handle,
                                             {runner.policy, runner.filter, snapshot.place(), view});
  if (!rows) return;
  const std::string text = PlimCore::AXOutline::text(*rows, view);
  const auto most = static_cast<size_t>(runner.policy.agentFindSectionChars);
  const std::string id = ElementID{snapshot.id, (*heading)->handle}.text();
  answer["section"] = PlimCore::AXOutline::head(text, most);
  answer["section_of"] = id;
  if (Base::characters(text) > most) answer["section_cut"] = "observe root " + id + " reads the rest";
}

/// The innermost element around this one that fits; null when none does.
template <class Fits>
const AXNode* innermostAround(const AXNode& node, const AXNode& around, Fits fits) {
  const std::vector<AXNode>& inside = around.children;
  auto next = std::ranges::find_if(inside, [&](const AXNode& each) { return each.handle > node.handle; });
  if (next == inside.begin()) return nullptr;
  const AXNode& branch = *std::prev(next);
  if (branch.handle == node.handle) return nullptr;
  const AXNode* inner = innermostAround(node, branch, fits);
  return inner || !fits(branch) ? inner : &branch;
}

/// The name of the group around an element, where another that was found has the same name: two addresses in a form
/// have a street each.
std::string groupOf(const AXNode& node, const Matches& matches, const AXSnapshot& snapshot) {
  const auto isAlike = [&](const AXNode* each) { return each->role == node.role && each->label == node.label; };
  if (std::ranges::count_if(matches, isAlike) < 2) return {};
  const AXNode* group = innermostAround(node, snapshot.root, [&](const AXNode& each) {
    return each.role == "AXGroup" && !each.label.empty() && each.label != node.label;
  });
  return group ? group->label : std::string();
}

/// What else is in the row, with the ids that lead from a cell to the button beside it; once for each row.
std::optional<std::string> rowOf(const AXNode& node, const AXSnapshot& snapshot, const CoreRunner& runner,
                                 std::set<const AXNode*>& told) {
  constexpr size_t longest = 300;
  const AXNode* row = innermostAround(node, snapshot.root, [](const AXNode& each) { return each.role == "AXRow"; });
  if (!row || !told.insert(row).second) return std::nullopt;
  std::string cells;
  for (const PlimCore::AXRow& each : PlimCore::AXOutline::rows(
           *row, {runner.policy, runner.filter, snapshot.place(), OutlineView::all, false, false})) {
    // An outline names a row by its only words, and does not list them again.
    const bool isNameless = each.handle == row->handle && each.text.find('"') == std::string::npos;
    if (isNameless || each.handle == node.handle) continue;
    cells.append(cells.empty() ? "" : ", ").append(fmt::format("e{} {}", each.handle, each.text));
  }
  if (cells.empty()) return std::nullopt;
  const std::string_view shown = Base::first(cells, longest);
  return std::string(shown) + (shown.size() < cells.size() ? "…" : "");
}

/// The window that holds the element.
const AXNode* windowOf(const AXNode& node, const AXSnapshot& snapshot) {
  const std::vector<AXNode>& windows = snapshot.root.children;
  auto next = std::ranges::find_if(windows, [&](const AXNode& each) { return each.handle > node.handle; });
  return next == windows.begin() || std::prev(next)->role != "AXWindow" ? nullptr : &*std::prev(next);
}

ToolResult found(Matches matches, const AXSnapshot& snapshot, const CoreRunner& runner) {
  const PlimCore::ToolPolicy& policy = runner.policy;
  const bool tail = policy.agentTailApps.contains(snapshot.bundleID.value_or(""));
  const bool more = matches.size() > static_cast<size_t>(policy.agentFindMaxMatches);
  if (more) matches.resize(static_cast<size_t>(policy.agentFindMaxMatches));

  JSON::Array elements;
  std::set<const AXNode*> rows;
  for (const AXNode* node : matches) {
    const AXNode* window = windowOf(*node, snapshot);
    const PlimCore::TextSource source = PlimCore::TextSource::element(node->role, snapshot.place());
    auto shown = [&](const std::string& text) {
      return PlimCore::AgentText::cut(runner.filter.hide(text, source), static_cast<size_t>(policy.agentTextChars),
                                      tail);
    };
    JSON::Object element = {{"element", ElementID{snapshot.id, node->handle}.text()},
                            {"role", node->role},
                            {"label", shown(node->label)},
                            {"enabled", node->enabled ? JSON(*node->enabled) : JSON()}};
    if (node->value) element["value"] = shown(*node->value);
    if (node->selected) element["selected"] = true;
    if (const auto row = rowOf(*node, snapshot, runner, rows)) element["row"] = *row;
    if (const std::string group = groupOf(*node, matches, snapshot); !group.empty()) element["group"] = shown(group);
    if (node->identifier) element["identifier"] = *node->identifier;
    if (node->frame) element["frame"] = frameJSON(*node->frame);
    if (window && snapshot.root.children.size() > 1) element["window"] = shown(window->label);
    if (auto dialog = window ? snapshot.waiting.find(window->handle) : snapshot.waiting.end();
        dialog != snapshot.waiting.end()) {
      element["waits_for"] = shown(dialog->second);
    }
    elements.push_back(std::move(element));
  }

  JSON::Object answer = {{"snapshot", snapshot.id},
                         {"app", snapshot.app},
                         {"bundle_id", snapshot.bundleID ? JSON(*snapshot.bundleID) : JSON()},
                         {"matches", std::move(elements)},
                         {"more", more}};
  addSection(answer, matches, snapshot, runner);
  return {.structured = std::move(answer)};
}

/// Why the call ends without a match. `also` tells what else was looked at.
ToolFailure notFound(const Search& search, const AXSnapshot& snapshot, const std::string& also) {
  if (const std::optional<std::string> gap = gapIn(snapshot)) {
    return ToolFailure("uncertain", fmt::format("nothing that was read of {}'s windows matches{}{}, but {}",
                                                snapshot.app, search.waited(), also, *gap));
  }
  return ToolFailure("not_found", fmt::format("nothing in {}'s windows matches{}{} (menus are not searched: read_menu "
                                              "lists them); observe shows what is there",
                                              snapshot.app, search.waited(), also));
}

/// A line as agents see it.
std::string shownLine(const PlimCore::ReadText& line, const AXSnapshot& snapshot, const CoreRunner& runner) {
  PlimCore::TextSource source = PlimCore::TextSource::screenText;
  source.place = {.app = snapshot.bundleID, .site = {}, .title = snapshot.title};
  return runner.filter.hide(line.line, source);
}

/// The text was found only in what agents do not see of the line.
bool isHidden(const std::string& text, const PlimCore::ReadText& line, const AXSnapshot& snapshot,
              const CoreRunner& runner) {
  const std::string shown = shownLine(line, snapshot, runner);
  return shown != line.line && !Base::containsIgnoringCase(shown, text);
}

/// Lines of a picture as places to click.
ToolResult pixelMatches(const TextRead& read, const AXSnapshot& snapshot, CoreRunner& runner) {
  const PlimCore::ToolPolicy& policy = runner.policy;
  const std::string shot = runner.screenshots.add(read.geometry);
  const size_t shown = std::min(read.found.size(), static_cast<size_t>(policy.agentFindMaxMatches));
  JSON::Array matches;
  for (const PlimCore::ReadText& line : std::span(read.found).first(shown)) {
    auto [x, y] = line.center();
    std::string text = shownLine(line, snapshot, runner);
    matches.push_back(JSON{{"text", PlimCore::AgentText::cut(text, static_cast<size_t>(policy.agentTextChars), true)},
                           {"target", JSON{{"x", std::round(x)}, {"y", std::round(y)}, {"screenshot_id", shot}}}});
  }
  return {.structured = {{"app", snapshot.app},
                         {"bundle_id", *snapshot.bundleID},
                         {"source", "pixels"},
                         {"screenshot_id", shot},
                         {"matches", std::move(matches)},
                         {"more", read.found.size() > shown},
                         {"note", fmt::format("nothing in {}'s outline matched, so its front window's pixels were "
                                              "read: a word may be misread. A target is a point: click it with app {}, "
                                              "in front (focus_app first when it is not)",
                                              snapshot.app, *snapshot.bundleID)}}};
}

/// Looks for the text in the picture of the front window. Without a match `also` tells what came of it.
std::optional<ToolResult> findOnPixels(const Search& search, const AXSnapshot& snapshot, CoreRunner& runner,
                                       std::string& also) {
  also.clear();
  const bool hasPixels = snapshot.bundleID && !PlimCore::PlimBrowser::names(*snapshot.bundleID);
  if (!search.text() || search.gone || !runner.policy.agentFindPixels || !hasPixels) return std::nullopt;
  const double start = runner.clock.now();
  auto note = [&](std::string how) {
    PlimCore::CallSteps::note({std::string(PlimCore::CallStep::pixels), std::move(how), std::nullopt,
                               Base::rounded((runner.clock.now() - start) * 1000)});
  };
  std::optional<TextRead> read;
  try {
    read = runner.observer->readText(*search.text(), search.exact, *snapshot.bundleID);
  } catch (const std::exception& error) {
    note("failed");
    also = fmt::format(" (reading its front window's pixels failed: {})", error.what());
    return std::nullopt;
  }
  if (!read) return std::nullopt;
  std::erase_if(read->found,
                [&](const PlimCore::ReadText& line) { return isHidden(*search.text(), line, snapshot, runner); });
  if (read->found.empty()) {
    note("none");
    also = ", nor its front window's pixels";
    return std::nullopt;
  }
  note(fmt::format("{} found", read->found.size()));
  return pixelMatches(*read, snapshot, runner);
}

}  // namespace

ToolResult find(CoreRunner& runner, const Call& call) {
  const Search search = read(call.arguments, runner.policy);
  Looks looks(runner, search.wait);
  std::string also;
  while (true) {
    std::shared_ptr<const AXSnapshot> snapshot;
    try {
      snapshot = readOutline(runner, search.where);
    } catch (const StillStarting&) {
      if (looks.last()) throw;
      looks.next();
      continue;
    }
    const auto most = static_cast<size_t>(runner.policy.agentFindMaxMatches) + 1;
    Matches matches = PlimCore::AXOutline::find(snapshot->root, {search.text(), search.role, search.exact}, most,
                                                snapshot->place(), runner.filter);
    if (search.gone ? matches.empty() && !gapIn(*snapshot) : !matches.empty()) {
      runner.seen.read(snapshot, runner.policy.agentSnapshotsKept);
      runner.seen.show(snapshot->id, {.how = std::string(SnapshotBook::Shown::bySearch)});
      return found(std::move(matches), *snapshot, runner);
    }
    runner.observer->forget(snapshot->id);
    const bool last = looks.last();
    if (last || looks.readsPixels()) {
      if (auto onPixels = findOnPixels(search, *snapshot, runner, also)) return *onPixels;
    }
    if (!last) {
      looks.next();
    } else if (!matches.empty()) {
      throw ToolFailure("still_there", fmt::format("it still matches in {}{}", snapshot->app, search.waited()));
    } else {
      throw notFound(search, *snapshot, also);
    }
  }
}

}  // namespace PlimMCP
