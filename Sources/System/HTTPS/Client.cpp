#include "System/HTTPS/Client.h"

#include <curl/curl.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <functional>
#include <memory>

#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "Base/Time/Date.h"
#include "System/Library.h"

namespace System::HTTPS {
namespace {

using Sink = std::function<bool(std::string_view)>;

#define CURL_FUNCTION(name) decltype(curl_##name)* const name = library.get<decltype(curl_##name)>("curl_" #name)

/// It brings some 30 libraries with it, so it is loaded with the first call.
struct Curl {
  const Library library{"libcurl.so.4"};
  CURL_FUNCTION(global_init);
  CURL_FUNCTION(easy_init);
  CURL_FUNCTION(easy_setopt);
  CURL_FUNCTION(easy_getinfo);
  CURL_FUNCTION(easy_strerror);
  CURL_FUNCTION(easy_cleanup);
  CURL_FUNCTION(multi_init);
  CURL_FUNCTION(multi_add_handle);
  CURL_FUNCTION(multi_remove_handle);
  CURL_FUNCTION(multi_perform);
  CURL_FUNCTION(multi_poll);
  CURL_FUNCTION(multi_wakeup);
  CURL_FUNCTION(multi_info_read);
  CURL_FUNCTION(multi_cleanup);
  CURL_FUNCTION(slist_append);
  CURL_FUNCTION(slist_free_all);
  CURL_FUNCTION(getdate);
  const bool ready = global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
};

#undef CURL_FUNCTION

const Curl& curl() {
  static const Curl loaded;
  return loaded;
}

template <class T, auto release>
struct Release {
  void operator()(T* each) const { (curl().*release)(each); }
};
using Handle = std::unique_ptr<CURL, Release<CURL, &Curl::easy_cleanup>>;
using Loop = std::unique_ptr<CURLM, Release<CURLM, &Curl::multi_cleanup>>;
using Lines = std::unique_ptr<curl_slist, Release<curl_slist, &Curl::slist_free_all>>;

std::string hostOf(std::string_view url) {
  std::optional<Base::URL> parts = Base::URL::parse(url);
  std::string host = parts ? Base::lower(parts->host.value_or("")) : "";
  while (host.ends_with('.')) host.pop_back();
  return host;
}

/// One call under way.
class Call {
 public:
  Call(const Request& request, const Base::Path& authorities, Sink sink)
      : request_(request), host_(hostOf(request.url)), sink_(std::move(sink)) {
    set(CURLOPT_URL, request.url.c_str());
    set(CURLOPT_ERRORBUFFER, reason_);
    set(CURLOPT_NOSIGNAL, 1L);
    // A search for a name that takes long does not hold up the end of a stopped call.
    set(CURLOPT_QUICK_EXIT, 1L);
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_REDIR_PROTOCOLS_STR, request.url.starts_with("https:") ? "https" : "http,https");
    set(CURLOPT_FOLLOWLOCATION, request.followsRedirects ? 1L : 0L);
    set(CURLOPT_MAXREDIRS, 10L);
    set(CURLOPT_ACCEPT_ENCODING, "");
    set(CURLOPT_NOPROXY, "127.0.0.1,localhost,::1");
    set(CURLOPT_USERAGENT, "plim");
    set(CURLOPT_TIMEOUT_MS, std::max(1L, static_cast<long>(request.seconds * 1000)));
    if (!authorities.empty()) set(CURLOPT_CAINFO, authorities.c_str());
    setMethod();
    setHeaders();
    setReceivers();
  }

  Response perform() {
    Loop loop(curl().multi_init());
    curl().multi_add_handle(loop.get(), handle_.get());
    std::stop_token stop = Base::currentStop();
    CURLcode result = run(loop.get(), stop);
    curl().multi_remove_handle(loop.get(), handle_.get());
    if (result == CURLE_ABORTED_BY_CALLBACK && stop.stop_requested()) {
      throw Error("The call to " + host_ + " was stopped.");
    }
    if (tooLong_)
      throw Error("The answer of " + host_ + " is longer than " + std::to_string(request_.most) + " bytes.");
    if (result != CURLE_OK) {
      throw Error("No answer came from " + host_ + ": " + (*reason_ ? reason_ : curl().easy_strerror(result)) + ".");
    }
    long status = 0;
    curl().easy_getinfo(handle_.get(), CURLINFO_RESPONSE_CODE, &status);
    response_.status = static_cast<int>(status);
    return std::move(response_);
  }

 private:
  template <class Value>
  void set(CURLoption option, Value value) {
    curl().easy_setopt(handle_.get(), option, value);
  }

  void setMethod() {
    if (request_.method == "HEAD") {
      set(CURLOPT_NOBODY, 1L);
    } else if (request_.method == "POST" || !request_.body.empty()) {
      set(CURLOPT_POST, 1L);
      set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request_.body.size()));
      set(CURLOPT_POSTFIELDS, request_.body.data());
    }
    if (request_.method != "HEAD" && request_.method != "POST") set(CURLOPT_CUSTOMREQUEST, request_.method.c_str());
  }

  void setHeaders() {
    append("Expect:");  // small servers do not answer the question whether a body may come
    for (const auto& [name, value] : request_.headers) {
      if ((name + value).find_first_of(std::string_view("\r\n\0", 3)) != std::string::npos) {
        throw Error("The header " + name.substr(0, name.find_first_of("\r\n")) + " for " + host_ +
                    " has a line break.");
      }
      append(value.empty() ? name + ";" : name + ": " + value);
    }
    set(CURLOPT_HTTPHEADER, lines_.get());
  }
  void append(const std::string& line) { lines_.reset(curl().slist_append(lines_.release(), line.c_str())); }

  void setReceivers() {
    set(CURLOPT_HEADERDATA, this);
    set(
        CURLOPT_HEADERFUNCTION, +[](char* bytes, size_t, size_t count, Call* call) {
          call->takeHeader(Base::trimmed({bytes, count}));
          return count;
        });
    set(CURLOPT_WRITEDATA, this);
    set(
        CURLOPT_WRITEFUNCTION, +[](char* bytes, size_t, size_t count, Call* call) {
          return call->takeBody({bytes, count}) ? count : 0;
        });
  }

  void takeHeader(std::string_view line) {
    if (line.starts_with("HTTP/")) response_.headers.clear();  // the answer behind a redirect
    size_t colon = line.find(':');
    if (colon == line.npos) return;
    response_.headers[Base::lower(line.substr(0, colon))] = Base::trimmed(line.substr(colon + 1));
  }

  bool takeBody(std::string_view bytes) {
    received_ += bytes.size();
    tooLong_ = received_ > request_.most;
    return !tooLong_ && sink_(bytes);
  }

  /// Drives the call to its end, or until it is stopped.
  static CURLcode run(CURLM* loop, const std::stop_token& stop) {
    std::stop_callback wake(stop, [loop] { curl().multi_wakeup(loop); });
    for (int running = 1; running;) {
      if (stop.stop_requested()) return CURLE_ABORTED_BY_CALLBACK;
      curl().multi_perform(loop, &running);
      if (running) curl().multi_poll(loop, nullptr, 0, 60'000, nullptr);
    }
    int left = 0;
    const CURLMsg* message = curl().multi_info_read(loop, &left);
    return message ? message->data.result : CURLE_OUT_OF_MEMORY;
  }

  const Request& request_;
  const std::string host_;
  const Sink sink_;
  Response response_;
  size_t received_ = 0;
  bool tooLong_ = false;
  char reason_[CURL_ERROR_SIZE] = "";
  Lines lines_;
  Handle handle_{curl().easy_init()};
};

Response call(const Request& request, const Base::Path& authorities, Sink sink) {
  if (!Base::isSetUp(request.url)) throw Error(hostOf(request.url) + " is not set up.");
  try {
    if (!curl().ready) throw Error("Calls to web services cannot be made here.");
  } catch (const std::runtime_error& problem) {
    throw Error(problem.what());
  }
  return Call(request, authorities, std::move(sink)).perform();
}

}  // namespace

bool Response::mayBlameClock() const {
  constexpr double mostOff = 60;
  const auto date = headers.find("date");
  if ((status != 401 && status != 403) || date == headers.end()) return false;
  const time_t theirs = curl().getdate(date->second.c_str(), nullptr);
  return theirs != -1 && std::abs(Base::Date::now().since1970 - static_cast<double>(theirs)) > mostOff;
}

Response Client::send(const Request& request) const {
  std::string body;
  Response response = call(request, authorities_, [&](std::string_view bytes) {
    body += bytes;
    return true;
  });
  response.body = std::move(body);
  return response;
}

Response Client::download(const Request& request, const Base::Path& file) const {
  Base::Path part = file;
  part += ".part";
  std::ofstream out(part, std::ios::binary | std::ios::trunc);
  try {
    Response response = call(request, authorities_,
                             [&](std::string_view bytes) { return bool(out.write(bytes.data(), bytes.size())); });
    out.close();
    if (!out) throw Error("The file " + part.string() + " could not be written.");
    if (response.status / 100 == 2) std::filesystem::rename(part, file);
    Base::removeFile(part);
    return response;
  } catch (...) {
    Base::removeFile(part);
    throw;
  }
}

}  // namespace System::HTTPS
