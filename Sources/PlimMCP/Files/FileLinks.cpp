#include "PlimMCP/Files/FileLinks.h"

#include <cmath>

#include "Base/Random.h"
#include "Base/Text/ASCII.h"
#include "Base/Text/Coding.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimMCP/Door/HTTPConversation.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/Files/FileShelf.h"

namespace PlimMCP {
namespace {

std::string_view targetOf(const HTTPRequest& request) {
  return std::string_view(request.path).substr(0, request.path.find('?'));
}

std::string_view methodOf(FileLinks::Way way) { return way == FileLinks::Way::pull ? "GET" : "PUT"; }

JSON listed(FileShelf& shelf, const std::string& folder) {
  JSON::Array files;
  try {
    for (const ShelfFile& file : shelf.list(folder)) {
      files.push_back({{"path", file.path}, {"bytes", file.bytes}, {"modified", Base::Date{file.modified}.iso8601()}});
    }
  } catch (const std::exception& error) {
    return {{"folder", folder}, {"problem", error.what()}};
  }
  return {{"folder", folder}, {"files", std::move(files)}};
}

}  // namespace

FileLinks::FileLinks(FileShelf& shelf, const Base::Clock& clock, const PlimCore::Policy& policy, Arrived arrived)
    : shelf_(shelf), clock_(clock), policy_(policy), arrived_(std::move(arrived)) {}

size_t FileLinks::maxBytes() const { return static_cast<size_t>(policy_.fileLinkMaxBytes); }

std::string FileLinks::make(Way way, const std::string& path) {
  std::string place = "/files/" + Base::ASCII::lower(Base::randomUUID());
  const double now = clock_.now();
  std::lock_guard hold(lock_);
  std::erase_if(links_, [&](const auto& each) { return each.second.until <= now; });
  links_[place] = {way, path, now + policy_.fileLinkLife};
  return place;
}

JSON FileLinks::listing() const {
  return {{"outbox", listed(shelf_, policy_.fileOutbox)}, {"inbox", listed(shelf_, policy_.fileInbox)}};
}

/// Called with the lock held.
std::optional<HTTPResponse> FileLinks::refusal(const HTTPRequest& request, double now) {
  auto link = links_.find(targetOf(request));
  if (link == links_.end() || link->second.until <= now) {
    return doorFailure(404, "unknown_link", "This link was used or its time is over. Ask for a new one.");
  }
  const std::string_view method = methodOf(link->second.way);
  if (request.method == method) return std::nullopt;
  HTTPResponse refusal = HTTPResponse::text(405, std::string(method) + " this link");
  refusal.headers["Allow"] = method;
  return refusal;
}

std::optional<HTTPResponse> FileLinks::turnsAway(const HTTPRequest& request) {
  const double now = clock_.now();
  std::lock_guard hold(lock_);
  std::optional<HTTPResponse> refusal = this->refusal(request, now);
  if (!refusal) {
    // What begins in time may take as long as the door lets it.
    double& until = links_.find(targetOf(request))->second.until;
    until = std::max(until, now + HTTPConversation::patience +
                                static_cast<double>(policy_.fileLinkMaxBytes) / HTTPConversation::slowest);
  }
  return refusal;
}

HTTPResponse FileLinks::respond(const HTTPRequest& request) {
  const double now = clock_.now();
  Link link;
  {
    std::lock_guard hold(lock_);
    if (std::optional<HTTPResponse> refusal = this->refusal(request, now)) return *refusal;
    link = links_.extract(links_.find(targetOf(request))).mapped();
  }
  try {
    return move(link, request.body);
  } catch (const std::exception& error) {
    return doorFailure(409, "failed", error.what());
  }
}

HTTPResponse FileLinks::move(const Link& link, const std::string& body) {
  if (link.way == Way::push) {
    shelf_.write(body, link.path);
    arrived_(link.path, body.size());
    return {201, JSON{{"path", link.path}, {"bytes", body.size()}}.encoded(), "application/json"};
  }
  HTTPResponse file{200, shelf_.read(link.path), "application/octet-stream"};
  const std::string name = link.path.substr(link.path.rfind('/') + 1);
  file.headers = {{"Cache-Control", "no-store"},
                  {"Content-Disposition", "attachment; filename*=UTF-8''" + Base::percentEncoded(name)}};
  return file;
}

std::optional<ToolResult> fileLink(const PlimCore::Action& action, const Caller& caller, FileLinks* links) {
  auto* pull = action.as<PlimCore::Action::PullFile>();
  auto* push = action.as<PlimCore::Action::PushFile>();
  if (!pull && !push) return std::nullopt;
  if (!links || !caller.base) return ToolResult::failure("failed", "this door makes no file links");
  const std::string url = *caller.base + (pull ? links->make(FileLinks::Way::pull, pull->path)
                                               : links->make(FileLinks::Way::push, push->path));
  return ToolResult{.structured = {{"url", url},
                                   {"note", pull ? "Works once, for a few minutes: curl -o FILE URL"
                                                 : "Works once, for a few minutes: curl -T FILE URL"}}};
}

void addFileLinks(ToolDoor& door, FileLinks& links) {
  door.add({"/files/", "", [&links](const HTTPRequest& request) { return links.respond(request); }});
  door.takeFiles(links.maxBytes(), [&links](const HTTPRequest& request) { return links.turnsAway(request); });
}

}  // namespace PlimMCP
