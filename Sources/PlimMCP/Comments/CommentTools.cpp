#include "PlimMCP/Comments/CommentTools.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "Base/JSON/Record.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "Base/Time/Date.h"
#include "PlimCore/Person/PinComments.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Comments/CommentShelf.h"
#include "PlimMCP/Tools/ToolArguments.h"

namespace PlimMCP {

using PlimCore::PinComment;
using PlimCore::PinnedElement;

namespace {

constexpr size_t valueChars = 200;  // of an element's value

constexpr const char* openNote =
    "Each comment is where the person pointed and what was read there: on the computer's screen (on mac: global "
    "points; "
    "find "
    "the element with find in app) or inside an app they build (on app: the app's own points; screen is where it was "
    "as "
    "the person says it, tab › navigation titles › sheet; screens are the view controllers from the window's root to "
    "the one in front, each with the app's own user-interface view types, and the element's views are the ones holding "
    "it, so search the code for those types (system.module is the app's module); source is a file:line when the code "
    "names the view; system is the window and device as the system told it, sizes, orientations, size classes, a "
    "foldable's hinge and fold; app_state is what the app said of itself). Pictures follow in order (picture is the "
    "index), taken when they pointed; comments with id gives one comment with its close-up and its whole window. When "
    "it is done, comments with its id and answer, one line for the person";
constexpr const char* emptyNote =
    "no open comment: the person leaves one from plim's panel (Leave a Comment), pointing at a part of the screen, or "
    "inside an app with the review package (two fingers held); call with wait to wait for one";

/// Adds a text, list or map that says something.
template <class T>
void add(JSON::Object& json, std::string_view key, const std::optional<T>& value) {
  if (!value || value->empty()) return;
  json[key] = Base::toJSON(*value);
}

JSON json(const PinnedElement& element, const PlimCore::SecretFilter& filter) {
  JSON::Object json = {{"role", element.role}};
  add(json, "label", element.label);
  if (element.value && !element.value->empty()) {
    // Hidden while it is whole: of a secret that lies across the cut nobody would know the first part.
    json["value"] = Base::first(filter.hide(*element.value, PlimCore::TextSource::result), valueChars);
  }
  add(json, "identifier", element.identifier);
  if (const auto& frame = element.frame) {
    json["frame"] = {{"x", std::round(frame->x)},
                     {"y", std::round(frame->y)},
                     {"width", std::round(frame->width)},
                     {"height", std::round(frame->height)}};
  }
  if (!element.path.empty()) json["path"] = Base::toJSON(element.path);
  add(json, "traits", element.traits);
  if (element.file) json["source"] = *element.file + (element.line ? ":" + std::to_string(*element.line) : "");
  return json;
}

JSON::Object json(const PinComment& comment, const PlimCore::SecretFilter& filter) {
  JSON::Object json = {{"id", comment.id},
                       {"text", comment.text},
                       {"at", Base::Date{comment.at}.iso8601()},
                       {"on", comment.place == PlimCore::PinPlace::app ? "app" : "mac"},
                       {"point", JSON{{"x", std::round(comment.point.x)}, {"y", std::round(comment.point.y)}}}};
  if (comment.app) json["app"] = *comment.app;
  if (comment.appName) json["app_name"] = *comment.appName;
  add(json, "window", comment.window);
  if (comment.device) json["device"] = *comment.device;
  if (comment.screen) json["screen"] = *comment.screen;
  if (comment.screens && !comment.screens->empty()) {
    JSON::Array screens;
    for (const PlimCore::PinScreen& each : *comment.screens) screens.push_back(each.said());
    json["screens"] = std::move(screens);
  }
  add(json, "system", comment.system);
  add(json, "app_state", comment.appState);
  if (comment.element) json["element"] = PlimMCP::json(*comment.element, filter);
  return json;
}

const CommentShelf& shelfOf(const CoreRunner& runner) {
  if (!runner.comments) throw ToolFailure("failed", "this computer keeps no comments");
  return *runner.comments;
}

std::optional<std::string> pictureOf(const CommentShelf& shelf, const std::optional<std::string>& name) {
  return name ? shelf.picture(*name) : std::nullopt;
}

ToolResult showOne(const CoreRunner& runner, const std::string& id) {
  const CommentShelf& shelf = shelfOf(runner);
  const std::vector<PinComment> all = shelf.board.all();
  auto comment = std::ranges::find(all, id, &PinComment::id);
  if (comment == all.end()) throw ArgumentError(PlimCore::PinError::noSuchComment(id).what());

  JSON::Object answer = json(*comment, runner.filter);
  ToolResult result;
  auto addPicture = [&](std::string_view key, const std::optional<std::string>& name) {
    if (!name) return;
    if (std::optional<std::string> png = shelf.picture(*name)) {
      answer[key] = result.pngs.size();
      result.pngs.push_back(std::move(*png));
    } else {
      answer[key] = "gone from this computer";
    }
  };
  addPicture("picture", comment->picture);
  addPicture("whole_picture", comment->whole);
  if (comment->answer) answer["answer"] = *comment->answer;
  result.structured = std::move(answer);
  return result;
}

/// The open comments, oldest first; waits that long for one.
std::vector<PinComment> openComments(const CoreRunner& runner, double wait) {
  const double step = runner.policy.agentWaitStep;
  std::vector<PinComment> open = runner.comments->board.open();
  for (double waited = 0; open.empty() && waited < wait; waited += step) {
    if (PlimCore::CallBudget::cap(step) <= 0 || !Base::pause(runner.clock, step)) break;
    open = runner.comments->board.open();
  }
  return open;
}

/// The newest answered ones, newest first.
JSON::Array answered(const std::vector<PinComment>& all, const CoreRunner& runner) {
  JSON::Array answers;
  for (const PinComment& each : all) {
    if (static_cast<int64_t>(answers.size()) >= runner.policy.commentsShown) break;
    if (each.state != PinComment::State::answered) continue;
    JSON::Object json = PlimMCP::json(each, runner.filter);
    if (each.answer) json["answer"] = *each.answer;
    if (each.answeredAt) json["answered_at"] = Base::Date{*each.answeredAt}.iso8601();
    answers.push_back(std::move(json));
  }
  return answers;
}

}  // namespace

ToolResult listComments(CoreRunner& runner, const Call& call) {
  const CommentShelf& shelf = shelfOf(runner);
  const double wait = ToolArguments::number("wait", call.arguments).value_or(0);
  if (const auto id = call.arguments.textAt("id")) return showOne(runner, *id);

  const std::vector<PinComment> open = openComments(runner, std::clamp(wait, 0.0, runner.policy.commentWaitMax));
  ToolResult result;
  JSON::Array list;
  size_t pictured = 0;
  const auto most = static_cast<size_t>(runner.policy.commentPicturesShown);
  for (const PinComment& each : open) {
    JSON::Object json = PlimMCP::json(each, runner.filter);
    pictured += each.picture.has_value();
    if (auto png = result.pngs.size() < most ? pictureOf(shelf, each.picture) : std::nullopt) {
      json["picture"] = result.pngs.size();
      result.pngs.push_back(std::move(*png));
    } else if (each.picture) {
      json["picture_left_out"] =
          fmt::format("at most {} pictures a call: comments id={} gives this one's", most, each.id);
    }
    if (each.whole) json["whole_picture"] = "comments id=" + each.id + " gives the whole window";
    list.push_back(std::move(json));
  }

  const std::vector<PinComment> all = shelf.board.all();
  JSON::Object answer = {{"open", std::move(list)},
                         {"answered", std::ranges::count(all, PinComment::State::answered, &PinComment::state)},
                         {"note", open.empty() ? emptyNote : openNote}};
  if (pictured > result.pngs.size()) answer["pictures_left_out"] = pictured - result.pngs.size();
  if (call.arguments.isTrue("all")) {
    answer["answers"] = answered(all, runner);
  }
  result.structured = std::move(answer);
  return result;
}

ToolResult answerComment(CoreRunner& runner, const Call& call) {
  const CommentShelf& shelf = shelfOf(runner);
  const std::string id = ToolArguments::string("id", call.arguments);
  const std::string answer = ToolArguments::string("answer", call.arguments);
  try {
    const PinComment comment = shelf.board.answer(id, answer, runner.wall.since1970());
    return {.structured = {{"id", comment.id},
                           {"state", Base::textOf(comment.state)},
                           {"note", "the person reads it on plim's history page, under Comments"}}};
  } catch (const PlimCore::PinError& error) {
    throw ArgumentError(error.what());
  }
}

}  // namespace PlimMCP
