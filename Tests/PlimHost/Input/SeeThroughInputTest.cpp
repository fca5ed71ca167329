#include "PlimHost/Input/SeeThroughInput.h"

#include "Fakes/TestDesktop.h"

namespace plim_host {
namespace {

struct SeeThroughInputTest : TestDesktop {};

TEST_F(SeeThroughInputTest, PressesWhatThePictureShows) {
  TestApp below("mousepad"), above("zenity", {"--info", "--text=Above"});
  const uint32_t hidden = above.window().number;
  windows->move(below.window().number, {260, 60});
  bringToFront(above);
  const Desktop::Point middle = windows->window(hidden)->frame.center();
  ASSERT_TRUE(below.window().frame.contains(middle));

  SeeThroughInput through(Desktop::makeInput(), *windows, [&](const auto& each) { return each.number == hidden; });
  for (const bool down : {true, false}) EXPECT_TRUE(through.button(middle, Desktop::Button::left, down, 1));
  EXPECT_TRUE(eventually([&] { return windows->active() && windows->active()->pid == below.pid(); }));

  // A press of the person's own counts there as ever.
  windows->raise(hidden);
  clickAt(middle);
  EXPECT_EQ(windows->active().value_or(Desktop::Window()).pid, above.pid());
}

}  // namespace
}  // namespace plim_host
