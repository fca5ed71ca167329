#include "PlimCore/Filter/RuleFilter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>
#include <thread>

#include "Base/Text/Coding.h"
#include "Fakes/FakeClock.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/DigestingStore.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimCore {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Kind = SecretRef::Kind;

const std::string password = "pine-Kettle-42-moon";
const std::string key = "Zk8vQ2mX7pL4wN9r" + std::string("T3yB6sD1fH5jK0gC");  // made up

SignInPlace page(std::string_view address) { return SignInPlace::page(*WebOrigin::of(address)); }
SecretRef refIn(const std::string& text) { return SecretRef::all(text).at(0).second; }
Action type(std::string text) { return {Action::Type{std::move(text)}}; }
std::string typed(const Resolved& resolved) { return resolved.action.as<Action::Type>()->text; }

struct RuleFilterTest : testing::Test {
  FakeClock clock{1000};
  Policy policy;
  RuleFilter::Parts parts = made();
  RuleFilter filter{policy, {}, parts};

  RuleFilter::Parts made() {
    RuleFilter::Parts parts;
    parts.digests = std::make_shared<VaultDigests>(4, 8);
    parts.store = std::make_shared<DigestingStore>(std::make_shared<MemoryStore>(), parts.digests, "here");
    parts.seen = std::make_shared<SeenSecrets>(3);
    parts.gate = std::make_shared<VaultGate>(true, 900, clock);
    parts.uses = std::make_shared<VaultUses>(9, clock);
    parts.holds = std::make_shared<VaultHolds>(1800, clock);
    parts.code = [](const std::string& seed) { return std::optional(seed == "SEED" ? "482913" : "?"); };
    parts.gate->open();
    return parts;
  }

  void keepLogin(std::function<void(VaultItem&)> change = {}) {
    VaultItem item;
    item.name = "mail";
    item.kind = VaultKind::login("ann@example.com");
    item.hasOneTime = true;
    item.places = {VaultPlace::site(*WebOrigin::of("example.com"), VaultSite::Match::site)};
    if (change) change(item);
    parts.store->keep(VaultValue{.main = password, .oneTime = "SEED"}.stored(), item);
  }

  SecretUse agent(std::optional<SignInPlace> at, bool leave = false) {
    return SecretUse::agent(std::move(at), AgentDoor::local, "helper", leave);
  }
  std::string hide(std::string_view text) { return filter.hide(text, TextSource::result); }
  /// As a page of that site shows it.
  std::string shownOn(const std::string& site, std::string_view text) {
    return filter.hide(text, TextSource::element("AXStaticText", {.site = site}));
  }
};

TEST_F(RuleFilterTest, AValueKeepsItsID) {
  const std::string once = hide("a " + key + " b");
  EXPECT_EQ(once, "a " + refIn(once).description() + " b");
  EXPECT_THAT(refIn(once).text, testing::MatchesRegex("[0-9a-f]{8}"));
  EXPECT_EQ(hide(once), once);
  EXPECT_EQ(hide("x=" + key), "x=" + refIn(once).description());
  for (char c : {'a', 'b', 'c', 'd'}) hide(key + std::string(4, c));  // pushes it out
  EXPECT_THROW(filter.resolve(type(once), agent({})), SecretUnknown);
  EXPECT_EQ(hide("a " + key + " b"), once);
  EXPECT_EQ(typed(filter.resolve(type(once), agent({}))), "a " + key + " b");
  EXPECT_THAT(filter.hidden(once + once), ElementsAre(HiddenSecret{refIn(once), SecretWhy::likely, TextSource::result}))
      << "each once";
  // Another run, or another value: nothing tells the ids.
  EXPECT_NE(RuleFilter(policy, {}, made()).hide("a " + key + " b", TextSource::result), once);
}

TEST_F(RuleFilterTest, HoldsNoVaultValueItself) {
  keepLogin();
  const std::string text = hide("the password is " + password);
  const SecretRef ref = refIn(text);
  EXPECT_EQ(parts.seen->find(ref)->value, "");
  EXPECT_TRUE(filter.reveal(ref).as<Reveal::Refused>());
  EXPECT_THROW(filter.showForGood(ref), NotRevealable);

  // It is put in as the item would be: at its place, while the vault is open.
  EXPECT_EQ(typed(filter.resolve(type(ref.description()), agent(page("example.com")))), password);
  EXPECT_THROW(filter.resolve(type(ref.description()), agent(page("other.org"))), SecretRefused);
  parts.gate->close();
  EXPECT_THROW(filter.resolve(type(ref.description()), agent(page("example.com"))), VaultLocked);
  parts.gate->open();
  parts.store->remove("mail");
  EXPECT_THROW(filter.resolve(type(ref.description()), agent(page("example.com"))), SecretUnknown);
}

/// A server may be slow, and others wait for the screen.
TEST_F(RuleFilterTest, ReadsTheVaultBeforeItsTurn) {
  struct Slow : MemoryStore {
    std::vector<KeptSecret> items() override { return reads++, MemoryStore::items(); }
    std::optional<std::string> value(const std::string& name) override { return reads++, MemoryStore::value(name); }
    int reads = 0;
  };
  const auto slow = std::make_shared<Slow>();
  int64_t writes = 0;
  parts.store = slow;
  parts.writes = [&] { return writes; };
  RuleFilter filter(policy, {}, parts);
  slow->keep("first", KeptSecret::value("key").item);
  const Action action = type("{{vault:key}}");
  auto values = filter.fetch(action);
  slow->reads = 0;
  EXPECT_EQ(typed(filter.resolve(action, agent(page("example.com")))), "first");
  EXPECT_EQ(slow->reads, 0);
  slow->keep("second", KeptSecret::value("key").item);
  writes++;
  EXPECT_EQ(typed(filter.resolve(action, agent(page("example.com")))), "second") << "it changed meanwhile";
  values = filter.fetch(action);
  values.reset();
  slow->keep("third", KeptSecret::value("key").item);
  EXPECT_EQ(typed(filter.resolve(action, agent(page("example.com")))), "third") << "nothing is kept for later";
}

TEST_F(RuleFilterTest, PutsTheVaultIn) {
  keepLogin();
  const SecretUse here = agent(page("login.example.com"));
  EXPECT_EQ(typed(filter.resolve(type("{{account:mail}}\t{{vault:mail}}\t{{totp:mail}}"), here)),
            "ann@example.com\t" + password + "\t482913");
  for (const char* text : {"code 482913", "Hello ann@example.com"}) {  // a page may show who is signed in
    EXPECT_TRUE(SecretRef::any(shownOn("www.example.com", text))) << text;
    EXPECT_EQ(shownOn("other.org", text), text);
  }
  EXPECT_THAT(parts.uses->all(), SizeIs(3));
  Resolved shell = filter.resolve({Action::Shell{"login '{{vault:mail}}'"}}, SecretUse::person());
  EXPECT_EQ(shell.environment.at("PLIM_SECRET_1"), password);
  EXPECT_THROW(filter.resolve(type("{{vault:none}}"), here), SecretUnknown);
  EXPECT_EQ(filter.account("{{vault:mail}}", here), "ann@example.com");
  EXPECT_EQ(filter.account("bob", here), "bob");
  EXPECT_THROW(filter.account("{{vault:mail}} ", here), SecretUnknown);
  EXPECT_EQ(filter.own("mail"), password);
}

TEST_F(RuleFilterTest, AsksBeforeAValueLeavesItsPlaces) {
  keepLogin();
  const Action action = type("{{vault:mail}}");
  auto at = [](const char* address) { return [=] { return std::optional(page(address)); }; };
  EXPECT_THAT(filter.leaving(action, AgentDoor::local, at("example.com")), IsEmpty());
  const VaultLeave leave{"mail", {"example.com"}, false};
  for (const char* other : {"http://example.com", "badexample.com", "example.com.evil.org"}) {
    EXPECT_THAT(filter.leaving(action, AgentDoor::local, at(other)), ElementsAre(leave)) << other;
    EXPECT_THROW(filter.resolve(action, agent(page(other))), SecretRefused);
    EXPECT_EQ(typed(filter.resolve(action, agent(page(other), true))), password);
  }
  EXPECT_THAT(filter.leaving({Action::Shell{"echo {{vault:mail}}"}}, AgentDoor::local, at("example.com")),
              ElementsAre(leave));
  keepLogin([](VaultItem& item) { item.agents = VaultAgents::local; });
  EXPECT_THAT(filter.leaving(action, AgentDoor::remote, at("example.com")),
              ElementsAre(VaultLeave{"mail", {"example.com"}, true}));
  EXPECT_EQ(parts.uses->all().front().outcome, VaultUse::Outcome::used);
}

TEST_F(RuleFilterTest, KnowsWhatCannotBePutIn) {
  keepLogin();
  parts.store->keep("note", [] {
    VaultItem note = KeptSecret::value("door").item;
    note.kind = VaultKind::note();
    return note;
  }());
  parts.store->keep("value", KeptSecret::value("token").item);
  const auto nowhere = [] { return std::optional<SignInPlace>(); };
  const auto somewhere = [] { return std::optional(page("example.com")); };
  for (const char* there : {"{{vault:mail}}", "{{account:mail}}", "{{totp:mail}}", "{{vault:token}}"}) {
    EXPECT_NO_THROW(filter.leaving(type(there), AgentDoor::local, somewhere)) << there;
    EXPECT_THROW(filter.leaving(type(there), AgentDoor::local, nowhere), SecretRefused) << "nobody is asked in vain";
  }
  for (const char* missing : {"{{vault:none}}", "{{vault:door}}", "{{account:token}}", "{{totp:token}}",
                              "{{secret:0badcafe}}", "{{vault:token}} {{vault:none}}"}) {
    EXPECT_THROW(filter.leaving(type(missing), AgentDoor::local, nowhere), SecretUnknown) << missing;
  }
}

/// Otherwise it would go on for half an hour after the person wants to be asked again.
TEST_F(RuleFilterTest, WhatPassedByItselfIsNotHeld) {
  bool asks = false;
  parts.holds = std::make_shared<VaultHolds>(1800, clock, [&] { return asks; });
  RuleFilter filter{policy, {}, parts};
  keepLogin([](VaultItem& item) { item.hold = true; });
  const Action action = type("{{vault:mail}}");
  const Actor helper = Actor::agent(AgentDoor::local, "helper", "key 1");
  const auto here = [] { return std::optional(page("example.com")); };
  filter.approved(action, helper, here);
  asks = true;
  EXPECT_FALSE(filter.held(action, helper, here));
  filter.approved(action, helper, here);
  EXPECT_TRUE(filter.held(action, helper, here));
}

TEST_F(RuleFilterTest, AnApprovalHoldsForAWhile) {
  const Action action = type("{{vault:mail}}");
  auto here = [] { return std::optional(page("example.com")); };
  auto there = [] { return std::optional(page("shop.example.com")); };
  const Actor helper = Actor::agent(AgentDoor::local, "helper", "key 1");
  auto held = [&](const Action& action, const SecretFilter::PlaceOf& at, const char* client = "helper",
                  const char* credential = "key 1") {
    return filter.held(action, Actor::agent(AgentDoor::local, client, credential), at);
  };
  keepLogin();
  filter.approved(action, helper, here);
  EXPECT_FALSE(held(action, here));  // the item is asked for each time
  keepLogin([](VaultItem& item) { item.hold = true; });
  EXPECT_FALSE(held(action, here));
  filter.approved(action, helper, here);
  EXPECT_TRUE(held(action, here));
  EXPECT_FALSE(held(action, there) || held(action, here, "other"));
  EXPECT_FALSE(held(action, here, "helper", "key 2")) << "another agent says that it has the same name";
  EXPECT_FALSE(held({Action::Shell{"echo {{vault:mail}}"}}, here) ||
               held(type("{{vault:mail}}{{secret:00000000}}"), here));
  EXPECT_FALSE(held(type("no secret"), here));
  clock.advance(899);
  EXPECT_TRUE(held(action, here));
  parts.gate->close();
  EXPECT_FALSE(held(action, here));
  parts.gate->open();
  clock.advance(901);
  parts.gate->open();
  EXPECT_FALSE(held(action, here));
  filter.approved(action, helper, [] { return std::optional(page("other.org")); });
  EXPECT_FALSE(held(action, [] { return std::optional(page("other.org")); }));  // it was approved this once
}

TEST_F(RuleFilterTest, HoldsACodeForItsField) {
  const SecretRef ref = filter.give("482913", page("example.com"));
  EXPECT_EQ(ref.description(), "{{given:1}}");
  EXPECT_EQ(typed(filter.resolve(type("{{given:1}}"), agent(page("example.com")))), "482913");
  EXPECT_EQ(shownOn("example.com", "value: 482913"), "value: {{given:1}}");
  EXPECT_EQ(shownOn("other.org", "value: 482913"), "value: 482913");
  EXPECT_THROW(filter.resolve(type("{{given:1}}"), agent(page("other.org"))), SecretUnknown);
  EXPECT_THROW(filter.resolve({Action::SetClipboard{"{{given:1}}"}}, agent({})), SecretUnknown);
  filter.drop(ref);
  for (const char* given : {"sunflower meadow", "hunter", "4821"}) filter.drop(filter.give(given, page("example.com")));
  EXPECT_THAT(filter.hide("my sunflower meadow, and sunflower meadowx", TextSource::result),
              testing::Not(testing::HasSubstr("sunflower meadow")));
  EXPECT_EQ(filter.hide("the hunter of 4821", TextSource::result), "the hunter of 4821")
      << "only their fields hide them";
  EXPECT_THROW(filter.resolve(type("{{given:1}}"), agent(page("example.com"))), SecretUnknown);
  EXPECT_TRUE(SecretRef::any(shownOn("example.com", "value: 482913"))) << "a page may show it";
}

TEST_F(RuleFilterTest, ShowsWhatThePersonSaysIsNoSecret) {
  const SecretRef ref = refIn(hide(key));
  const Reveal reveal = filter.reveal(ref);
  ASSERT_TRUE(reveal.as<Reveal::Ask>());
  EXPECT_EQ(reveal.as<Reveal::Ask>()->value, key);
  const ShownValue shown = filter.showForGood(ref);
  EXPECT_EQ(shown.hint, key.substr(0, 4) + "…" + key.substr(28));
  EXPECT_EQ(hide(key), key);
  EXPECT_EQ(RuleFilter(policy, {.shown = {{shown}}}, made()).hide(key, TextSource::result), key);
  EXPECT_TRUE(RuleFilter(policy, {.reveal = RevealMode::off}, parts).reveal(ref).as<Reveal::Off>());
  EXPECT_TRUE(filter.reveal({Kind::seen, "00000000"}).as<Reveal::Unknown>());
}

TEST_F(RuleFilterTest, KnowsPagesThatShowKeys) {
  const std::string shortKey = key.substr(0, 24);
  const TextSource keys = TextSource::element("AXTextField", {.site = "shop.example", .title = "Your API keys"});
  EXPECT_EQ(hide(shortKey), shortKey);
  const SecretRef ref = refIn(filter.hide(shortKey, keys));
  EXPECT_TRUE(filter.reveal(ref).as<Reveal::Refused>());
  const RuleFilter own(policy, {.keyPages = {{{"example.org", {}}}}}, made());
  EXPECT_EQ(own.hide(shortKey, TextSource::element("AXTextField", {.site = "badexample.org"})), shortKey);
  EXPECT_NE(own.hide(shortKey, TextSource::element("AXTextField", {.site = "a.example.org"})), shortKey);
}

TEST_F(RuleFilterTest, LevelsTellKeysFromNames) {
  struct Case {
    std::string text;
    bool strict, normal, loose;
  };
  const Case cases[] = {
      {key, true, true, false},
      {"token " + key, true, true, true},
      {"API_KEY=" + key, true, true, true},
      {"shop-frontend-production-europe-2025-b2", true, false, false},
      {"plain words only here and nothing else at all 12", false, false, false},
  };
  for (const Case& each : cases) {
    auto hides = [&](SecretLevel level) {
      return RuleFilter(policy, {.level = level}, made()).hide(each.text, TextSource::result) != each.text;
    };
    EXPECT_EQ(hides(SecretLevel::strict), each.strict) << each.text;
    EXPECT_EQ(hides(SecretLevel::normal), each.normal) << each.text;
    EXPECT_EQ(hides(SecretLevel::loose), each.loose) << each.text;
  }
}

TEST_F(RuleFilterTest, WhatOnlyTheStrictLevelHidIsShownAgainBelowIt) {
  const std::string sum = "9f86d081884c7d659a2feaa0c55ad015a3bf4f1b",
                    other = "2c26b46b68ffc68ff99b453c1d30413413422d70";
  const RuleFilter strict(policy, {.level = SecretLevel::strict}, parts);
  for (int times = 0; times < 2; times++) EXPECT_NE(strict.hide(sum, TextSource::result), sum);  // then it is known
  strict.hide("API_KEY=" + other, TextSource::ofCommand("printenv"));
  strict.hide(other, TextSource::result);
  EXPECT_EQ(hide(sum), sum);
  EXPECT_NE(hide(other), other) << "its label told what it is, at any level";
  EXPECT_NE(strict.hide(sum, TextSource::result), sum);
}

TEST_F(RuleFilterTest, FollowsThePersonsPatterns) {
  const std::vector<SecretPattern> patterns = {
      {"staff", "EMP-[0-9]{4}"}, {"case", "(?i)project\\s+ember"}, {"block", "<<[^>]+>>"}, {"choice", "red|blue"}};
  const RuleFilter own(policy, {.patterns = patterns}, made());
  auto spans = [&](std::string_view text) {
    std::vector<std::string> found;
    for (const Base::Range& range : own.spans(text, TextSource::result)) found.emplace_back(range.of(text));
    return found;
  };
  EXPECT_THAT(spans("a EMP-1234 b\nEMP-12 EMP-99999\n"), ElementsAre("EMP-1234", "EMP-9999"));
  EXPECT_THAT(spans(R"({"id":"\u0045MP-1234"} EMP%2D1234)"), ElementsAre("\\u0045MP-1234", "EMP%2D1234"));
  EXPECT_THAT(spans("a line of a letter that is full of words and breaks in the staff number EMP-12\n34 and goes on"),
              ElementsAre("EMP-12\n34"));
  EXPECT_THAT(spans("Project\nEmber, <<a\nb>> and blue"), ElementsAre("Project\nEmber", "<<a\nb>>", "blue"));
  try {
    RuleFilter(policy, {.patterns = {{{"bad", "("}}}}, made());
    FAIL();
  } catch (const BadPattern& error) {
    EXPECT_STREQ(error.what(), "secret pattern bad is not a regular expression: (");
  }
}

TEST_F(RuleFilterTest, FindsVaultValuesHoweverTheyAreWritten) {
  parts.store->keep("Tr0ub&dor/3\"x 한글", KeptSecret::value("a").item);
  parts.store->keep(password, KeptSecret::value("b").item);
  const char* texts[] = {
      R"({"log":"it is Tr0ub&dor\/3\"x \ud55c\uae00, ok"})",
      R"({"log":"{\"pw\":\"Tr0ub&dor/3\\\"x 한글\"}"})",
      "https://a.example/?q=Tr0ub%26dor%2F3%22x%20%ED%95%9C%EA%B8%80&b",
      "the password is pine-Ket\ntle-42-moon, ok",
      "> the password is pine-Kettle-42-\r\n> moon, ok",
      "quoted: p=\nine-Kettle-42-moon",
      "pine-\n  Kettle-\n  42-moon",
      "auth=YW5uOnBpbmUtS2V0dGxlLTQyLW1vb24=",
      "  db: cGluZS1LZXR0bGUtNDItbW9vbg==",
  };
  for (const char* text : texts) {
    const std::string hidden = hide(text);
    ASSERT_TRUE(SecretRef::any(hidden)) << hidden;
    const std::string value = typed(filter.resolve(type(refIn(hidden).description()), SecretUse::person()));
    EXPECT_TRUE(value == password || value == "Tr0ub&dor/3\"x 한글") << hidden;
    EXPECT_EQ(hidden.find("dor"), std::string::npos) << hidden;
    EXPECT_EQ(hidden.find("ettle"), std::string::npos) << hidden;
    EXPECT_EQ(hidden.find("LZXR0"), std::string::npos) << hidden;
  }
  EXPECT_THAT(hide("a pine-Kettle-42-\n\nmoon"), "a pine-Kettle-42-\n\nmoon");
  EXPECT_EQ(hide("P=pine-Ket\ntle-42-moon\nTOKEN").find("moon"), std::string::npos) << "the next line is another word";
}

TEST_F(RuleFilterTest, OnlyWhatIsSurelyASecretIsRememberedAndCoveredForThePerson) {
  parts.store->keep(password, KeptSecret::value("a").item);
  const std::string word = hide("DB_PASSWORD=birchwood --token=" + key);
  EXPECT_EQ(word.find("birchwood"), std::string::npos);
  EXPECT_EQ(hide("a birchwood table, " + key.substr(0, 16) + "\n" + key.substr(16)),
            "a birchwood table, " + SecretRef::all(word).at(1).second.description());
  EXPECT_EQ(typed(filter.resolve(type(refIn(word).description()), agent(page("example.com")))), "birchwood");
  EXPECT_EQ(hide("a birchwood table"), "a birchwood table");
  for (const char* changed : {"a birchwood table", "birchwoo", "xbirchwood", "birchwoodx", "xirchwoody"}) {
    EXPECT_EQ(shownOn("example.com", changed).find("rchwo"), std::string::npos) << "it cannot be read in pieces";
  }
  EXPECT_EQ(hide("birch, wood"), "birch, wood");

  // The person reads all that will run.
  const std::string command = "mysql -pbirchwood; run --password=x4$(rm${IFS}-rf${IFS}a8d7f6a5d4f3b2)";
  EXPECT_EQ(filter.veil(command), command);
  EXPECT_NE(hide(command), command);
  EXPECT_EQ(filter.veil("run " + password + " " + key),
            "run " + refIn(hide(password)).description() + " " + refIn(hide(key)).description());
}

/// Whoever writes guesses and reads them back learns nothing from what is hidden, nor from the ids.
TEST_F(RuleFilterTest, NoAnswerTellsWhichGuessIsRight) {
  parts.store->keep("482913", KeptSecret::value("pin").item);
  parts.store->keep("Summer2024!", KeptSecret::value("wifi").item);
  std::string pins, words;
  for (int guess = 482000; guess < 483000; guess++) pins += std::to_string(guess) + "\n";
  for (const char* guess : {"Winter2024!", "Summer2023!", "Summer2024!", "letmein1", "dragon99"}) {
    words += std::string(guess) + "\n";
  }
  const TextSource page = TextSource::element("AXStaticText", {.site = "example.com"});
  const TextSource field = TextSource::element("AXTextField", {.site = "example.com"});
  for (const TextSource& from : {TextSource::result, TextSource::ofCopy(1), TextSource::ofCommand("1"), page, field}) {
    EXPECT_EQ(filter.hide(pins, from), pins);
    EXPECT_EQ(filter.hide(words, from), words);
  }

  // Where it was put in a page may show it, so all that looks like it is covered, under one reference.
  const SignInPlace site = SignInPlace::page(*WebOrigin::of("example.com"));
  filter.resolve(type("{{vault:pin}}"), agent(site));
  const std::string shown = filter.hide("your PIN is 482913", page);
  ASSERT_TRUE(SecretRef::any(shown));
  EXPECT_EQ(filter.hide("your PIN is 482914", page), shown);
  EXPECT_EQ(filter.hide("order 117 of 2024", page), "order 117 of 2024");
  for (const char* changed : {"48291", "x482913", "4829133", "482913 "}) {
    EXPECT_EQ(filter.hide(changed, field).find("4829"), std::string::npos) << changed;
  }
  for (const auto& [range, ref] : SecretRef::all(filter.hide(pins, page))) {
    EXPECT_EQ(ref, SecretRef::all(shown).front().second);
  }
  EXPECT_THROW(filter.resolve(type(refIn(shown).description()), agent(site)), SecretRefused);
  EXPECT_EQ(filter.hide("482913", TextSource::element("AXStaticText", {.site = "other.com"})), "482913");
  EXPECT_EQ(filter.runs("your PlN is 48Z9l3", {TextSource::Kind::screenText, {.site = "example.com"}}).size(), 1);

  // What was copied is put in where it is pasted.
  keepLogin();
  const SignInPlace elsewhere = SignInPlace::page(*WebOrigin::of("pasted.org"));
  filter.resolve({Action::SetClipboard{"{{account:mail}}"}}, agent({}, true));
  EXPECT_EQ(shownOn("pasted.org", "Hello ann@example.com, 482913"), "Hello ann@example.com, 482913");
  filter.pasted(elsewhere);
  EXPECT_THAT(SecretRef::all(shownOn("pasted.org", "Hello ann@example.com, 482913")), SizeIs(2));

  // A password field shows nothing, so its page reads on.
  filter.resolve(type("{{vault:wifi}}"), {SecretUse::Agent{site, AgentDoor::local, {}, false, /*shows=*/false}});
  EXPECT_EQ(filter.hide("since Winter2023! it rains", page), "since Winter2023! it rains");

  // A command's own answer is covered too, and no other's.
  const TextSource told = TextSource::ofCommand("3", {WordForm::of("482913")});
  EXPECT_EQ(filter.hide("482913", told), filter.hide("482914", told));
  EXPECT_EQ(filter.hide("482913", TextSource::ofCommand("4")), "482913");

  // An id belongs to one place.
  auto refs = [&](const TextSource& from) {
    return SecretRef::all(filter.hide("PASSWORD=kupfer-Kanne7", from)).at(0).second;
  };
  EXPECT_EQ(refs(TextSource::ofCommand("1")), refs(TextSource::ofCommand("1")));
  EXPECT_NE(refs(TextSource::ofCommand("1")), refs(TextSource::ofCommand("2")));
  EXPECT_NE(refs(TextSource::ofCommand("1")), refs(TextSource::ofCopy(1)));
  EXPECT_NE(refs(TextSource::ofCopy(2)), refs(TextSource::ofCopy(1)));
  EXPECT_NE(refs(page), refs(field));
}

/// After `cat .env` another command shows the password alone.
TEST_F(RuleFilterTest, RemembersAPasswordForOtherCommands) {
  const TextSource cat = TextSource::ofCommand("1"), cut = TextSource::ofCommand("2");
  EXPECT_FALSE(filter.hide("DB_PASSWORD=Summer2024!\nDB_USER=shop", cat).find("Summer") != std::string::npos);
  EXPECT_EQ(filter.hide("Summer2024!\nshop", cut).find("Summer"), std::string::npos);
  EXPECT_EQ(hide("login password=Tr0ub4dor&3xyz ok").find("3xyz"), std::string::npos);
  EXPECT_NE(hide("https://a.example/?password=Tr0ub4dor&next=home").find("&next=home"), std::string::npos);
}

/// Menus and titles show parts of what was typed.
TEST_F(RuleFilterTest, APieceOfAKeyIsKnownOnceAnAgentPutItIn) {
  parts.store->keep("kupfer-Kanne7-Hx93vBzQ", KeptSecret::value("key").item);
  EXPECT_EQ(hide("Undo: Typing: “Hx93vBzQ”"), "Undo: Typing: “Hx93vBzQ”");
  filter.resolve(type("{{vault:key}}"), agent(page("example.com")));
  for (const char* shown : {"Undo: Typing: “Hx93vBzQ”", "7-Hx93vB… - Editor", "Kanne7-Hx93vBzQ"}) {
    EXPECT_EQ(hide(shown).find("93vB"), std::string::npos) << hide(shown);
  }
  EXPECT_EQ(hide("a kupfer Kanne"), "a kupfer Kanne");
}

TEST_F(RuleFilterTest, ACommandUsesNoTextThatAnAgentWroteItself) {
  const std::string planted = "touch${IFS}FILE8a7d";
  filter.resolve(type("password=\"" + planted + "\""), agent({}));
  const SecretRef ref = refIn(hide("password=\"" + planted + "\""));
  EXPECT_EQ(filter.seenAs(ref), planted) << "the card shows it";
  EXPECT_THROW(filter.resolve({Action::Shell{"sh -c " + ref.description()}}, agent({})), SecretRefused);
  const SecretRef other = refIn(hide("password=\"kupfer-Kanne7\""));
  EXPECT_NO_THROW(filter.resolve({Action::Shell{"login " + other.description()}}, agent({})));
  keepLogin();
  EXPECT_EQ(filter.seenAs(refIn(hide(password))), std::nullopt) << "the vault keeps it";
}

TEST_F(RuleFilterTest, PutsNoVaultValueWhereNobodyKnowsWhere) {
  keepLogin([](VaultItem& item) { item.places.clear(); });
  EXPECT_THROW(filter.resolve(type("{{vault:mail}}"), agent({}, true)), SecretRefused);
  // No agent gets a note, whatever the person said about the step.
  parts.store->keep("the long words of a note", [] {
    VaultItem note = KeptSecret::value("door").item;
    note.kind = VaultKind::note();
    return note;
  }());
  EXPECT_THROW(filter.resolve(type("{{vault:door}}"), agent(page("example.com"), true)), SecretUnknown);
  EXPECT_EQ(typed(filter.resolve(type("{{vault:door}}"), SecretUse::person())), "the long words of a note");
}

TEST_F(RuleFilterTest, HidesWhatAPatternGivesUpOn) {
  const RuleFilter own(policy, {.patterns = {{{"pin", "(\\w+\\s?)+;pin \\d+"}, {"line", "(a+)+;id 7"}}}}, made());
  auto hidden = [&](std::string_view text) { return own.hide(text, TextSource::result); };
  const std::string slow(40, 'a');
  EXPECT_TRUE(SecretRef::isOneRef(hidden(slow + "!\nx;pin 4711")));
  EXPECT_EQ(hidden("b\n" + slow + "!;id 7\nc"), "b\n" + refIn(hidden(slow + "!;id 7")).description() + "\nc");
}

TEST_F(RuleFilterTest, TakesAnyText) {
  parts.store->keep(password, KeptSecret::value("a").item);
  parts.store->keep("4711", KeptSecret::value("b").item);
  const RuleFilter own(policy, {.patterns = {{{"staff", "EMP-[0-9]+"}, {"open", "<<[^>]*"}}}}, parts);
  const std::string pieces[] = {"\n",
                                "\r\n",
                                " ",
                                "\\",
                                "\\n",
                                "\\u00",
                                "\\ud83d\\ude00",
                                "%",
                                "%4",
                                "%41",
                                "=",
                                "\"",
                                "'",
                                "://",
                                "@",
                                ":",
                                "-----BEGIN ",
                                "PRIVATE KEY",
                                "-----",
                                "-----END ",
                                "password",
                                "PASSWORD=",
                                "token",
                                "curl -u ",
                                "eyJ",
                                ".",
                                "/",
                                "sk_",
                                "MIIEvQIBA",
                                key,
                                key.substr(0, 9),
                                " " + password + " ",
                                password.substr(0, 7),
                                password.substr(7),
                                "4711",
                                "EMP-1",
                                "<<",
                                ">",
                                "{{secret:",
                                "{{vault:a}}",
                                "}}",
                                "비밀번호는 ",
                                "\xeb",
                                "\xff",
                                std::string(60, 'a'),
                                std::string(1, '\0')};
  std::mt19937 random(1);
  for (int round = 0; round < 3000; round++) {
    std::string text;
    for (size_t left = random() % 24; left > 0; left--) text += pieces[random() % std::size(pieces)];
    for (const auto& ranges : {own.spans(text, TextSource::result), own.runs(text, TextSource::screenText)}) {
      size_t at = 0;
      for (const Base::Range& range : ranges) {
        ASSERT_TRUE(at <= range.from && range.from < range.to && range.to <= text.size()) << Base::hex(text);
        at = range.to;
      }
    }
    ASSERT_EQ(own.hide(text, TextSource::result).find(" " + password + " "), std::string::npos) << Base::hex(text);
  }
}

TEST_F(RuleFilterTest, ServesManyThreads) {
  keepLogin();
  std::vector<std::thread> threads;
  for (int each = 0; each < 4; each++) {
    threads.emplace_back([this, each] {
      for (int round = 0; round < 50; round++) {
        const std::string own = key + std::to_string(100 * each + round);
        const std::string hidden = hide(own + " " + password);
        EXPECT_EQ(hidden.find(password), std::string::npos);
        filter.drop(filter.give(std::to_string(100000 + round), page("example.com")));
        parts.store->keep("value-" + own, KeptSecret::value("item" + std::to_string(each)).item);
        typed(filter.resolve(type("{{vault:mail}}"), agent(page("example.com"))));
        filter.approved(type("{{vault:mail}}"), Actor::agent(AgentDoor::local, "helper"),
                        [] { return std::optional(page("example.com")); });
      }
    });
  }
  for (std::thread& each : threads) each.join();
  EXPECT_THAT(parts.uses->all(), SizeIs(9));
}

TEST_F(RuleFilterTest, KnowsValuesMisreadInPictures) {
  parts.store->keep("Sol0-Ill1-B8S5", KeptSecret::value("a").item);
  const std::string read = "login: SolO-Il1I-88S5 now";
  EXPECT_THAT(filter.runs(read, TextSource::screenText), ElementsAre(Base::Range{7, 21}));
  EXPECT_THAT(filter.spans(read, TextSource::result), IsEmpty());
}

TEST_F(RuleFilterTest, LeavesAddressesAndDatesInPictures) {
  for (std::string_view read :
       {"<7 GCG fo) 127.0.0.1:8765/up.html", "http://192.168.178.20:8080/2027/01/31/report.html",
        "https://example.com/news/2027-01-31-storm-in-the-north-12345678.html", "2027-01-31T15:14:16",
        "VAT ID: DE123456789. Phone +49 (0)30 1234567", "Invoice INV20260417, order PO-20260417001"}) {
    EXPECT_THAT(filter.runs(read, TextSource::screenText), IsEmpty()) << read;
  }
  for (std::string_view read : {"127.0.0.1:8765/a7Gk2-9xQ4m Zp81", "id 0a7Gk29x-Q4mZp81", "ghp_gUuKIgZLTaE}jj",
                                "ghp_oaZnqYxj,", "ghp_9gy1C JdObOIRpF", "code AB12-CD34-EF56 GH78"}) {
    EXPECT_THAT(filter.runs(read, TextSource::screenText), SizeIs(1)) << read;
  }
}

TEST_F(RuleFilterTest, LendsAPasskeyToItsPageAlone) {
  VaultItem item;
  item.name = "mail";
  item.kind = VaultKind::login("ann");
  item.passkeys = {{"example.com", "ann", {"id"}, {"user"}}};
  parts.store->keep(VaultValue{.keys = {{"id", "private"}}}.stored(), item);
  EXPECT_EQ(filter.passkey("mail", "id", agent(page("login.example.com"))).key, "private");
  EXPECT_THROW(filter.passkey("mail", "id", agent(page("other.org"))), SecretRefused);
  EXPECT_THROW(filter.passkey("mail", "other", SecretUse::person()), SecretUnknown);
}

TEST_F(RuleFilterTest, HoldsKeyFiles) {
  const std::string file = "# mine\n-----BEGIN " + std::string("PRIVATE KEY-----\nMIIE\n");
  const std::optional<std::string> ref = filter.hold(file);
  ASSERT_TRUE(ref);
  EXPECT_EQ(filter.hold(file), ref);
  EXPECT_EQ(typed(filter.resolve(type(*ref), agent({}))), file);
  const std::string line(70, 'k');
  hide("-----BEGIN " + std::string("PRIVATE KEY-----\nMIIEvQIBA\n") + line + "\n-----END PRIVATE KEY-----");
  EXPECT_EQ(hide("x\n" + line + "\ny").find(line), std::string::npos) << "a part of it that shows alone";
  EXPECT_EQ(filter.hold("-----BEGIN CERTIFICATE-----"), std::nullopt);
  EXPECT_TRUE(filter.hold(R"({"private_key":"x"})"));
  EXPECT_FALSE(filter.hold(R"({"private_key":""})") || filter.hold(R"([{"private_key":"x"}])"));
}

}  // namespace
}  // namespace PlimCore
