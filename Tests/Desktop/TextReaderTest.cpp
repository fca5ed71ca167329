#include "Desktop/TextReader/TextReader.h"

#include <gtest/gtest.h>

#include "Base/Files/Files.h"
#include "Base/Threads/Timer.h"
#include "Desktop/Picture.h"

using namespace Desktop;
TEST(TextReader, Probe) {
  Base::Timer timer(Base::monotonicClock());
  auto reader = makeTextReader(timer);
  for (std::string name : {"dark", "scene"}) {
    auto picture = *Picture::decoded(*Base::readFile("/tmp/t/" + name + ".png"));
    for (int i = 0; i < 3; i++) {
      double t = Base::monotonicClock().now();
      auto lines = reader->recognise(picture, i < 2 ? std::vector<std::string>{"en-US"} : std::vector<std::string>{"ko-KR", "en-US"});
      printf("%s %d: %.3f s, %zu lines\n", name.c_str(), i, Base::monotonicClock().now() - t, lines.size());
      if (i) for (auto& l : lines) printf("  %4.0f,%4.0f %3.0fx%3.0f %s\n", l.box.x, l.box.y, l.box.width, l.box.height, l.text.c_str());
    }
  }
}
