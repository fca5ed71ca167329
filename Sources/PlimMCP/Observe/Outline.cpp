#include "PlimMCP/Observe/Outline.h"

#include <fmt/format.h>

#include <algorithm>
#include <limits>

#include "Base/Text/Text.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/OutlineDelta.h"
#include "PlimCore/Outline/OutlineSection.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimMCP/Observe/AnswerParts.h"
#include "PlimMCP/Observe/Screenshot.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {

using PlimCore::AXRow;
using PlimCore::AXSnapshot;
using PlimCore::ElementID;
using PlimCore::OutlineView;
using PlimCore::AXOutline::head;

namespace {

/// How an outline is shown.
struct Look {
  OutlineView view = OutlineView::all;
  bool fold = true;
  size_t limit = 0;  ///< of characters
};

size_t limitOf(const JSON::Object& arguments, const PlimCore::ToolPolicy& policy) {
  std::optional<int64_t> tokens = ToolArguments::integer("max_tokens", arguments);
  const int64_t most = std::max<int64_t>(policy.agentOutlineMaxChars, 0);
  if (!tokens) return static_cast<size_t>(most);
  if (*tokens < policy.agentMinTokens) {
    throw ArgumentError(fmt::format("max_tokens is {} or more", policy.agentMinTokens));
  }
  const int64_t each = std::max<int64_t>(policy.agentCharsPerToken, 1);
  return static_cast<size_t>(*tokens > most / each ? most : *tokens * each);
}

OutlineView viewOf(const JSON::Object& arguments) {
  std::optional<std::string> word = ToolArguments::optionalString("view", arguments);
  if (!word) return OutlineView::all;
  std::optional<OutlineView> view = Base::fromText<OutlineView>(*word);
  if (!view) throw ArgumentError("view is all, controls or text");
  return *view;
}

/// Whose call this is.
std::string agentNow() {
  const PlimCore::Actor* actor = PlimCore::Actor::current.get();
  return actor ? actor->identity().value_or("") : "";
}

/// An outline that an agent is shown now, but for its lines. Two with the same texts can be compared.
SnapshotBook::Shown shownNow(const Observer::OutlineWish& wish, const Look& look) {
  return {.how = fmt::format("{} {}", Base::textOf(look.view), look.fold),
          .part = fmt::format("{} {} {}", wish.window.value_or(0), wish.allWindows, wish.maxDepth.value_or(0)),
          .agent = agentNow()};
}

/// An outline as far as it fits.
struct Shown {
  std::string text;
  size_t full = 0;  ///< characters of all of it
  size_t characters = 0;

  Shown(std::string_view whole, size_t limit)
      : text(head(whole, limit)),
        full(Base::characters(whole)),
        characters(text.size() == whole.size() ? full : Base::characters(text)) {}
  bool cut() const { return characters < full; }
  std::string howCut() const { return fmt::format("cut at {} of {} characters", characters, full); }
};

/// The lines that changed since an earlier reading, or why they cannot be told.
struct Changes {
  std::optional<std::string> lines;
  std::string whyNot;
};

std::vector<const PlimCore::AXNode*> windowsOf(const AXSnapshot& snapshot) {
  if (snapshot.root.role != "AXApplication") return {&snapshot.root};
  std::vector<const PlimCore::AXNode*> windows;
  for (const PlimCore::AXNode& each : snapshot.root.children) windows.push_back(&each);
  return windows;
}

/// What a search read of the windows that are read now, as rows; missing when it did not see them.
std::optional<std::vector<AXRow>> searchedRows(const AXSnapshot& search, const AXSnapshot& now,
                                               const PlimCore::OutlineStyle& style) {
  const std::vector<const PlimCore::AXNode*> seen = windowsOf(search);
  std::vector<const PlimCore::AXNode*> windows;
  for (const PlimCore::AXNode* each : windowsOf(now)) {
    auto same = std::ranges::find(seen, each->label, &PlimCore::AXNode::label);
    if (same == seen.end()) return std::nullopt;
    windows.push_back(*same);
  }
  return PlimCore::AXOutline::rows(windows, style);
}

/// The rows of the earlier reading as they would look now, or why they cannot be told. After an action the agent has
/// not chosen how to look: what it read in another view counts as seen.
struct Before {
  std::vector<AXRow> rows;
  std::string whyNot = {};
};
Before rowsBefore(const SnapshotBook::Snapshot& earlier, const SnapshotBook::Shown& shown, const AXSnapshot& now,
                  const SnapshotBook::Shown& same, const PlimCore::OutlineStyle& style, bool isAfterAction) {
  if (shown.how == SnapshotBook::Shown::bySearch) {
    auto searched = searchedRows(*earlier, now, style);
    return searched ? Before{*std::move(searched)} : Before{{}, " came from find, which did not see this window"};
  }
  if (shown.part == same.part && shown.how == same.how) return {shown.rows};
  if (shown.part == same.part && isAfterAction) return {PlimCore::AXOutline::rows(earlier->root, style)};
  return {{}, " was read with other view, fold, window or max_depth"};
}

/// Whether all that was read is another window, as a dialog that is open anew: ids of the one before are of no use in
/// it.
bool isOtherWindow(const AXSnapshot& before, const AXSnapshot& now) {
  return !before.windows.empty() && !now.windows.empty() &&
         std::ranges::find_first_of(before.windows, now.windows) == before.windows.end();
}

Changes changesSince(const CoreRunner& runner, const std::string& since, const AXSnapshot& now,
                     const SnapshotBook::Shown& shown, const Look& look, const std::optional<AfterAction>& after) {
  const SnapshotBook::Snapshot earlier = runner.seen.find(since);
  if (!earlier) return {{}, since + " is not a recent snapshot"};
  if (earlier->bundleID != now.bundleID) return {{}, since + " read another app"};
  if (isOtherWindow(*earlier, now)) return {{}, since + " read another window"};
  const std::shared_ptr<const SnapshotBook::Shown> before = runner.seen.shown(since);
  if (!before) return {{}, since + " was not shown whole"};
  const Before then = rowsBefore(earlier, *before, now, shown,
                                 {runner.policy, runner.filter, now.place(), look.view, look.fold}, after.has_value());
  if (!then.whyNot.empty()) return {{}, since + then.whyNot};
  std::optional<std::string> lines = PlimCore::OutlineDelta::lines(then.rows, shown.rows, look.view, runner.policy,
                                                                   after.value_or(AfterAction()).told);
  if (!lines) return {{}, "more than half of it changed"};
  return {std::move(lines), {}};
}

/// The part of an outline that an element or a heading stands for, as it was read.
ToolResult opened(const CoreRunner& runner, const JSON& root, const Look& look) {
  std::optional<ElementID> id = root.string() ? ElementID::parse(*root.string()) : std::nullopt;
  if (!id) throw ArgumentError("root is an element id from observe, e.g. b4.e12");
  std::optional<SnapshotBook::Element> element = runner.seen.element(*id);
  if (!element) {
    throw ToolFailure("stale_snapshot", *root.string() + " is not in a recent snapshot; call observe again");
  }

  const AXSnapshot& snapshot = *element->snapshot;
  PlimCore::OutlineStyle style{runner.policy, runner.filter, snapshot.place(), look.view, false};
  style.joinsLines = element->node->role != "AXRow";  // what was cut in its line is wanted whole
  std::optional<std::vector<AXRow>> rows;
  if (element->node->role == PlimCore::OutlineSection::heading) {
    rows = PlimCore::OutlineSection::rows(snapshot.root, id->handle, style);
  }
  if (!rows) rows = PlimCore::AXOutline::rows(*element->node, style);
  Shown shown(PlimCore::AXOutline::text(*rows, look.view), look.limit);

  bool full = static_cast<int64_t>(rows->size()) >= runner.policy.agentOutlineMaxRows;
  JSON::Object answer = {{"snapshot", snapshot.id},
                         {"root", root},
                         {"outline", shown.text},
                         {"note", "as " + snapshot.id + " read it; observe without root reads the page again"},
                         {"truncated", full || shown.cut()}};
  if (shown.cut()) answer["cut"] = shown.howCut();
  return {.structured = std::move(answer)};
}

/// Fills in the outline, or the changes when they were asked for and can be told. Gives what of it the agent sees.
Shown write(JSON::Object& answer, CoreRunner& runner, const AXSnapshot& snapshot, SnapshotBook::Shown now,
            const Look& look, const std::optional<std::string>& since, const std::optional<AfterAction>& after) {
  if (since) {
    Changes changes = changesSince(runner, *since, snapshot, now, look, after);
    if (changes.lines) {
      Shown shown(*changes.lines, look.limit);
      // Of changes that were cut nobody could tell later which lines the agent knows.
      if (!shown.cut()) runner.seen.show(snapshot.id, std::move(now));
      answer["changes"] = shown.text;
      answer["since"] = *since;
      answer["note"] = changes.lines->empty()
                           ? "nothing in the outline changed since " + *since
                           : fmt::format(
                                 "what changed since {0}: + a new line, - a line gone, the rest unchanged "
                                 "around a change. Ids: the ones here, or {0}'s for lines not shown",
                                 *since);
      return shown;
    }
    answer["delta"] = "the whole outline: " + changes.whyNot;
  }
  Shown shown(PlimCore::AXOutline::text(now.rows, look.view), look.limit);
  // Also what was cut: it is not new when it shows again.
  runner.seen.show(snapshot.id, std::move(now));
  answer["outline"] = shown.text;
  return shown;
}

double areaOf(const PlimCore::AXNode& node) { return node.frame ? node.frame->width * node.frame->height : 0; }

/// Whether a part has the keyboard and little in it, as a drawn table does that tells only of the cell that one writes
/// in.
bool isDrawnAround(const PlimCore::AXNode& node) {
  constexpr double little = 0.1;
  double inside = 0;
  for (const PlimCore::AXNode& each : node.children) inside += areaOf(each);
  return node.focused && inside < little * areaOf(node);
}

/// How much of the window tells nothing of what it shows, as drawn pages and some lists of files and letters do. What
/// is small only keeps other things apart.
double mutePart(const PlimCore::AXNode& node, double window) {
  if (node.role == "AXTextArea") return 0;  // what lies in it is its text
  constexpr double small = 0.03;
  const bool isMute = (node.children.empty() || isDrawnAround(node)) && node.label.empty() &&
                      node.value.value_or("").empty() && (node.role == "AXGroup" || node.role == "AXUnknown");
  const double share = isMute ? areaOf(node) / window : 0;
  double all = share > small ? share : 0;
  for (const PlimCore::AXNode& each : node.children) all += mutePart(each, window);
  return all;
}

/// What each list holds beside the cells that show.
JSON::Array outOfSight(const AXSnapshot& snapshot) {
  JSON::Array all;
  for (const auto& [handle, away] : snapshot.away) {
    std::string more = away.rows > 0 ? fmt::format("{} more rows", away.rows) : "";
    if (away.columns > 0) more += fmt::format("{}{} more columns", more.empty() ? "" : " and ", away.columns);
    all.push_back(fmt::format("e{} has {}, scrolled out of sight; find with their text reaches them", handle, more));
  }
  return all;
}

/// Whether the same lists have as much out of sight in both readings, so that it was told already.
bool hidesSame(const AXSnapshot& before, const AXSnapshot& now) {
  return std::ranges::equal(
      before.away, now.away, {}, [](const auto& each) { return each.second; },
      [](const auto& each) { return each.second; });
}

/// A picture of what the outline shows, or why there is no window to picture. One that cannot be taken ends the call.
ToolResult pictureOf(CoreRunner& runner, const Observer::OutlineWish& wish) {
  try {
    return shootWindow(runner, wish.app, wish.window);
  } catch (const ToolFailure& error) {
    return failure(error);
  }
}

void addPicture(ToolResult& result, CoreRunner& runner, const Observer::OutlineWish& wish) {
  ToolResult picture = pictureOf(runner, wish);
  JSON::Object answer = *result.structured.object();
  addMissing(answer, picture.structured);
  result.structured = std::move(answer);
  result.pngs = std::move(picture.pngs);
}

}  // namespace

StillStarting::StillStarting(const std::string& app)
    : ToolFailure("starting", app + " is still starting; find with wait waits for what it is to show") {}

std::shared_ptr<const AXSnapshot> readOutline(CoreRunner& runner, const Observer::OutlineWish& wish) {
  constexpr double slowest = 20;    // seconds until a program runs, as office programs take on a slow disk
  constexpr double emptyFirst = 5;  // seconds until its window has something in it; some never do
  auto mayStart = [&](double seconds) {
    return wish.app && runner.starts.mayStart(*wish.app, runner.clock.now(), seconds);
  };
  try {
    auto snapshot = std::make_shared<const AXSnapshot>(runner.observer->outline(wish));
    const bool isFilled = !snapshot->root.children.empty();
    if (isFilled && wish.app) runner.starts.shown(*wish.app);
    if (isFilled || !mayStart(emptyFirst)) return snapshot;
  } catch (const PlimCore::PermissionMissing&) {
    throw;
  } catch (const std::exception&) {
    if (!mayStart(slowest)) throw;
  }
  throw StillStarting(*wish.app);
}

Observer::OutlineWish outlineWish(const JSON::Object& arguments, bool allWindows) {
  Observer::OutlineWish wish;
  wish.app = ToolArguments::optionalString("app", arguments);
  wish.allWindows = ToolArguments::boolean("all_windows", arguments, allWindows);
  if (std::optional<int64_t> window = ToolArguments::integer("window", arguments)) {
    if (*window < 0 || *window > std::numeric_limits<uint32_t>::max()) throw ArgumentError("window is a window id");
    wish.window = static_cast<uint32_t>(*window);
  }
  wish.maxDepth = ToolArguments::integer("max_depth", arguments);
  if (wish.maxDepth && *wish.maxDepth < 1) throw ArgumentError("max_depth is 1 or more");
  return wish;
}

ToolResult outline(CoreRunner& runner, const JSON::Object& arguments, const std::optional<AfterAction>& after) {
  const Observer::OutlineWish wish = outlineWish(arguments, false);
  std::optional<std::string> since = ToolArguments::optionalString("since", arguments);
  Look look;
  look.limit = limitOf(arguments, runner.policy);
  look.view = viewOf(arguments);
  look.fold = ToolArguments::boolean("fold", arguments, true);
  if (const JSON* root = arguments.find("root")) return opened(runner, *root, look);

  const std::shared_ptr<const AXSnapshot> snapshot = readOutline(runner, wish);
  runner.seen.read(snapshot, runner.policy.agentSnapshotsKept);
  SnapshotBook::Shown now = shownNow(wish, look);
  now.rows = PlimCore::AXOutline::rows(snapshot->root,
                                       {runner.policy, runner.filter, snapshot->place(), look.view, look.fold});

  JSON::Object answer = {{"snapshot", snapshot->id},
                         {"app", snapshot->app},
                         {"bundle_id", snapshot->bundleID ? JSON(*snapshot->bundleID) : JSON()}};
  if (after) {
    since = runner.seen.lastShown(now.agent, *snapshot, now.part);
    if (!since) since = after->since;
  }
  const bool full = static_cast<int64_t>(now.rows.size()) >= runner.policy.agentOutlineMaxRows;
  Shown shown = write(answer, runner, *snapshot, std::move(now), look, since, after);
  std::optional<std::string> gap = gapIn(*snapshot);
  const SnapshotBook::Snapshot earlier = answer.contains("changes") ? runner.seen.find(*since) : nullptr;
  const bool isToldGap = earlier && snapshot->answered && !snapshot->loading && gap == gapIn(*earlier);
  if (isToldGap) gap.reset();
  const bool hidesMore = !snapshot->away.empty() && !(earlier && hidesSame(*earlier, *snapshot));
  answer["truncated"] = gap || full || shown.cut() || hidesMore;
  if (gap) answer["incomplete"] = *gap;
  if (hidesMore) answer["out_of_sight"] = outOfSight(*snapshot);
  if (shown.cut()) {
    answer["cut"] = shown.howCut() + "; root (a line's id), find, a window or max_depth reads less";
  }
  const bool isMute = snapshot->root.children.empty();
  const bool isPartly = std::ranges::any_of(windowsOf(*snapshot), [](const PlimCore::AXNode* window) {
    constexpr double large = 1.0 / 3;
    return window->frame && mutePart(*window, window->frame->width * window->frame->height) > large;
  });
  if (isMute && PlimCore::PlimBrowser::names(snapshot->bundleID) && !answer.contains("note")) {
    answer["note"] =
        "the page shows nothing yet, as it still loads or goes on to another: find with wait waits for what you "
        "expect. "
        "What it draws without words a screenshot shows";
  } else if ((isMute || isPartly) && !answer.contains("note")) {
    answer["note"] = std::string(isMute ? "this app" : "a large part of this window") +
                     " tells nothing of what it shows; screenshot shows it, and find reads a text there" +
                     (isMute ? ". If it did before, it does again once it was quit and opened anew" : "");
  }
  if (!snapshot->otherWindows.empty()) {
    JSON::Array others;
    for (const std::string& each : snapshot->otherWindows) {
      others.push_back(runner.filter.hide(each, shownBy(snapshot->bundleID)));
    }
    answer["other_windows"] = std::move(others);
  }

  if (const auto news = runner.observer->news(snapshot->bundleID.value_or("")); !news.empty()) {
    answer["notes"] = notesJSON(news, snapshot->bundleID, runner);
  }

  ToolResult result{.structured = std::move(answer)};
  if (arguments.isTrue("screenshot")) addPicture(result, runner, wish);
  return result;
}

}  // namespace PlimMCP
