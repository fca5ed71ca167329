#include "PlimMCP/SignIn/SignIn.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Hash.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimMCP/Door/ToolDoor.h"
#include "PlimMCP/Keys/Tokens.h"
#include "PlimMCP/SignIn/Grants.h"
#include "PlimMCP/SignIn/SignInPage.h"
#include "System/Crypto/Digest.h"
#include "System/Crypto/Seal.h"

namespace PlimMCP {
namespace {

using Fields = SignIn::Fields;
using Strings = JSON::Array;
using PlimCore::CardAnswer;

constexpr std::string_view resourcePath = "/.well-known/oauth-protected-resource";
constexpr std::string_view cookieName = "plim_signin";

constexpr ptrdiff_t mostOpen = 4;     // cards of sign-ins side by side
constexpr double silentBrowser = 10;  // seconds; the page comes back every 2
constexpr double longestWait = 600;   // seconds until a sign-in has its card
constexpr double crowd = 60;          // seconds for which a crowd of strangers is remembered
constexpr double numberPause = 30;    // seconds without a card for a number after a no
constexpr double firstQuiet = 60;     // seconds after a no in which a card wakes no phone; twice as long after the next
constexpr int longestQuiet = 10;      // so often
constexpr int enoughRefusals = 2;     // in a row, until new sign-ins get no card for a while
constexpr double refusedPause = 60;   // seconds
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
          // No other site shows it within its own.
          .headers = {{"Cache-Control", "no-store"}, {"Content-Security-Policy", "frame-ancestors 'none'"}}};
}

HTTPResponse redirect(std::string location) {
  return {.status = 302, .contentType = "application/json", .headers = {{"Location", std::move(location)}}};
}

HTTPResponse invalid(std::string_view error) { return doorAnswer(400, {{"error", error}}); }

/// Clients show it to the person who set them up.
constexpr std::string_view unknownRedirect =
    "plim does not know the address to which this client returns after signing in. Give the client an agent key in "
    "place of a sign-in, or add its whole return address to redirects in plim's services.json and start plim anew";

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
  if (redirects.empty()) return invalid("invalid_redirect_uri");
  if (!std::ranges::all_of(redirects, isKnown)) {
    return doorAnswer(400, {{"error", "invalid_redirect_uri"}, {"error_description", unknownRedirect}});
  }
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
    return refuse("this redirect_uri is not allowed. " + std::string(unknownRedirect));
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
  const Begun begun{query, randomToken(), issuer, now() + longestWait};
  HTTPResponse response = redirect("/authorize/wait?key=" + seal(begun));
  response.headers["Set-Cookie"] = std::string(cookieName) + "=" + begun.browser +
                                   "; Path=/authorize; Max-Age=" + std::to_string(static_cast<int64_t>(life)) +
                                   "; Secure; HttpOnly; SameSite=Lax";
  int64_t replaced = noCard;
  {
    Base::Monitor::Hold hold(monitor_);
    prune();
    // Who presses "connect" again means the same sign-in.
    const auto own = std::ranges::find_if(asks_, [&](const auto& each) { return each.second.browser == browser; });
    if (own != asks_.end()) {
      noteEnd(own->first, false);
      replaced = asks_.extract(own).mapped().card;
    }
  }
  if (replaced != noCard) services_.desk.withdraw(replaced);
  return response;
}

std::string SignIn::seal(const Begun& begun) const {
  std::string text = Base::text(begun.until) + "\n" + begun.browser + "\n" + begun.issuer + "\n";
  for (const auto& [name, value] : begun.fields) {
    text += Base::percentEncoded(name) + "=" + Base::percentEncoded(value) + "&";
  }
  return Base::base64URL(System::aesSeal(secret_, text));
}

/// Missing for what this run has not sealed.
std::optional<SignIn::Begun> SignIn::unseal(const std::string& key) const {
  try {
    const std::string text = System::aesOpen(secret_, Base::fromBase64URL(key).value_or(""));
    const std::vector<std::string_view> parts = Base::split(text, '\n', true);
    return Begun{fields(parts.at(3)), std::string(parts[1]), std::string(parts[2]),
                 Base::decimalNumber(parts[0]).value_or(0)};
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

HTTPResponse SignIn::wait(const std::string& key, const std::optional<std::string>& browser, PlimWords::Lang lang) {
  const std::string& fonts = services_.policy.signInFontsURL;
  const std::optional<Begun> begun = unseal(key);
  Base::Monitor::Hold hold(monitor_);
  prune();
  const auto ended = [&]() HOLDING(monitor_) {
    const auto known = std::ranges::find(ended_, Base::hash(key), &std::pair<uint64_t, bool>::first);
    const bool isLate = known != ended_.end() ? known->second : begun && begun->until <= now();
    return page(SignInPage::ended(isLate ? SignInPage::End::timedOut : SignInPage::End::unknown, lang, fonts));
  };
  const bool isOver = std::ranges::find(ended_, Base::hash(key), &std::pair<uint64_t, bool>::first) != ended_.end();
  if (!begun || isOver) return ended();
  const bool isIts = browser && HTTPDoor::same(*browser, begun->browser);
  if (const std::optional<Typed> typed = isIts ? this->typed(key) : std::nullopt) {
    const auto shown = asks_.extract(key);
    noteEnd(key, false);
    hold.away([&] {
      if (!shown.empty()) services_.desk.withdraw(shown.mapped().card);
      if (services_.cards) services_.cards->record(cardOf(begun->fields), CardAnswer::Ending::yes, {}, typed->device);
    });
    Ask ask{*begun};
    ask.approved = true;
    ask.by = typed->by;
    return redirect(collected(std::move(ask)));
  }
  auto found = asks_.find(key);
  if (found == asks_.end()) {
    if (begun->until <= now()) return ended();
    if (!isIts)
      return HTTPResponse::text(400, "this browser keeps no cookies for plim; allow them, then connect again");
    if (!this->ask(hold, key, *begun)) {
      askForNumber(hold);
      return page(SignInPage::waiting({.key = key,
                                       .asker = askerOf(begun->fields),
                                       .number = numberOf(key),
                                       .isTyped = true,
                                       .left = begun->until - now(),
                                       .life = longestWait},
                                      lang, fonts));
    }
    found = asks_.find(key);
    if (found == asks_.end()) return ended();
  }
  if (isIts) found->second.looked = now();
  const Ask& ask = found->second;
  if (!ask.approved || !isIts) {
    return page(SignInPage::waiting({.key = key,
                                     .asker = askerOf(ask.fields),
                                     .number = ask.number,
                                     .left = ask.until - now(),
                                     .life = services_.policy.mcpSignInAskLife},
                                    lang, fonts));
  }
  noteEnd(key, false);
  return redirect(collected(asks_.extract(found).mapped()));
}

/// Puts the card of a sign-in before the person; false while others have all places.
bool SignIn::ask(Base::Monitor::Hold& hold, const std::string& key, const Begun& begun) {
  const std::optional<int64_t> place = this->place();
  if (!place) return false;
  Ask& ask = asks_[key];
  static_cast<Begun&>(ask) = begun;
  ask.until = now() + services_.policy.mcpSignInAskLife;
  ask.looked = now();
  ask.number = newNumber();
  const Card card{.asker = askerOf(ask.fields), .number = ask.number, .isQuiet = now() < quietUntil_ || isCrowded()};
  const double life = ask.until - now();
  const PlimCore::CardAsk asked = cardOf(ask.fields);
  const int64_t id = hold.away([&] {
    if (*place != noCard) services_.desk.withdraw(*place);
    return services_.desk
        .ask(card, {.life = life,
                    .waits = true,
                    .ended = [this, key, asked](const auto& end) { signInEnded(key, asked, end); },
                    .owner = this})
        .id;
  });
  if (const auto still = asks_.find(key); still != asks_.end()) still->second.card = id;
  return true;
}

/// Where one more card of a sign-in may go: `noCard` where there is room, else that of a browser that has gone, which
/// gives its place away. After one no and another there is none for a while.
std::optional<int64_t> SignIn::place() {
  if (now() < noneUntil_) return std::nullopt;
  const auto isOpen = [](const auto& each) { return !each.second.approved; };
  if (std::ranges::count_if(asks_, isOpen) < mostOpen) return noCard;
  const auto silent = std::ranges::min_element(asks_, {}, [&](const auto& each) {
    return isOpen(each) ? each.second.looked : std::numeric_limits<double>::infinity();
  });
  if (now() - silent->second.looked < silentBrowser) return std::nullopt;
  return asks_.extract(silent).mapped().card;
}

/// Strangers came in crowds lately.
bool SignIn::isCrowded() const { return now() - crowdedAt_ < crowd; }

// While strangers have all places, the person lets their own browser in by typing the number that it shows.

/// It belongs to the key alone, so that nothing has to be kept, and nobody can choose it.
std::string SignIn::numberOf(const std::string& key) const {
  uint64_t digits = 0;
  for (const unsigned char each : System::sha256(secret_ + key).substr(0, 8)) digits = digits << 8 | each;
  const std::string text = std::to_string(10'000'000 + digits % 90'000'000);
  return text.substr(0, 4) + " " + text.substr(4);
}

/// Sees that there is a card for it.
void SignIn::askForNumber(Base::Monitor::Hold& hold) {
  const Card card{.isQuiet = isCrowded(), .takesNumber = true};
  crowdedAt_ = now();
  if (numberCard_ != noCard || now() < numberAfter_) return;
  numberCard_ = -1;  // it is being asked
  const int64_t id = hold.away([&] {
    return services_.desk
        .ask(card, {.life = services_.policy.mcpSignInAskLife,
                    .waits = true,
                    .ended = [this](const auto& end) { numberEnded(end); },
                    .owner = this})
        .id;
  });
  if (numberCard_ == -1) numberCard_ = id;
}

void SignIn::numberEnded(const CardDesk::End& end) {
  Base::Monitor::Hold hold(monitor_);
  numberCard_ = noCard;
  if (end.way != CardDesk::End::Way::answered) return;
  if (end.tap.button != 1) {
    numberAfter_ = now() + numberPause;
    return;
  }
  std::string number;
  for (const char each : end.tap.text.value_or("")) {
    if (each >= '0' && each <= '9') number += each;
  }
  if (number.size() == 8)
    typed_[number.insert(4, " ")] = {end.tap.key, end.tap.device, now() + services_.policy.mcpSignInAskLife};
}

/// Takes the number of this browser, if the person has typed it.
std::optional<SignIn::Typed> SignIn::typed(const std::string& key) {
  std::erase_if(typed_, [&](const auto& each) { return each.second.until <= now() || !counts(each.second.by); });
  const auto found = typed_.empty() ? typed_.end() : typed_.find(numberOf(key));
  return found == typed_.end() ? std::nullopt : std::optional(typed_.extract(found).mapped());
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
  noneUntil_ = refusals_ < enoughRefusals ? 0 : now() + refusedPause;
}

/// Where the browser returns to with the answer.
std::string SignIn::collected(Ask ask) {
  const std::string address = valueOf(ask.fields, "redirect_uri");
  std::string added = "error=access_denied";
  if (*ask.approved && counts(ask.by)) {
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
  // Only now: whoever takes a device off, and then all that it let in, finds this one.
  if (!counts(pending->approvedBy)) {
    services_.grants.end(issued.id);
    return invalid("invalid_grant");
  }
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
    if (isOver) noteEnd(each.first, !each.second.approved);
    return isOver;
  });
}

/// So that its browser reads why, and does not begin again.
void SignIn::noteEnd(const std::string& key, bool isLate) {
  constexpr size_t kept = 1000;
  ended_.emplace_front(Base::hash(key), isLate);
  if (ended_.size() > kept) ended_.pop_back();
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
      noteEnd(key, true);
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
