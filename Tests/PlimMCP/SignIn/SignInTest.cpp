#include "PlimMCP/SignIn/SignIn.h"

#include <set>
#include <tuple>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimMCP/Door/TokenGuard.h"
#include "PlimMCP/SignIn/Remote.h"
#include "PlimMCP/SignIn/SignInPage.h"
#include "System/Crypto/Digest.h"

namespace PlimMCP {
namespace {

using Fields = SignIn::Fields;

const std::string callback = "https://agent.example/back?kept=1";
const std::string verifier = "a-verifier-of-the-agent";

std::string query(const Fields& fields) {
  std::vector<std::string> parts;
  for (const auto& [name, value] : fields) parts.push_back(name + "=" + Base::percentEncoded(value));
  return Base::joined(parts, "&");
}

class SignInTest : public RemoteDoor {
 protected:
  SignInTest() {
    policy.mcpSignInRedirects = {callback};
    addGrants(door, grants);
    addSignIn(door, signIn);
  }

  Fields request() const {
    return {{"response_type", "code"},
            {"redirect_uri", callback},
            {"client_id", "c"},
            {"code_challenge", Base::base64URL(System::sha256(verifier))},
            {"code_challenge_method", "S256"},
            {"state", "a+b&c\r\nX: y"}};
  }
  /// Begins a sign-in, keeps what the browser got, and comes back to wait.
  void begin() {
    HTTPResponse response = ask("GET", "/authorize?" + query(request()), "", {{"cookie", cookie}});
    ASSERT_EQ(response.status, 302) << response.body;
    page = response.headers["Location"];
    cookie = "other=1; " + response.headers["Set-Cookie"].substr(0, response.headers["Set-Cookie"].find(';'));
    EXPECT_EQ(look().status, 200);
  }
  HTTPResponse look() { return ask("GET", page, "", {{"cookie", cookie}}); }
  /// Where the browser went, and with what.
  Fields returned() {
    HTTPResponse response = look();
    EXPECT_EQ(response.status, 302);
    const std::string& location = response.headers["Location"];
    EXPECT_TRUE(location.starts_with(callback + "&")) << location;
    EXPECT_EQ(location.find_first_of("\r\n "), std::string::npos) << location;
    return SignIn::fields(location.substr(location.find('?') + 1));
  }
  HTTPResponse exchange(const std::string& code, const std::string& with = verifier) {
    return ask("POST", "/token",
               query({{"grant_type", "authorization_code"},
                      {"code", code},
                      {"redirect_uri", callback},
                      {"client_id", "c"},
                      {"code_verifier", with}}));
  }
  int call(const std::string& token) {
    return ask("POST", "/mcp", R"({"id":1,"method":"ping"})", {{"authorization", "Bearer " + token}}).status;
  }

  SignIn::Services withDevices() {
    SignIn::Services all = services();
    all.isPaired = [this](const std::string&) { return isPaired; };
    return all;
  }

  bool isPaired = true;
  SignIn signIn{withDevices()};
  std::string page, cookie;
};

std::string member(const HTTPResponse& response, std::string_view key) {
  JSON body = JSON::parse(response.body);
  const JSON* value = body[key];
  return value && value->string() ? *value->string() : "";
}

}  // namespace

TEST_F(SignInTest, GoesAllTheWay) {
  const std::string challenge = ask("POST", "/mcp").headers["WWW-Authenticate"];
  EXPECT_EQ(challenge, R"(Bearer resource_metadata="https://mac.example/.well-known/oauth-protected-resource")");
  begin();
  const SignInCard card = devices.last();
  EXPECT_EQ(card.asker, "agent.example");
  HTTPResponse waiting = look();
  EXPECT_NE(waiting.body.find("<div class=\"num\">" + card.number + "</div>"), std::string::npos);
  EXPECT_TRUE(desk.answer(card.id, 1, {}, "phone", "phone-key"));
  EXPECT_FALSE(signIn.answer(card.id, false, "phone"));
  EXPECT_EQ(ask("GET", page).status, 200);  // another browser learns nothing
  Fields back = returned();
  EXPECT_EQ(back["kept"], "1");
  EXPECT_EQ(back["iss"], "https://mac.example");
  EXPECT_EQ(back["state"], request()["state"]);
  EXPECT_NE(look().body.find("This connection has ended"), std::string::npos);

  HTTPResponse tokens = exchange(back["code"]);
  ASSERT_EQ(tokens.status, 200) << tokens.body;
  EXPECT_EQ(tokens.headers["Cache-Control"], "no-store");
  const std::string access = member(tokens, "access_token");
  EXPECT_EQ(call(access), 200);
  EXPECT_EQ(grantStore.load().at(0).approvedBy, "phone-key");

  auto renew = [&](const std::string& token) {
    return ask("POST", "/token", query({{"grant_type", "refresh_token"}, {"refresh_token", token}}));
  };
  HTTPResponse renewed = renew(member(tokens, "refresh_token"));
  EXPECT_EQ(call(member(renewed, "access_token")), 200);
  EXPECT_EQ(call(access), 401);
  clock.advance(policy.mcpGrantAccessLife);
  EXPECT_EQ(call(member(renewed, "access_token")), 401);
  EXPECT_EQ(renew(member(renewed, "refresh_token")).status, 200);
  EXPECT_EQ(cards.all().at(0).device, "phone");
}

TEST_F(SignInTest, SaysAtOnceThatNobodyCanBeAsked) {
  devices.there = false;
  const HTTPResponse response =
      signIn.respond({.method = "GET", .path = "/authorize?" + query(request()), .headers = {{"host", "mac.example"}}});
  EXPECT_EQ(response.status, 503);
  EXPECT_EQ(response.body, SignIn::nobodyText);
  EXPECT_TRUE(std::holds_alternative<SignIn::KeyAnswer::Nobody>(signIn.askKey("Ann", {}).value));
  EXPECT_TRUE(devices.shown.empty());
}

TEST_F(SignInTest, TellsTheAgentOfARefusal) {
  begin();
  signIn.answer(devices.last().id, false, "phone");
  EXPECT_EQ(returned()["error"], "access_denied");
}

/// Whoever holds a lost phone may have said yes just before it was forgotten.
TEST_F(SignInTest, TakesNoYesOfAForgottenDevice) {
  const auto approve = [&] {
    isPaired = true;
    cookie.clear();
    begin();
    desk.answer(devices.last().id, 1, {}, "phone", "phone-key");
  };
  approve();
  isPaired = false;
  EXPECT_EQ(returned()["error"], "access_denied");
  approve();
  const std::string code = returned()["code"];
  EXPECT_FALSE(code.empty());
  isPaired = false;
  EXPECT_EQ(exchange(code).status, 400);
  EXPECT_TRUE(grantStore.load().empty());
}

/// The person lets their own browser in by its number then, as past any crowd.
TEST_F(SignInTest, AsksNoMoreAfterTwoRefusals) {
  const auto stranger = [&] {
    cookie.clear();
    begin();
  };
  for (int i = 0; i < 2; i++) {
    stranger();
    EXPECT_FALSE(devices.last().takesNumber);
    signIn.answer(devices.last().id, false, "phone");
  }
  for (int i = 0; i < 20; i++) stranger();
  EXPECT_EQ(devices.shown.size(), 3u);
  EXPECT_TRUE(devices.last().takesNumber);
  clock.advance(60);
  stranger();
  EXPECT_FALSE(devices.last().takesNumber);
}

TEST_F(SignInTest, GivesACodeOneTry) {
  for (bool late : {false, true}) {
    begin();
    signIn.answer(devices.last().id, true, "phone");
    const std::string code = returned()["code"];
    if (late) {
      clock.advance(policy.mcpSignInCodeLife);
    } else {
      EXPECT_EQ(member(exchange(code, "wrong"), "error"), "invalid_grant");
    }
    EXPECT_EQ(member(exchange(code), "error"), "invalid_grant");
  }
}

TEST_F(SignInTest, ForgetsWhatNobodyAnswers) {
  begin();
  const int64_t id = devices.last().id;
  clock.advance(policy.mcpSignInAskLife);
  EXPECT_TRUE(eventually([&] { return devices.dropped(id); }));
  EXPECT_NE(look().body.find("Time ran out"), std::string::npos);
  EXPECT_FALSE(signIn.answer(id, true, "phone"));
  EXPECT_EQ(cards.all().at(0).ending, PlimCore::CardAnswer::Ending::timedOut);
  begin();
}

TEST_F(SignInTest, RefusesWhatItCannotServe) {
  auto without = [&](const std::string& name, const std::string& value) {
    Fields changed = request();
    changed[name] = value;
    return "/authorize?" + query(changed);
  };
  struct Case {
    std::string method, path, body;
    int status;
    std::string_view answer;
  };
  for (const Case& c : std::initializer_list<Case>{
           {"GET", without("response_type", "token"), "", 400, "response_type must be code"},
           {"GET", without("redirect_uri", "https://evil.example"), "", 400,
            "this redirect_uri is not allowed. plim does not know the address to which this client returns after "
            "signing in. Give the client an agent key in place of a sign-in, or add its whole return address to "
            "redirects in plim's services.json and start plim anew"},
           {"GET", without("code_challenge_method", "plain"), "", 400, "PKCE with S256 is required"},
           {"GET", without("code_challenge", ""), "", 400, "PKCE with S256 is required"},
           {"GET", without("client_id", ""), "", 400, "client_id is missing"},
           {"GET", "/register", "", 404, "the MCP endpoint is /mcp"},
           {"POST", "/register", R"({"redirect_uris":[]})", 400, R"({"error":"invalid_redirect_uri"})"},
           {"POST", "/register", "no JSON", 400, R"({"error":"invalid_redirect_uri"})"},
           {"POST", "/register", R"({"redirect_uris":["https://agent.example/back?kept=1","https://x.example"]})", 400,
            R"({"error":"invalid_redirect_uri","error_description":"plim does not know the address to which this )"
            R"(client returns after signing in. Give the client an agent key in place of a sign-in, or add its whole )"
            R"(return address to redirects in plim's services.json and start plim anew"})"},
           {"POST", "/token", "grant_type=password", 400, R"({"error":"unsupported_grant_type"})"},
           {"POST", "/token", "grant_type=refresh_token", 400, R"({"error":"invalid_grant"})"},
           {"GET", "/.well-known/oauth-protected-resource/mcp", "", 200,
            R"({"authorization_servers":["https:\/\/mac.example"],"bearer_methods_supported":["header"],)"
            R"("resource":"https:\/\/mac.example\/mcp"})"}}) {
    HTTPResponse response = ask(c.method, c.path, c.body);
    EXPECT_EQ(response.status, c.status) << c.path;
    EXPECT_EQ(response.body, c.answer) << c.path;
  }
  const std::string good = R"({"redirect_uris":["https://agent.example/back?kept=1"]})";
  EXPECT_EQ(ask("POST", "/register", good).status, 201);
  EXPECT_EQ(ask("POST", "/register", good + std::string(65536, ' ')).status, 400) << "longer than any is";
  EXPECT_EQ(ask("GET", "/authorize", "", {{"x-forwarded-host", ""}}).body, "no Host header");
  EXPECT_TRUE(devices.shown.empty());
}

TEST(SignInPages, CountDown) {
  const std::string page = SignInPage::waiting({"KEY", "agent.example", "1234", false, 82.92, 120}, PlimWords::Lang::ko,
                                               "https://fonts.example");
  for (std::string_view part : {"width:69.100%;\n  animation:down 83s linear forwards}", ">1:23 남음<",
                                "content=\"2;url=/authorize/wait?key=KEY\"", "--bg:#0B0C0E;--surface:#15171B;",
                                "--r-card:16px;--mono:", "href=\"https://fonts.example/css2?family=IBM+Plex"}) {
    EXPECT_NE(page.find(part), std::string::npos) << part;
  }
  for (SignInPage::End end : {SignInPage::End::timedOut, SignInPage::End::unknown}) {
    const std::string last = SignInPage::ended(end, PlimWords::Lang::en, "");
    EXPECT_EQ(last.find("refresh"), std::string::npos);
    EXPECT_EQ(last.find("No yes came in time") != std::string::npos, end == SignInPage::End::timedOut);
  }
  using enum PlimWords::Lang;
  for (auto [header, lang] : {std::pair("ko-KR,ko;q=0.9,en;q=0.8", ko), {"de, en;q=0.5, ko;q=0.1", en}, {"", en}}) {
    EXPECT_EQ(SignInPage::languageOf(header), lang) << header;
  }
}

TEST(SignInFields, AreReadAsBrowsersWriteThem) {
  EXPECT_EQ(SignIn::fields("a=1&&b=2&c&x=a+b%20c&y=p=q&z=%ZZ&=n&a=3"),
            (Fields{{"a", "3"}, {"b", "2"}, {"c", ""}, {"x", "a b c"}, {"y", "p=q"}, {"z", ""}, {"n", ""}}));
}

TEST_F(SignInTest, LocksTheDoorAfterManyWrongTokens) {
  TokenGuard guard(policy, clock);
  door.guardWith(guard);
  const std::string good = grants.issue("a").access;
  for (int i = 0; i < 4; i++) EXPECT_EQ(call("wrong"), 401);
  clock.advance(60);  // those are forgotten
  for (int i = 0; i < 5; i++) EXPECT_EQ(call("wrong"), 401);
  HTTPResponse locked = ask("POST", "/mcp", "", {{"authorization", "Bearer wrong"}});
  EXPECT_EQ(locked.status, 429);
  EXPECT_NE(locked.body.find("300 seconds"), std::string::npos);
  EXPECT_EQ(call(good), 200);
  clock.advance(300);
  for (int i = 0; i < 4; i++) EXPECT_EQ(call("wrong"), 401);
  EXPECT_EQ(guard.locked(), 0);
}

/// Whoever has the address can begin a sign-in, as often as they like.
TEST_F(SignInTest, KeepsNobodyOut) {
  for (int i = 0; i < 1000; i++) EXPECT_EQ(ask("GET", "/authorize?" + query(request())).status, 302);
  EXPECT_TRUE(devices.shown.empty()) << "no browser came back for an answer";
  const auto another = [&] { cookie.clear(); };
  std::set<std::string> numbers;
  for (int i = 0; i < 4; i++) {
    another();
    begin();
    numbers.insert(devices.last().number);
  }
  EXPECT_EQ(numbers.size(), 4u);
  const int64_t fourth = devices.last().id;
  another();
  HTTPResponse fifth = ask("GET", "/authorize?" + query(request()));
  page = fifth.headers["Location"];
  cookie = fifth.headers["Set-Cookie"];
  EXPECT_NE(look().body.find("Many others are waiting"), std::string::npos);
  signIn.answer(fourth, false, "phone");
  EXPECT_EQ(look().body.find("Many others are waiting"), std::string::npos) << "an answer frees a place at once";
  EXPECT_TRUE(devices.last().isQuiet) << "the person has just said no";
  clock.advance(60);
  another();
  begin();
  EXPECT_FALSE(devices.last().isQuiet);
  EXPECT_EQ(devices.shown.size(), 7u) << "one whose browser had gone gave its place away";
}

/// Strangers whose browsers never go, however many they are.
TEST_F(SignInTest, LetsThePersonPastAnyCrowd) {
  const auto another = [&] {
    cookie.clear();
    HTTPResponse begun = ask("GET", "/authorize?" + query(request()));
    page = begun.headers["Location"];
    cookie = begun.headers["Set-Cookie"];
    look();
    return std::pair(page, cookie);
  };
  std::vector<std::pair<std::string, std::string>> strangers;
  for (int i = 0; i < 300; i++) strangers.push_back(another());
  const auto own = another();
  const std::string shown = look().body;
  const size_t at = shown.find("<div class=\"num\">") + 17;
  const std::string number = shown.substr(at, 9);
  const SignInCard card = devices.last();
  ASSERT_TRUE(card.takesNumber);
  EXPECT_EQ(devices.shown.size(), 5u) << "one card for all who wait";
  EXPECT_TRUE(desk.answer(card.id, 1, number.substr(0, 4) + number.substr(5), "phone", "phone-key"));
  for (const auto& each : strangers) {
    std::tie(page, cookie) = each;
    EXPECT_EQ(look().status, 200);
  }
  std::tie(page, cookie) = own;
  EXPECT_EQ(call(member(exchange(returned()["code"]), "access_token")), 200);
  EXPECT_EQ(grantStore.load().at(0).approvedBy, "phone-key");
  EXPECT_NE(look().body.find("This connection has ended"), std::string::npos);

  // A no does not bring the next one at once.
  std::tie(page, cookie) = strangers.back();
  look();
  const size_t cards = devices.shown.size();
  EXPECT_TRUE(devices.last().isQuiet);
  desk.answer(devices.last().id, 0);
  look();
  EXPECT_EQ(devices.shown.size(), cards);
}

TEST_F(SignInTest, TakesASecondPressForTheSameSignIn) {
  begin();
  const int64_t first = devices.last().id;
  begin();
  EXPECT_TRUE(devices.dropped(first));
  EXPECT_TRUE(cards.all().empty());
  signIn.answer(devices.last().id, true, "phone");
  const std::string code = returned()["code"], access = member(exchange(code), "access_token");
  EXPECT_EQ(call(access), 200);
  EXPECT_EQ(exchange(code).status, 400);
  EXPECT_EQ(call(access), 401) << "somebody else had the code too";
}

/// Official clients renew only after a 401, and make several calls at once.
TEST_F(SignInTest, TakesNoOldTokenForAGuess) {
  TokenGuard guard(policy, clock);
  door.guardWith(guard);
  const Grants::Issued replaced = grants.issue("a"), expired = grants.issue("b"), cut = grants.issue("c");
  EXPECT_EQ(call(cut.access), 200);
  grantStore.change([&](auto& all) { std::erase_if(all, [&](const auto& each) { return each.id == cut.id; }); });
  grants.renew(replaced.refresh);
  clock.advance(policy.mcpGrantAccessLife);
  for (int i = 0; i < 6; i++) {
    for (const Grants::Issued& each : {replaced, expired, cut}) EXPECT_EQ(call(each.access), 401);
  }
  EXPECT_EQ(guard.locked(), 0);
}

TEST_F(SignInTest, KnowsTheLastUseAndWritesItDownOnceAnHour) {
  const std::string id = grants.issue("a").id;
  grants.use(id, "Ann");
  const double first = clock.since1970();
  clock.advance(1800);
  grants.use(id, "Ann");
  const Grants::Grant kept = grantStore.load().at(0);
  EXPECT_EQ(kept.used, first);
  EXPECT_EQ(grants.lastUse(kept), first + 1800);
  EXPECT_EQ(Grants(policy, clock, grantStore).lastUse(kept), first) << "another run";
}

TEST_F(SignInTest, EndsAGrantWhoseTokenSomebodyTook) {
  std::vector<std::string> stolen;
  const Grants book(policy, clock, grantStore, [&](const Grants::Grant& grant) { stolen.push_back(grant.asker); });
  clock.advance(100);
  const Grants::Issued first = book.issue("a"), other = book.issue("b");
  const auto second = book.renew(first.refresh);
  ASSERT_TRUE(second);
  EXPECT_EQ(book.renew(first.refresh)->refresh, second->refresh) << "clients renew several times at once";
  EXPECT_EQ(book.renew(second->refresh)->access, second->access) << "and their calls are under way";
  clock.advance(60);
  EXPECT_NE(book.renew(second->refresh)->access, second->access) << "a thief can renew twice";
  clock.advance(60);
  EXPECT_TRUE(book.lives(first.id));
  EXPECT_FALSE(book.renew(first.refresh));
  EXPECT_FALSE(book.lives(first.id));
  EXPECT_EQ(stolen, std::vector<std::string>{"a"});
  EXPECT_FALSE(book.renew("no token of anybody"));
  // The host began anew: what it answered in the minute before is not known, all that is older is.
  const Grants::Issued third = book.issue("c"), fourth = book.issue("d");
  book.renew(third.refresh);
  clock.advance(50);
  book.renew(fourth.refresh);
  clock.advance(20);
  const Grants next(policy, clock, grantStore, [&](const Grants::Grant& grant) { stolen.push_back(grant.asker); });
  EXPECT_FALSE(next.renew(third.refresh));
  EXPECT_FALSE(next.renew(fourth.refresh));
  EXPECT_FALSE(next.lives(third.id));
  EXPECT_TRUE(next.lives(fourth.id));
  EXPECT_EQ(stolen, (std::vector<std::string>{"a", "c"}));
  clock.advance(policy.mcpGrantRefreshLife);
  EXPECT_FALSE(book.renew(other.refresh)) << "its time is over";
  EXPECT_EQ(stolen.size(), 2u);
}

}  // namespace PlimMCP
