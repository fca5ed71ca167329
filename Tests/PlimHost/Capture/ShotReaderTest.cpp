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
