#include "PlimMCP/Files/FileLinks.h"

#include <algorithm>
#include <span>

#include "Base/Random.h"
#include "Base/Text/ASCII.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/Files/FileShelf.h"
#include "System/Crypto/Digest.h"

namespace PlimMCP {
namespace {

std::string_view targetOf(const HTTPRequest& request) {
  return std::string_view(request.path).substr(0, request.path.find('?'));
}

std::string_view methodOf(FileLinks::Way way) { return way == FileLinks::Way::pull ? "GET" : "PUT"; }

HTTPResponse unknown() {
  return doorFailure(404, "unknown_link", "This link was used or its time is over. Ask for a new one.");
}

/// The newest `most` files, and how many more there are.
JSON listed(FileShelf& shelf, const std::string& folder, size_t most) {
  JSON::Array files;
  JSON::Object listing = {{"folder", folder}};
  try {
    const std::vector<ShelfFile> all = shelf.list(folder);
    for (const ShelfFile& file : std::span(all).first(std::min(most, all.size()))) {
      files.push_back({{"path", file.path}, {"bytes", file.bytes}, {"modified", Base::Date{file.modified}.iso8601()}});
    }
    if (all.size() > most) listing["more"] = all.size() - most;
    listing["files"] = std::move(files);
  } catch (const std::exception& error) {
    listing["problem"] = error.what();
  }
  return listing;
}

}  // namespace

FileLinks::FileLinks(FileShelf& shelf, const Base::Clock& clock, const PlimCore::ToolPolicy& policy, Told told)
    : shelf_(shelf), clock_(clock), policy_(policy), told_(std::move(told)) {}

size_t FileLinks::maxBytes() const { return static_cast<size_t>(policy_.fileLinkMaxBytes); }

std::optional<PlimCore::LeavingFile> FileLinks::leaving(const PlimCore::Action& action,
                                                        const PlimCore::SecretFilter& filter) const {
  const auto* pull = action.as<PlimCore::Action::PullFile>();
  if (!pull) return std::nullopt;
  try {
    const std::string bytes = shelf_.read(pull->path);
    const bool isText = Base::isValidUTF8(bytes) && bytes.find('\0') == bytes.npos;
    return PlimCore::LeavingFile{.digest = System::sha256(bytes),
                                 .holdsHidden = isText && filter.hide(bytes, PlimCore::TextSource::result) != bytes,
                                 .mayHide = !isText && told_.mayBeAgents(shelf_.changed(pull->path))};
  } catch (const std::exception&) {
    return std::nullopt;  // whoever gives it says why
  }
}

std::string FileLinks::make(Way way, const std::string& path, const Caller& caller, std::string digest) {
  std::string place = "/files/" + Base::ASCII::lower(Base::randomUUID());
  const double now = clock_.now();
  Base::Monitor::Hold hold(monitor_);
  std::erase_if(links_, [&](const auto& each) { return each.second.until <= now; });
  links_[place] = {way, path, now + policy_.fileLinkLife, caller.holds, std::move(digest)};
  return place;
}

JSON FileLinks::listing() const {
  const size_t most = static_cast<size_t>(policy_.fileListMax);
  return {{"outbox", listed(shelf_, policy_.fileOutbox, most)}, {"inbox", listed(shelf_, policy_.fileInbox, most)}};
}

/// Why its agent moves no file now; missing when it may.
std::optional<HTTPResponse> FileLinks::refusal(const Link& link) const {
  if (link.holds && !link.holds()) return unknown();
  if (told_.areStopped())
    return doorFailure(403, "stopped", "The person has stopped agents: no file moves until they go on.");
  return std::nullopt;
}

/// Takes the link that the request is for; nobody else can use it then.
std::variant<FileLinks::Link, HTTPResponse> FileLinks::take(const HTTPRequest& request) {
  Base::Monitor::Hold hold(monitor_);
  auto link = links_.find(targetOf(request));
  if (link == links_.end() || link->second.until <= clock_.now()) return unknown();
  if (std::optional<HTTPResponse> refusal = this->refusal(link->second)) return *std::move(refusal);
  const std::string_view method = methodOf(link->second.way);
  if (request.method == method) return std::move(links_.extract(link).mapped());
  HTTPResponse refusal = HTTPResponse::text(405, std::string(method) + " this link");
  refusal.headers["Allow"] = method;
  return refusal;
}

/// It serves again after something broke off.
void FileLinks::takeBack(const std::string& place, const Link& link) {
  Base::Monitor::Hold hold(monitor_);
  links_.emplace(place, link);
}

/// A file on its way to the shelf.
class FileLinks::Incoming : public Upload {
 public:
  Incoming(FileLinks& links, std::string place, Link link)
      : links_(links), place_(std::move(place)), link_(std::move(link)), file_(links.shelf_.write(link_.path)) {}
  ~Incoming() override {
    if (file_) links_.takeBack(place_, link_);
  }

  std::optional<HTTPResponse> take(std::string_view bytes) override {
    try {
      file_->append(bytes);
      count_ += bytes.size();
      return std::nullopt;
    } catch (const std::exception& error) {
      file_ = nullptr;
      return doorFailure(409, "failed", error.what());
    }
  }
  HTTPResponse end() override {
    if (std::optional<HTTPResponse> refusal = links_.refusal(link_)) return *std::move(refusal);
    const std::unique_ptr<ShelfUpload> file = std::move(file_);
    try {
      file->keep();
    } catch (const std::exception& error) {
      return doorFailure(409, "failed", error.what());
    }
    links_.told_.arrived(link_.path, count_);
    return {201, JSON{{"path", link_.path}, {"bytes", count_}}.encoded(), "application/json"};
  }

 private:
  FileLinks& links_;
  const std::string place_;
  const Link link_;
  std::unique_ptr<ShelfUpload> file_;  ///< null once it is settled
  size_t count_ = 0;
};

/// A file on its way to an agent.
class FileLinks::Outgoing : public Receipt {
 public:
  Outgoing(FileLinks& links, std::string place, Link link)
      : links_(links), place_(std::move(place)), link_(std::move(link)) {}
  ~Outgoing() override {
    if (!isSent_) links_.takeBack(place_, link_);
  }
  void sent() override { isSent_ = true; }

 private:
  FileLinks& links_;
  const std::string place_;
  const Link link_;
  bool isSent_ = false;
};

HTTPDoor::Receiver FileLinks::receiver(const HTTPRequest& request) {
  auto taken = take(request);
  if (auto* refusal = std::get_if<HTTPResponse>(&taken)) return std::move(*refusal);
  Link& link = std::get<Link>(taken);
  if (link.way == Way::pull) return give(std::string(targetOf(request)), std::move(link));
  try {
    return std::make_unique<Incoming>(*this, std::string(targetOf(request)), std::move(link));
  } catch (const std::exception& error) {
    return doorFailure(409, "failed", error.what());
  }
}

HTTPResponse FileLinks::respond(const HTTPRequest& request) {
  HTTPDoor::Receiver receiver = this->receiver(request);
  if (auto* answer = std::get_if<HTTPResponse>(&receiver)) return std::move(*answer);
  return std::get<std::unique_ptr<Upload>>(receiver)->end();  // an empty file
}

HTTPResponse FileLinks::give(std::string place, Link link) {
  HTTPResponse file{200, "", "application/octet-stream"};
  try {
    file.body = shelf_.read(link.path);
  } catch (const std::exception& error) {
    return doorFailure(409, "failed", error.what());
  }
  if (System::sha256(file.body) != link.digest) {
    return doorFailure(409, "changed", "The file has changed since you got this link. Ask for a new one.");
  }
  const std::string name = link.path.substr(link.path.rfind('/') + 1);
  file.headers = {{"Cache-Control", "no-store"},
                  {"Content-Disposition", "attachment; filename*=UTF-8''" + Base::percentEncoded(name)}};
  file.receipt = std::make_shared<Outgoing>(*this, std::move(place), std::move(link));
  return file;
}

std::optional<ToolResult> fileLink(const PlimCore::Action& action, const Caller& caller, FileLinks* links,
                                   const std::optional<PlimCore::LeavingFile>& leaving) {
  auto* pull = action.as<PlimCore::Action::PullFile>();
  auto* push = action.as<PlimCore::Action::PushFile>();
  if (!pull && !push) return std::nullopt;
  if (!links || !caller.base) return ToolResult::failure("failed", "this door makes no file links");
  const std::string url =
      *caller.base + (pull ? links->make(FileLinks::Way::pull, pull->path, caller, leaving ? leaving->digest : "")
                           : links->make(FileLinks::Way::push, push->path, caller));
  return ToolResult{.structured = {{"url", url},
                                   {"note", pull ? "Works once, for a few minutes: curl -o FILE URL"
                                                 : "Works once, for a few minutes: curl -T FILE URL"}}};
}

void addFileLinks(ToolDoor& door, FileLinks& links) {
  door.add({"/files/", "", [&links](const HTTPRequest& request) { return links.respond(request); }});
  door.takeFiles(links.maxBytes(), [&links](const HTTPRequest& request) { return links.receiver(request); });
}

}  // namespace PlimMCP
