#include "PlimMCP/Approval/ApprovalWire.h"

#include <algorithm>

#include "Base/JSON/JSON.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"

namespace PlimMCP::ApprovalWire {
namespace {

using Base::JSON;

constexpr size_t mostNote = 200;

/// The members of a body; what is no object or has another type than asked for counts as missing.
class Members {
 public:
  explicit Members(const std::string& body) {
    try {
      json_ = JSON::parse(body);
    } catch (const Base::JSONError&) {
    }
  }
  std::optional<std::string> text(std::string_view key) const { return json_.textAt(key); }
  std::optional<int64_t> whole(std::string_view key) const { return json_.wholeAt(key); }
  bool isTrue(std::string_view key) const { return json_.isTrue(key); }

 private:
  JSON json_;
};

/// The status and the error that the body names.
std::string refusal(const Reply& reply) {
  return std::to_string(reply.status) + " " + errorName(reply.body).value_or("");
}

std::optional<QueuedVerdict> answered(const std::optional<std::string>& word) {
  if (word == "approved") return QueuedVerdict::yes;
  if (word == "rejected") return QueuedVerdict::no;
  return std::nullopt;
}

bool isLoopback(const std::optional<std::string>& host) { return Base::isThisMachine(Base::lower(host.value_or(""))); }

}  // namespace

std::string postBody(const Letter& letter) {
  JSON::Object body{{"change", letter.ask.change}, {"id", letter.id},         {"to", letter.to},
                    {"until", letter.until},       {"what", letter.ask.what}, {"why", letter.ask.why}};
  if (letter.session) body["for"] = JSON{{"conv", letter.session->conv}, {"phone", letter.session->phone}};
  if (letter.number) body["number"] = *letter.number;
  if (letter.reuse) body["reuse"] = true;
  return JSON(std::move(body)).encoded();
}

std::string withdrawBody(const std::string& note, bool returned) {
  JSON::Object body{{"note", std::string(Base::first(note, mostNote))}};
  if (returned) body["returned"] = true;
  return JSON(std::move(body)).encoded();
}

Posted post(const Reply& reply) {
  if (reply.status != 200 && reply.status != 201) return {.failure = refusal(reply)};
  Members members(reply.body);
  std::optional<std::string> conv = members.text("conv");
  std::optional<int64_t> seq = members.whole("seq");
  bool usable = conv && seq && isPathPart(*conv);
  if (members.isTrue("reused")) {
    return {.post = QueuedPost::reused(),
            .reused = usable ? std::optional(QueuedTicket::network(*conv, *seq)) : std::nullopt};
  }
  if (!conv || !seq) return {.failure = "reply without conv and seq"};
  if (!usable) return {.failure = "reply with a conv that is not an id"};
  return {.post = QueuedPost::asked(QueuedTicket::network(*conv, *seq))};
}

Posted seatPost(const Reply& reply, const std::string& id, const std::string& sent) {
  if (reply.status != 202) return {.failure = refusal(reply)};
  if (Members(reply.body).text("id") != id) return {.failure = "reply with another id than the one sent"};
  return {.post = QueuedPost::asked(QueuedTicket::seat(id, sent))};
}

bool isAboutAnother(const Reply& reply, std::string_view member, const std::string& own) {
  return Members(reply.body).text(member).value_or(own) != own;
}

QueuedVerdict verdict(const Reply& reply) {
  Members members(reply.body);
  std::optional<std::string> word = members.text("verdict");
  std::optional<std::string> error = members.text("error");
  if (reply.status == 200) return answered(word).value_or(QueuedVerdict::waiting);
  if (reply.status == 409 && error == "ask_taken") return answered(word).value_or(QueuedVerdict::over);
  if (reply.status == 403 || reply.status == 404 || reply.status == 409) {
    return error == "ask_unanswered" && word == "waiting" ? QueuedVerdict::waiting : QueuedVerdict::over;
  }
  return QueuedVerdict::waiting;
}

SeatRead seatRead(const Reply& reply) {
  Members members(reply.body);
  if (reply.status == 404 && members.text("error") == "unknown_ask") return {.forgotten = true};
  SeatRead read{.reused = members.isTrue("reused")};
  if (reply.status != 200) return read;
  std::optional<std::string> state = members.text("state");
  read.verdict = answered(state).value_or(QueuedVerdict::waiting);
  if (state == "closed") {
    read.verdict = QueuedVerdict::over;
    read.code = members.text("code").value_or("closed");
  }
  return read;
}

Then then(const Reply& reply) {
  const int status = reply.status;
  if (status == 409) {
    std::optional<std::string> error = errorName(reply.body);
    if (error == "sending") return Then::retry;
    if (error == "closed") return Then::reopen;
    return error == "ask_unanswered" ? Then::wait : Then::fix;
  }
  if (status == 429) return Then::wait;
  if (status == 401 || status == 410) return Then::stop;
  return status == 0 || status >= 500 ? Then::retry : Then::fix;
}

std::optional<std::string> closedNumber(const Reply& reply) {
  Members members(reply.body);
  bool closed = reply.status == 410 && members.text("error") == "number_closed";
  return closed ? members.text("number") : std::nullopt;
}

std::optional<std::string> notOwner(const Reply& reply) {
  Members members(reply.body);
  bool refused = reply.status == 409 && members.text("error") == "not_owner";
  return refused ? std::optional(members.text("owner").value_or("")) : std::nullopt;
}

std::optional<std::string> errorName(const std::string& body) { return Members(body).text("error"); }

bool isPathPart(std::string_view text) {
  auto plain = [](char letter) {
    return (letter >= 'a' && letter <= 'z') || (letter >= 'A' && letter <= 'Z') || (letter >= '0' && letter <= '9') ||
           letter == '-' || letter == '_';
  };
  return !text.empty() && std::all_of(text.begin(), text.end(), plain);
}

std::optional<std::string> seatURL(const std::string& file) {
  Members members(file);
  std::optional<std::string> text = members.text("url");
  if (members.whole("v") != 1 || !text) return std::nullopt;
  std::optional<Base::URL> url = Base::URL::parse(*text);
  if (!url || url->scheme != "http" || !url->port || url->user || url->query || url->fragment) return std::nullopt;
  if ((!url->path.empty() && url->path != "/") || !isLoopback(url->host)) return std::nullopt;
  if (text->ends_with('/')) text->pop_back();
  return text;
}

std::optional<std::string> unusable(const std::string& url, const std::string& number) {
  if (!isPathPart(number)) return "number is not an id (letters, digits, - and _ only)";
  std::optional<Base::URL> parsed = Base::URL::parse(url);
  if (!parsed || parsed->scheme.empty() || parsed->host.value_or("").empty()) return "url is not an address";
  if (parsed->scheme == "https" || (parsed->scheme == "http" && isLoopback(parsed->host))) return std::nullopt;
  return "url must be https: the key would go in the clear";
}

}  // namespace PlimMCP::ApprovalWire
