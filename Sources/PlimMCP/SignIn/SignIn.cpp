#include "PlimMCP/SignIn/SignIn.h"

#include <algorithm>
#include <limits>
#include <tuple>
#include <utility>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/Keys/Tokens.h"
#include "PlimMCP/SignIn/Grants.h"
#include "PlimMCP/SignIn/SignInPage.h"
#include "System/Crypto/Digest.h"

namespace PlimMCP {
namespace {

using Fields = SignIn::Fields;
using Strings = JSON::Array;
using PlimCore::CardAnswer;

constexpr std::string_view resourcePath = "/.well-known/oauth-protected-resource";
constexpr std::string_view cookieName = "plim_signin";

constexpr size_t mostBegun = 100;     // sign-ins whose browser has not come back yet
constexpr ptrdiff_t mostOpen = 4;     // cards of sign-ins side by side
constexpr double silentBrowser = 10;  // seconds; the page comes back every 2
constexpr double turn = 30;           // seconds after which a card gives way to others that wait
constexpr double longestWait = 600;   // seconds until a sign-in has its turn
constexpr double firstQuiet = 60;     // seconds after a no in which a card wakes no phone; twice as long after the next
constexpr int longestQuiet = 10;      // so often
constexpr int64_t noCard = 0;

std::string valueOf(const Fields& fields, const std::string& name) {
  auto found = fields.find(name);
  return found == fields.end() ? "" : found->second;
}

/// The product that wants to sign in: the host to which the browser will return.
std::string askerOf(const Fields& query) {
  std::optional<Base::URL> redirect = Base::URL::parse(valueOf(query, "redirect_uri"));
  return redirect && redirect->host ? *redirect->host : "?";
}

PlimCore::CardAsk cardOf(const Fields& query) { return {PlimCore::CardAsk::SignIn{askerOf(query)}}; }

HTTPResponse page(std::string html) {
  return {.status = 200,
          .body = std::move(html),
          .contentType = "text/html; charset=utf-8",
          .headers = {{"Cache-Control", "no-store"}}};
}

HTTPResponse redirect(std::string location) {
  return {.status = 302, .contentType = "application/json", .headers = {{"Location", std::move(location)}}};
}

HTTPResponse invalid(std::string_view error) { return doorAnswer(400, {{"error", error}}); }

HTTPResponse tokens(const Grants::Issued& issued) {
  return doorAnswer(200, {{"access_token", issued.access},
                          {"token_type", "Bearer"},
                          {"expires_in", issued.life},
                          {"refresh_token", issued.refresh}});
}

HTTPResponse resource(const std::string& base) {
  return doorAnswer(200, {{"resource", base + "/mcp"},
                          {"authorization_servers", Strings{base}},
                          {"bearer_methods_supported", Strings{"header"}}});
}

HTTPResponse server(const std::string& base) {
  return doorAnswer(200, {{"issuer", base},
                          {"authorization_endpoint", base + "/authorize"},
                          {"token_endpoint", base + "/token"},
                          {"registration_endpoint", base + "/register"},
                          {"response_types_supported", Strings{"code"}},
                          {"grant_types_supported", Strings{"authorization_code", "refresh_token"}},
                          {"code_challenge_methods_supported", Strings{"S256"}},
                          {"token_endpoint_auth_methods_supported", Strings{"none"}},
                          {"authorization_response_iss_parameter_supported", true}});
}

std::vector<std::string> redirectsIn(const JSON::Object& body) {
  try {
    if (const JSON* list = body.find("redirect_uris")) return Base::fromJSON<std::vector<std::string>>(*list, {});
  } catch (const Base::JSONError&) {
    // Nothing that can be registered.
  }
  return {};
}

/// Nothing is kept of a client: whoever comes with one of the known addresses may ask.
HTTPResponse registered(const JSON::Object& body, const PlimCore::ToolPolicy& policy) {
  std::vector<std::string> redirects = redirectsIn(body);
  auto isKnown = [&](const std::string& each) { return policy.mcpSignInRedirects.contains(each); };
  if (redirects.empty() || !std::ranges::all_of(redirects, isKnown)) return invalid("invalid_redirect_uri");
  return doorAnswer(201, {{"client_id", randomToken()},
                          {"redirect_uris", Strings(redirects.begin(), redirects.end())},
                          {"token_endpoint_auth_method", "none"},
                          {"grant_types", Strings{"authorization_code", "refresh_token"}},
                          {"response_types", Strings{"code"}}});
}

std::optional<std::string> cookieIn(std::string_view header) {
  for (std::string_view part : Base::split(header, ';')) {
    const size_t equals = part.find('=');
    if (equals == part.npos || Base::trimmed(part.substr(0, equals)) != cookieName) continue;
    std::string_view value = Base::trimmed(part.substr(equals + 1));
    if (!value.empty()) return std::string(value);
  }
  return std::nullopt;
}

}  // namespace

std::optional<std::string> SignIn::challenge(const HTTPRequest& request) {
  std::optional<std::string> base = request.base();
  if (!base) return std::nullopt;
  return "Bearer resource_metadata=\"" + *base + std::string(resourcePath) + "\"";
}

Fields SignIn::fields(std::string_view text) {
  Fields fields;
  for (auto& [name, value] : Base::formFields(text)) fields[name] = std::move(value);
  return fields;
}

HTTPResponse SignIn::respond(const HTTPRequest& request) {
  std::optional<std::string> base = request.base();
  if (!base) return HTTPResponse::text(400, "no Host header");
  const std::string route = request.path.substr(0, request.path.find('?'));
  const Fields query = fields(std::string_view(request.path).substr(std::min(route.size() + 1, request.path.size())));
  if (request.method == "GET") {
    if (route == resourcePath || route == std::string(resourcePath) + "/mcp") return resource(*base);
    if (route == "/.well-known/oauth-authorization-server") return server(*base);
    if (route == "/authorize") return authorize(query, *base, cookieIn(request.header("cookie")));
    if (route == "/authorize/wait") {
      const PlimWords::Lang lang = SignInPage::languageOf(request.header("accept-language"));
      return wait(valueOf(query, "key"), cookieIn(request.header("cookie")), lang);
    }
  } else if (request.method == "POST") {
    if (route == "/register") return registered(bodyOf(request), services_.policy);
    if (route == "/token") return exchange(fields(Base::repaired(formOf(request))));
  }
  return HTTPResponse::text(404, "the MCP endpoint is /mcp");
}

std::optional<HTTPResponse> SignIn::refusal(const Fields& query) const {
  auto refuse = [](std::string_view why) { return HTTPResponse::text(400, why); };
  if (valueOf(query, "response_type") != "code") return refuse("response_type must be code");
  if (!services_.policy.mcpSignInRedirects.contains(valueOf(query, "redirect_uri")))
    return refuse("this redirect_uri is not allowed");
  if (valueOf(query, "code_challenge_method") != "S256" || valueOf(query, "code_challenge").empty())
    return refuse("PKCE with S256 is required");
  if (valueOf(query, "client_id").empty()) return refuse("client_id is missing");
  return std::nullopt;
}

HTTPResponse SignIn::authorize(const Fields& query, const std::string& issuer,
                               const std::optional<std::string>& browser) {
  if (std::optional<HTTPResponse> refusal = this->refusal(query)) return *refusal;
  if (!services_.desk.isSeen()) return HTTPResponse::text(503, nobodyText);
  const double life = longestWait + services_.policy.mcpSignInAskLife;  // of the browser's cookie
  const std::string key = randomToken();
  Ask ask{.fields = query, .browser = randomToken(), .issuer = issuer, .until = now() + longestWait};
  HTTPResponse response = redirect("/authorize/wait?key=" + key);
  response.headers["Set-Cookie"] = std::string(cookieName) + "=" + ask.browser +
                                   "; Path=/authorize; Max-Age=" + std::to_string(static_cast<int64_t>(life)) +
                                   "; Secure; HttpOnly; SameSite=Lax";
  int64_t replaced = noCard;
  {
    Base::Monitor::Hold hold(monitor_);
    prune();
    // Who presses "connect" again means the same sign-in.
    const auto own = std::ranges::find_if(asks_, [&](const auto& each) { return each.second.browser == browser; });
    if (own != asks_.end()) replaced = asks_.extract(own).mapped().card;
    // A browser that came back is somebody's.
    const auto age = [](const auto& each) {
      return std::tuple(each.second.isShown, each.second.looked, each.second.until);
    };
    const auto oldest = std::ranges::min_element(asks_, {}, age);
    if (asks_.size() >= mostBegun && !oldest->second.isShown) asks_.erase(oldest);
    asks_.emplace(key, std::move(ask));
  }
  if (replaced != noCard) services_.desk.withdraw(replaced);
  return response;
}

HTTPResponse SignIn::wait(const std::string& key, const std::optional<std::string>& browser, PlimWords::Lang lang) {
  const std::string& fonts = services_.policy.signInFontsURL;
  Base::Monitor::Hold hold(monitor_);
  prune();
  auto found = asks_.find(key);
  auto ended = [&](const std::deque<std::string>& late) {
    const bool isLate = std::ranges::find(late, key) != late.end();
    return page(SignInPage::ended(isLate ? SignInPage::End::timedOut : SignInPage::End::unknown, lang, fonts));
  };
  if (found == asks_.end()) return ended(timedOut_);
  const bool isIts = browser && HTTPDoor::same(*browser, found->second.browser);
  if (isIts) found->second.looked = now();
  if (!found->second.isShown) {
    if (!isIts)
      return HTTPResponse::text(400, "this browser keeps no cookies for plim; allow them, then connect again");
    if (!this->ask(hold, key)) {
      HTTPResponse later = HTTPResponse::text(429, "other sign-ins are waiting for an answer; this page tries again");
      later.headers["Refresh"] = "2";
      return later;
    }
    found = asks_.find(key);
    if (found == asks_.end()) return ended(timedOut_);
  }
  const Ask& ask = found->second;
  if (!ask.approved || !isIts) {
    return page(SignInPage::waiting({.key = key,
                                     .asker = askerOf(ask.fields),
                                     .number = ask.number,
                                     .left = ask.until - now(),
                                     .life = services_.policy.mcpSignInAskLife},
                                    lang, fonts));
  }
  return redirect(collected(asks_.extract(found).mapped()));
}

/// Puts the card of a sign-in before the person; false while too many others are there.
bool SignIn::ask(Base::Monitor::Hold& hold, const std::string& key) {
  Ask& ask = asks_.at(key);
  const auto isAhead = [&](const auto& each) {
    return !each.second.isShown && now() - each.second.looked < silentBrowser && each.second.until < ask.until;
  };
  const std::optional<int64_t> place = placeFor(std::ranges::count_if(asks_, isAhead));
  if (!place) return false;
  ask.isShown = true;
  ask.until = now() + services_.policy.mcpSignInAskLife;
  ask.number = newNumber();
  const Card card{.asker = askerOf(ask.fields), .number = ask.number, .isQuiet = now() < quietUntil_};
  const double life = ask.until - now();
  const PlimCore::CardAsk asked = cardOf(ask.fields);
  const std::optional<int64_t> id = hold.away([&]() -> std::optional<int64_t> {
    if (*place != noCard) services_.desk.withdraw(*place);
    try {
      return services_.desk
          .ask(card, {.life = life,
                      .waits = true,
                      .ended = [this, key, asked](const auto& end) { signInEnded(key, asked, end); },
                      .owner = this})
          .id;
    } catch (const PlimCore::CannotAsk&) {
      return std::nullopt;
    }
  });
  const auto still = asks_.find(key);
  if (still != asks_.end()) still->second.card = id.value_or(noCard);
  if (still != asks_.end() && !id) still->second.isShown = false;
  return id.has_value();
}

/// Where one more card of a sign-in may go, with so many ahead of it: `noCard` where there is room, else the card that
/// gives its place away, because its browser has gone or it had its turn. So nobody keeps the person out.
std::optional<int64_t> SignIn::placeFor(ptrdiff_t ahead) {
  const auto isOpen = [](const auto& each) { return each.second.isOpen(); };
  if (std::ranges::count_if(asks_, isOpen) + ahead < mostOpen) return noCard;
  if (ahead > 0) return std::nullopt;
  const auto first = [&](std::map<std::string, Ask>& asks, double Ask::*time) {
    return std::ranges::min_element(asks, {}, [&](const auto& each) {
      return isOpen(each) ? each.second.*time : std::numeric_limits<double>::infinity();
    });
  };
  const auto silent = first(asks_, &Ask::looked), oldest = first(asks_, &Ask::until);
  if (now() - silent->second.looked >= silentBrowser) return asks_.extract(silent).mapped().card;
  const double shownFor = services_.policy.mcpSignInAskLife - (oldest->second.until - now());
  if (shownFor < turn) return std::nullopt;
  return asks_.extract(oldest).mapped().card;
}

/// Four digits that no other browser shows now.
std::string SignIn::newNumber() const {
  while (true) {
    std::string number = std::to_string(1000 + Base::randomNumber() % 9000);
    if (std::ranges::none_of(asks_, [&](const auto& each) { return each.second.number == number; })) return number;
  }
}

/// Strangers can ask as often as they like. After a no the next cards wake no phone, for longer each time.
void SignIn::noteAnswer(bool approved) {
  refusals_ = approved ? 0 : std::min(refusals_ + 1, longestQuiet);
  quietUntil_ = approved ? 0 : now() + firstQuiet * (1 << (refusals_ - 1));
}

/// Where the browser returns to with the answer.
std::string SignIn::collected(Ask ask) {
  const std::string address = valueOf(ask.fields, "redirect_uri");
  std::string added = "error=access_denied";
  if (*ask.approved) {
    const std::string code = randomToken();
    std::erase_if(codes_, [&](const auto& each) { return each.second.until <= now(); });
    codes_[code] = {.challenge = valueOf(ask.fields, "code_challenge"),
                    .redirect = address,
                    .client = valueOf(ask.fields, "client_id"),
                    .asker = askerOf(ask.fields),
                    .approvedBy = ask.by,
                    .until = now() + services_.policy.mcpSignInCodeLife};
    added = "code=" + code;
  }
  added += "&iss=" + Base::percentEncoded(ask.issuer);
  if (auto state = ask.fields.find("state"); state != ask.fields.end()) {
    added += "&state=" + Base::percentEncoded(state->second);
  }
  std::optional<Base::URL> url = Base::URL::parse(address);
  if (!url) return address;
  url->query = url->query && !url->query->empty() ? *url->query + "&" + added : added;
  return url->text();
}

HTTPResponse SignIn::exchange(const Fields& form) {
  const std::string type = valueOf(form, "grant_type");
  if (type == "refresh_token") {
    std::optional<Grants::Issued> issued = services_.grants.renew(valueOf(form, "refresh_token"));
    return issued ? tokens(*issued) : invalid("invalid_grant");
  }
  if (type != "authorization_code") return invalid("unsupported_grant_type");
  const std::string code = valueOf(form, "code");
  const std::optional<Pending> pending = spend(code);
  if (!pending) return invalid("invalid_grant");
  const std::string verifier = Base::base64URL(System::sha256(valueOf(form, "code_verifier")));
  if (now() >= pending->until || valueOf(form, "redirect_uri") != pending->redirect ||
      valueOf(form, "client_id") != pending->client || !HTTPDoor::same(verifier, pending->challenge)) {
    return invalid("invalid_grant");
  }
  const Grants::Issued issued = services_.grants.issue(pending->asker, pending->approvedBy);
  noteGrant(code, issued.id);
  return tokens(issued);
}

/// Each code has one try, whatever comes of it. Who shows it again took it from somebody: then what it was exchanged
/// for ends.
std::optional<SignIn::Pending> SignIn::spend(const std::string& code) {
  std::string copied;
  {
    Base::Monitor::Hold hold(monitor_);
    const auto found = codes_.find(code);
    if (found == codes_.end()) return std::nullopt;
    if (!std::exchange(found->second.isSpent, true)) return found->second;
    found->second.isCopied = true;
    copied = found->second.grant;
  }
  if (!copied.empty()) services_.grants.endStolen(copied);
  return std::nullopt;
}

void SignIn::noteGrant(const std::string& code, const std::string& grant) {
  bool isCopied = false;
  {
    Base::Monitor::Hold hold(monitor_);
    const auto found = codes_.find(code);
    if (found == codes_.end()) return;
    found->second.grant = grant;
    isCopied = found->second.isCopied;
  }
  if (isCopied) services_.grants.endStolen(grant);
}

/// Browsers whose time is over.
void SignIn::prune() {
  std::erase_if(asks_, [&](const auto& each) HOLDING(monitor_) {
    const bool isOver = each.second.until <= now();
    if (isOver && !each.second.approved) noteLate(each.first);
    return isOver;
  });
}

/// So that its browser reads why.
void SignIn::noteLate(const std::string& key) {
  constexpr size_t kept = 20;
  timedOut_.push_front(key);
  if (timedOut_.size() > kept) timedOut_.pop_back();
}

void SignIn::signInEnded(const std::string& key, const PlimCore::CardAsk& asked, const CardDesk::End& end) {
  using Ending = CardAnswer::Ending;
  const bool isAnswered = end.way == CardDesk::End::Way::answered;
  const bool approved = isAnswered && end.tap.button == 1;
  {
    Base::Monitor::Hold hold(monitor_);
    if (isAnswered) noteAnswer(approved);
    const auto ask = asks_.find(key);
    if (ask != asks_.end() && isAnswered) {
      ask->second.approved = approved;
      ask->second.by = end.tap.key;
    }
    if (ask != asks_.end() && !isAnswered) {
      noteLate(key);
      asks_.erase(ask);
    }
  }
  const bool isReplaced = end.way == CardDesk::End::Way::withdrawn;  // nobody was meant to answer it any more
  if (!services_.cards || isReplaced) return;
  services_.cards->record(asked,
                          !isAnswered ? Ending::timedOut
                          : approved  ? Ending::yes
                                      : Ending::no,
                          {}, end.tap.device);
}

void addSignIn(ToolDoor& door, SignIn& signIn) {
  door.challengeWith(SignIn::challenge);
  door.otherwise([&signIn](const HTTPRequest& request) { return signIn.respond(request); });
}

}  // namespace PlimMCP
