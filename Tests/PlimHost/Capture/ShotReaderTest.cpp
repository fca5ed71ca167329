#include "PlimHost/Capture/ShotReader.h"

#include <gtest/gtest.h>

#include "Desktop/Picture.h"
#include "Desktop/TextReader/TextReader.h"
#include "PlimCore/Filter/RuleFilter.h"
#include "PlimCore/Settings/Policy.h"

using namespace plim_host;

namespace {

/// Reads one line, and another text when it looks closer.
struct Reader : Desktop::TextReader {
  std::vector<Desktop::TextLine> recognise(const Desktop::Picture&, const std::vector<std::string>&) override {
    const std::string& text = looks++ ? again : first;
    Desktop::TextLine line{.text = text, .box = {10, 10, pitch * double(text.size()), 22}};
    for (size_t i = 0; i < text.size(); i++) line.marks.push_back({i, 1, {10 + pitch * double(i), 10, 12, 22}});
    return {line};
  }
  std::string first, again;
  double pitch = 0;
  int looks = 0;
};

}  // namespace

/// A reader of pictures takes the icons of a toolbar for letters, and these for a key.
TEST(ShotReader, LeavesIconsToBeSeen) {
  const std::string key = "HEEBBS8S8\\oeP#xG/Qaga", other = "BEBBs&l4oeEsY2O1\\QaaQaQ";
  struct Case {
    double pitch;
    std::string again;
    bool isCovered;
  };
  const auto filter = PlimCore::RuleFilter::standard(PlimCore::Policy::standard());
  for (const Case& each : {Case{14, other, true}, {30, key, true}, {30, "", true}, {30, other, false}}) {
    Reader reader;
    reader.first = key, reader.again = each.again, reader.pitch = each.pitch;
    const auto covered = ShotReader::secrets(reader, Desktop::Picture(800, 60), *filter, 0.2,
                                             [](const auto&) { return ShotReader::Shown(); });
    EXPECT_EQ(!covered.empty(), each.isCovered) << each.pitch << " " << each.again;
  }
}

/// Some programs tell nothing of their fields.
TEST(ShotReader, HidesWhatStandsBesideALabelForPasswords) {
  struct Lines : Desktop::TextReader {
    std::vector<Desktop::TextLine> recognise(const Desktop::Picture&, const std::vector<std::string>&) override {
      return lines;
    }
    std::vector<Desktop::TextLine> lines;
  };
  const auto line = [](std::string text, double x, double y) {
    const double width = 8 * double(text.size());
    Desktop::TextLine made{.text = std::move(text), .box = {x, y, width, 12}};
    for (size_t i = 0; i < made.text.size(); i++) made.marks.push_back({i, 1, {x + 8 * double(i), y, 8, 12}});
    return made;
  };
  const auto filter = PlimCore::RuleFilter::standard(PlimCore::Policy::standard());
  Lines dialog;
  dialog.lines = {line("Username:", 10, 10),
                  line("anna", 120, 10),
                  line("Password:", 10, 40),
                  line("sommerregen", 120, 42),
                  line("Show Password", 400, 45),
                  line("Notes:", 10, 70),
                  line("winterabend", 120, 70),
                  line("Password: regenwald", 10, 100),
                  line("Password: required", 10, 130),
                  line("Password: choose a new one", 10, 160),
                  line("Password:", 10, 190),
                  line("Forgotten?", 260, 190),
                  line("Tokens used: 18234", 10, 220),
                  line("Secretary:", 10, 250),
                  line("Johnson", 120, 250),
                  line("Password strength:", 10, 280),
                  line("Strong", 170, 280),
                  line("Password:", 10, 310),
                  line("Change", 120, 310)};
  EXPECT_EQ(ShotReader::secrets(dialog, Desktop::Picture(600, 330), *filter, 0.2,
                                [](const auto&) { return ShotReader::Shown(); })
                .size(),
            2);
  const auto read = ShotReader::read(dialog, Desktop::Picture(600, 330), {"en-US"});
  for (const char* each : {"sommer", "regenwald"}) EXPECT_EQ(ShotReader::find(read, each, false).size(), 0) << each;
  for (const char* each :
       {"anna", "winterabend", "required", "Show Password", "choose", "Forgotten?", "18234", "Johnson", "Strong"}) {
    EXPECT_EQ(ShotReader::find(read, each, false).size(), 1) << each;
  }
}

/// Figures in boxes of their own, as in a puzzle, are no number that goes on in the next line.
TEST(ShotReader, CoversAKeyOverTwoLinesButNoPuzzle) {
  static constexpr double height = 22;
  struct Lines : Desktop::TextReader {
    std::vector<Desktop::TextLine> recognise(const Desktop::Picture&, const std::vector<std::string>&) override {
      std::vector<Desktop::TextLine> lines;
      for (const std::string& text : texts) {
        const double top = 10 + (height + gap) * double(lines.size());
        Desktop::TextLine line{.text = text, .box = {10, top, pitch * double(text.size()), height}};
        for (size_t i = 0; i < text.size(); i++)
          line.marks.push_back({i, 1, {10 + pitch * double(i), top, 12, height}});
        lines.push_back(std::move(line));
      }
      return lines;
    }
    std::vector<std::string> texts;
    double pitch = 0, gap = 0;
  };
  const auto filter = PlimCore::RuleFilter::standard(PlimCore::Policy::standard());
  const auto covered = [&](Lines lines) {
    return ShotReader::secrets(lines, Desktop::Picture(800, 400), *filter, 0.2,
                               [&](const auto& box) { return ShotReader::Shown{.edge = box.right()}; })
        .size();
  };
  Lines key, puzzle;
  key.texts = {"sk_live_4eC39Hq", "LyjWDarjtT1zdp7d"}, key.pitch = 13, key.gap = 4;
  puzzle.texts = {"512436987", "489572163", "367981425", "891243576", "623798514", "754165892"}, puzzle.pitch = 50,
  puzzle.gap = 20;
  EXPECT_GT(covered(key), 1);
  EXPECT_EQ(covered(puzzle), 0);
}

/// The names of files below their icons are read as one line.
TEST(ShotReader, FindsNamesSideBySide) {
  Desktop::TextLine line{.text = "letter.txt my sheet.csv", .box = {10, 10, 194, 12}, .tears = {10}};
  for (size_t i = 0; i < line.text.size(); i++) {
    if (line.text[i] != ' ') line.marks.push_back({i, 1, {10 + 8 * double(i) + (i > 10 ? 10 : 0), 10, 8, 12}});
  }
  struct Case {
    std::string text;
    bool exact;
    std::optional<double> middle;
  };
  for (const Case& each : {Case{"letter.txt", true, 50},
                           {"My sheet.csv", true, 156},
                           {"sheet.csv", true, {}},
                           {"letter.txt", false, 50},
                           {"txt my", false, 95},
                           {line.text, true, 107}}) {
    const auto found = ShotReader::find({line}, each.text, each.exact);
    ASSERT_EQ(found.size(), each.middle ? 1 : 0) << each.text;
    if (each.middle) EXPECT_EQ(found.front().center().first, *each.middle) << each.text;
  }
}
