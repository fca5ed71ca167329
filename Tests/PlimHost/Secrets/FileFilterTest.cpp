#include "PlimHost/Secrets/FileFilter.h"

#include <gtest/gtest.h>

#include "Fakes/FakeClock.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Secrets/SecretsFile.h"

using namespace plim_host;
using namespace PlimCore;

namespace {

const std::string key = "Zk8vQ2mX7pL4wN9r" + std::string("T3yB6sD1fH5jK0gC");  // made up

struct FileFilterTest : testing::Test {
  ~FileFilterTest() override { Base::removeFile(SecretsFile::file().path()); }

  Policy policy;
  FakeClock clock;
  FileFilter filter{policy, {}, clock};
  int writes = 0;

  void write(std::string_view json) {
    const Base::Path path = SecretsFile::file().path();
    Base::makeFolders(path.parent_path());
    Base::writeFile(path, json);
    // Writes of one moment could have the same date.
    std::filesystem::last_write_time(path, std::filesystem::last_write_time(path) + std::chrono::seconds(++writes));
    clock.advance(policy.agentSecretRulesCheck);
  }
  std::string hide(const std::string& text) { return filter.hide(text, TextSource::result); }
  bool hides(const std::string& text) { return hide(text) != text; }
  template <class Work>
  std::string logOf(Work work) {
    testing::internal::CaptureStdout();
    work();
    return testing::internal::GetCapturedStdout();
  }
};

TEST_F(FileFilterTest, FollowsTheFile) {
  EXPECT_TRUE(logOf([&] {
                EXPECT_FALSE(hides("ticket-1234"));
              }).ends_with("secrets: built-in rule at normal + 0 pattern(s), reveal ask, 0 shown for good\n"));
  const std::string seen = hide(key);
  write(R"({"patterns":[{"name":"tickets","regex":"ticket-\\d+"},{"name":"bad","regex":"("}],"reveal":"off"})");
  const std::string log = logOf([&] { EXPECT_TRUE(hides("ticket-1234")); });
  EXPECT_NE(log.find("secrets: secret pattern bad is not a regular expression: (; left out\n"), std::string::npos);
  EXPECT_NE(log.find("at normal + 1 pattern(s): tickets, reveal off, 0 shown for good\n"), std::string::npos) << log;
  EXPECT_EQ(hide(key), seen) << "what was seen keeps its reference";
  Base::removeFile(SecretsFile::file().path());
  EXPECT_TRUE(hides("ticket-22")) << "it looks once a while";
  clock.advance(policy.agentSecretRulesCheck);
  EXPECT_FALSE(hides("ticket-333"));
}

TEST_F(FileFilterTest, ASlipInTheFileShowsNothingThatWasHidden) {
  write("{");
  EXPECT_NE(logOf([&] { EXPECT_TRUE(hides(key)); }).find("; only the built-in rule hides secrets, at normal\n"),
            std::string::npos);
  write(R"({"patterns":[{"name":"tickets","regex":"ticket-\\d+"}]})");
  EXPECT_TRUE(hides("ticket-1234"));
  write(R"({"patterns":[{"name":"tickets","regex":"ticket-\\d+"})");
  EXPECT_NE(logOf([&] { EXPECT_TRUE(hides("ticket-1234")); }).find("secrets: secrets.json: "), std::string::npos);
  clock.advance(policy.agentSecretRulesCheck);
  EXPECT_EQ(logOf([&] { EXPECT_TRUE(hides("ticket-1234")); }), "") << "the log tells it once";
  write(R"({"patterns":[{"name":"tickets","regex":["ticket-\\d+"]}]})");
  EXPECT_TRUE(hides("ticket-1234")) << "nor does one rule alone get lost";
  write(R"({"patterns":[{"name":"tickets","regex":"ticket-\\d+"})");
  EXPECT_ANY_THROW(SecretsFile::save({}));
  EXPECT_ANY_THROW(SecretsFile::show(ShownValue::of(key)));
  EXPECT_EQ(*Base::readFile(SecretsFile::file().path()), R"({"patterns":[{"name":"tickets","regex":"ticket-\\d+"})");
}

/// As when a newer plim wrote it, or a word was mistyped while plim did not run.
TEST_F(FileFilterTest, OneUnknownWordDoesNotTakeThePersonsOwnRulesAlong) {
  write(R"({"level":"paranoid","reveal":"never","patterns":[{"name":"tickets","regex":"ticket-\\d+"},{"name":"x"}]})");
  const std::string log = logOf([&] { EXPECT_TRUE(hides("ticket-1234")); });
  EXPECT_NE(log.find("; what can be read of it counts, and the stricter choice for the rest\n"), std::string::npos)
      << log;
  write(R"({"reveal":"never","patterns":[{"name":"letters","regex":"letter-\\d+"}]})");
  EXPECT_TRUE(hides("letter-1234"));
  EXPECT_FALSE(hides("ticket-1234"));
}

TEST_F(FileFilterTest, ShowsAValueForGood) {
  write(R"({"patterns":[{"name":"tickets","regex":"ticket-\\d+"}],"keyPages":[{"site":"a.b","titleWords":[]}]})");
  const SecretRef ref = SecretRef::all(hide(key)).at(0).second;
  EXPECT_THROW(filter.showForGood({SecretRef::Kind::seen, "00000000"}), NotRevealable);
  const ShownValue shown = filter.showForGood(ref);
  EXPECT_FALSE(hides(key));
  EXPECT_FALSE(FileFilter(policy).hide(key, TextSource::result) != key) << "the next run knows it too";
  SecretsFile::show(shown);
  SecretsFile::save(
      {.patterns = {{{"other", "x"}}}, .level = SecretLevel::strict, .shown = SecretsFile::rules().shown});
  const SecretRulesFile kept = SecretsFile::rules();
  EXPECT_EQ(kept.patterns, (std::vector<SecretPattern>{{"tickets", "ticket-\\d+"}}));
  EXPECT_EQ(kept.keyPages->size(), 1u);
  EXPECT_EQ(kept.shown, std::vector<ShownValue>{shown});
  EXPECT_EQ(kept.level, SecretLevel::strict);
}

}  // namespace
