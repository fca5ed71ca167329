#include "PlimBrowserEngine/Tabs/ServerTalk.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimBrowserEngine {
namespace {

constexpr double readWait = 2;    // seconds for what its scripts read from a server
constexpr double sendWait = 6;    // for the answer to what they send there
constexpr double restWait = 0.5;  // for the rest of an answer that has begun
constexpr int mostReads = 2;      // of one address that a step brings about
constexpr double atOnce = 0.1;    // seconds between reads that count as one

/// An address without its query and, as many pages count what they read, without the parts that hold a number.
std::string withoutNumbers(std::string_view address) {
  std::string plain;
  for (const std::string_view part : Base::split(address.substr(0, address.find('?')), '/')) {
    const bool counts = part.find_first_of("0123456789") != part.npos;
    plain.append(counts ? "0" : part).append("/");
  }
  return plain;
}

}  // namespace

void ServerTalk::beginStep() {
  inStep_ = true;
  unanswered_ = reading_ = false;
  requests_.clear();
}

bool ServerTalk::heard(const Connection::Event& event, double now) {
  if (event.method == "Network.requestWillBeSent") {
    if (inStep_) began(event.params, now);
    return false;  // nobody waits for a beginning
  }
  const auto request = requests_.find(event.params.textAt("requestId").value_or(""));
  if (request == requests_.end()) return false;
  if (event.method == "Network.responseReceived") {
    request->second.sends = false;
    request->second.answers = true;
    request->second.until = std::min(request->second.until, now + restWait);  // some go on for as long as the page
  } else if (event.method == "Network.loadingFinished" || event.method == "Network.loadingFailed") {
    requests_.erase(request);
  }
  return true;
}

void ServerTalk::began(const Base::JSON& params, double now) {
  const std::string kind = params.textAt("type").value_or("");
  const Base::JSON* request = params["request"];
  if (!request || (kind != "XHR" && kind != "Fetch")) return;
  const std::string method = request->textAt("method").value_or(""), url = request->textAt("url").value_or("");
  const bool sends = method != "GET" && method != "HEAD" && method != "OPTIONS";
  std::string address = sends ? url.substr(0, url.find('?')) : withoutNumbers(url);
  if (!sends) {
    Reads& reads = reads_[address];
    if (now - reads.last > atOnce) reads = {reads.times + 1, now};
  }
  const double wait = slow_.contains(address) ? 0 : sends ? sendWait : readWait;
  requests_[params.textAt("requestId").value_or("")] = {
      .address = std::move(address), .sends = sends, .until = now + wait};
}

bool ServerTalk::isOfStep(const std::string& address) const {
  const auto reads = reads_.find(address);
  return reads == reads_.end() || reads->second.times <= mostReads;
}

double ServerTalk::until() const {
  double last = 0;
  for (const auto& [id, each] : requests_) {
    if (isOfStep(each.address)) last = std::max(last, each.until);
  }
  return last;
}

void ServerTalk::endStep(double now, double most) {
  inStep_ = false;
  for (const auto& [id, each] : std::exchange(requests_, {})) {
    if (each.until <= now || now >= most) slow_.insert(each.address);
    unanswered_ = unanswered_ || each.sends;
    reading_ = reading_ || (!each.sends && !each.answers && isOfStep(each.address));
  }
  reads_.clear();
}

}  // namespace PlimBrowserEngine
