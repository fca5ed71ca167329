#include "PlimBrowserEngine/Whole/LocalPages.h"

#include <unordered_map>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimCore/Files/FileShare.h"

namespace PlimBrowserEngine {

using Base::JSON;

namespace {

std::string typeOf(const Base::Path& file, const std::string& bytes) {
  static const std::unordered_map<std::string_view, std::string_view> types = {
      {".html", "text/html"},    {".htm", "text/html"},        {".xhtml", "application/xhtml+xml"},
      {".css", "text/css"},      {".js", "text/javascript"},   {".mjs", "text/javascript"},
      {".svg", "image/svg+xml"}, {".png", "image/png"},        {".jpg", "image/jpeg"},
      {".jpeg", "image/jpeg"},   {".gif", "image/gif"},        {".webp", "image/webp"},
      {".ico", "image/x-icon"},  {".pdf", "application/pdf"},  {".woff", "font/woff"},
      {".woff2", "font/woff2"},  {".mp4", "video/mp4"},        {".webm", "video/webm"},
      {".mp3", "audio/mpeg"},    {".json", "application/json"}};
  const auto found = types.find(Base::lower(file.extension().string()));
  const std::string type(found != types.end() ? found->second : "text/plain");
  return Base::isValidUTF8(bytes) ? type + "; charset=utf-8" : type;
}

JSON header(std::string_view name, const std::string& value) { return JSON{{"name", name}, {"value", value}}; }

}  // namespace

void LocalPages::open(const std::string& path, const std::string& tab) {
  read_(path);  // what is wrong with it, the agent learns at once
  const Base::Path file(path);
  // A name that no other page can guess.
  const std::string origin = "http://" + Base::hex(Base::randomBytes(16)) + ".invalid";
  tabs_.make(tab);
  if (tabs_.at(tab).loads > 0) tabs_.renew(tab);
  tabs_.with(tab, [&](Tab& it) { it.local = Tab::Local{origin, file.parent_path().string()}; });
  tabs_.call(tabs_.at(tab).session, "Fetch.enable", {{"patterns", JSON::Array{JSON{{"urlPattern", "*"}}}}});
  const std::string name = "/" + Base::percentEncoded(file.filename().string());
  tabs_.open(origin + name, tab);
  tabs_.with(tab, [&](Tab& it) { it.asked = it.shown(origin + name); });
}

void LocalPages::event(const Connection::Event& event) {
  if (event.method != "Fetch.requestPaused") return;
  const JSON* request = event.params["request"];
  const bool sends = request && request->textAt("method") == "POST";
  work_.start([this, session = event.session, id = event.params.textAt("requestId").value_or(""),
               form = sends ? event.params.textAt("frameId").value_or("") : "",
               address = request ? request->textAt("url").value_or("") : ""] {
    if (!form.empty() && tabs_.keepsForm(session, form)) return refuse(session, id, "Aborted");
    answer(session, id, address);
  });
}

void LocalPages::pass(const std::string& session, const std::string& request) {
  try {
    tabs_.call(session, "Fetch.continueRequest", {{"requestId", request}});
  } catch (const PlimCore::AgentError&) {
    // Its page is gone.
  }
}

void LocalPages::refuse(const std::string& session, const std::string& request, std::string_view why) {
  try {
    tabs_.call(session, "Fetch.failRequest", {{"requestId", request}, {"errorReason", why}});
  } catch (const PlimCore::AgentError&) {
    // Its page is gone.
  }
}

/// What a page asks of others, it could tell them in their address, so it gets nothing there, and cannot go there.
void LocalPages::answer(const std::string& session, const std::string& request, const std::string& address) {
  std::optional<Tab> tab;
  tabs_.find([&](const Tab& it) {
    if (it.session == session) tab = it;
    return tab.has_value();
  });
  if (!tab) return;  // it has closed, or is a window that the person is asked about
  const std::optional<Tab::Local>& local = tab->local;
  if (!local) return pass(session, request);
  try {
    const std::string name = address.substr(0, address.find_first_of("?#"));
    const bool isOurs = name.starts_with(local->origin + "/");
    const auto path = isOurs ? Base::percentDecoded(name.substr(local->origin.size())) : std::nullopt;
    const auto file = path ? PlimCore::FileShare::normalize(local->folder + *path, "") : std::nullopt;
    if (!file || !PlimCore::FileShare::inside(*file, local->folder)) throw PlimCore::AgentError("not of this page");
    const std::string bytes = read_(*file);
    const std::string rules = "sandbox allow-scripts; default-src " + local->origin +
                              " data: blob: 'unsafe-inline'; connect-src 'none'; frame-src 'none'; form-action 'none'";
    tabs_.call(session, "Fetch.fulfillRequest",
               {{"requestId", request},
                {"responseCode", 200},
                {"responseHeaders",
                 JSON::Array{header("content-type", typeOf(*file, bytes)), header("content-security-policy", rules),
                             header("referrer-policy", "no-referrer"), header("x-content-type-options", "nosniff")}},
                {"body", Base::base64(bytes)}});
  } catch (const std::exception&) {
    refuse(session, request, "AccessDenied");
  }
}

}  // namespace PlimBrowserEngine
