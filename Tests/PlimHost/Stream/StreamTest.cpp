#include <semaphore>

#include "Desktop/Capture/Capture.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/Encoder/Planes.h"
#include "Desktop/PlainWindow.h"
#include "Desktop/Session/Session.h"
#include "Fakes/FakeClock.h"
#include "Fakes/TestDesktop.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Input/DeviceHands.h"
#include "PlimHost/Stream/ClipboardWatch.h"
#include "PlimHost/Stream/EncodeStage.h"
#include "PlimHost/Stream/PointerSampler.h"
#include "PlimHost/Stream/ScreenCapture.h"
#include "PlimHost/Stream/VirtualDisplay.h"
#include "PlimHost/Windows/HiddenWindows.h"
#include "PlimHost/Windows/WindowCatalog.h"

using namespace plim_host;
using Desktop::Subject;
using PlimProtocol::PointerEvent;

namespace {

struct StreamTest : TestDesktop {
  std::unique_ptr<Desktop::Capture> capture =
      Desktop::makeCapture(*windows, [](const Desktop::Window&) { return false; });
  std::unique_ptr<Desktop::Session> session =
      Desktop::makeSession(Base::homeFolder() / "flags.json", [](const std::string&) {});
  Base::Timer timer{Base::monotonicClock()};
};

/// Keeps what a stage gives out.
struct Video {
  std::mutex lock;
  std::vector<EncodedFrame> frames;       // guarded by lock
  std::vector<EncodeStage::Ready> sizes;  // guarded by lock

  size_t count() {
    std::lock_guard hold(lock);
    return frames.size();
  }
  EncodedFrame last() {
    std::lock_guard hold(lock);
    return frames.back();
  }
  EncodeStage::Services services(const PlimCore::Policy& policy, Base::Timer& timer) {
    return {policy, timer,
            [this](const EncodeStage::Ready& ready) {
              std::lock_guard hold(lock);
              sizes.push_back(ready);
            },
            [](const std::string& why) { ADD_FAILURE() << why; },
            [this](EncodedFrame frame) {
              std::lock_guard hold(lock);
              frames.push_back(std::move(frame));
            }};
  }
};

}  // namespace

TEST_F(StreamTest, TurnsTheDesktopIntoVideo) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  Video video;
  EncodeStage stage(video.services(policy, timer));
  ScreenCapture screen({policy, *capture, *windows, *session, [&](CapturedFrame frame) { stage.submit(frame); },
                        [](const std::string& why) { ADD_FAILURE() << why; }});
  EXPECT_FALSE(screen.rescale(0.5));
  Desktop::Display display = windows->displays().front();
  EXPECT_EQ(screen.show({Subject::Kind::display, display.id}), display.frame);
  ASSERT_TRUE(eventually([&] { return video.count() > 0; }));
  EXPECT_TRUE(video.frames.front().frame.isKeyframe);
  EXPECT_EQ(video.frames.front().frame.parameterSets.size(), 3u);
  EXPECT_EQ(video.sizes.front(), (EncodeStage::Ready{1280, 800}));

  // Nothing moves, and still the device gets its keyframe.
  size_t before = video.count();
  stage.requestKeyframe();
  ASSERT_TRUE(eventually([&] { return video.count() > before && video.last().frame.isKeyframe; }));

  EXPECT_THROW(screen.show({Subject::Kind::window, 7}), Desktop::CaptureError);
  PlainWindow vault({100, 100, 200, 100}, "Vault");
  vault.setText("WM_WINDOW_ROLE", std::string(HiddenWindows::role));
  vault.x().synchronise();
  EXPECT_THROW(screen.show({Subject::Kind::window, vault.number()}), Desktop::CaptureError) << "nobody sees it";
  Desktop::Window window = app.window();
  EXPECT_EQ(screen.show({Subject::Kind::window, window.number}), window.frame);
  EXPECT_FALSE(screen.resize(7, {100, 100}));
  EXPECT_TRUE(screen.resize(window.number, {301, 203}));
  EXPECT_TRUE(eventually([&] {
    std::lock_guard hold(video.lock);
    return video.sizes.back() == EncodeStage::Ready{300, 202};
  }));
  EXPECT_EQ(screen.rescale(0.25)->first.number, window.number);
  screen.stop();
  stage.forget();
}

// As when a window grows while a device asks for a keyframe: the picture from before would stay.
TEST(EncodeStageTest, RepeatsNoFrameAfterANewerOne) {
  FakeClock clock;
  Base::Timer timer(clock);
  PlimCore::Policy policy;
  Video video;
  std::binary_semaphore isFull(0), room(0);
  std::atomic<bool> fills = false;
  EncodeStage::Services services = video.services(policy, timer);
  services.waitForRoom = [&] {
    if (fills.exchange(false)) isFull.release(), room.acquire();
    return 1.0;
  };
  EncodeStage stage(services);
  const auto frame = [](int width) {
    auto planes = std::make_shared<Desktop::Planes>(width, 64);
    std::fill_n(planes->bytes.get(), width * 64 * 3 / 2, 128);
    return CapturedFrame{planes, hostNs()};
  };
  stage.requestKeyframe();
  fills = true;
  stage.submit(frame(64));
  isFull.acquire();
  // It is time to repeat the first frame when the second one already waits.
  stage.requestKeyframe();
  clock.advance(policy.stillKeyframeAfter);
  std::binary_semaphore rang(0);
  const Base::Timer::Alarm after = timer.after(0, [&] { rang.release(); });
  rang.acquire();
  stage.submit(frame(128));
  room.release();
  ASSERT_TRUE(eventually([&] { return video.count() == 2; }));

  stage.requestKeyframe();
  ASSERT_TRUE(eventually([&] {
    clock.advance(policy.stillKeyframeAfter);
    return video.count() > 2;
  }));
  std::lock_guard hold(video.lock);
  EXPECT_EQ(video.sizes, (std::vector<EncodeStage::Ready>{{64, 64}, {128, 64}}));
}

TEST_F(StreamTest, ADeviceWorksThePointerAndTheKeys) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  std::string name = id(app, "AXTextField", "Name"), mail = id(app, "AXTextField", "mail address");
  Desktop::Rectangle area = app.window().frame, field = *reader.properties(mail)->frame;
  DeviceHands hands(*input, policy, Base::monotonicClock());
  hands.setArea(area);
  EXPECT_FALSE(hands.lastPress());
  const float x = (field.center().x - area.x) / area.width, y = (field.center().y - area.y) / area.height;
  for (auto phase : {PointerEvent::Phase::move, PointerEvent::Phase::firstDown, PointerEvent::Phase::up}) {
    hands.pointer({phase, PointerEvent::Button::left, x, y});
  }
  EXPECT_LT(std::abs(hands.lastPress()->at.x - field.center().x), 1);
  EXPECT_TRUE(eventually([&] { return reader.properties(mail)->focused; }));

  // Shift and A, then only A again; the device leaves with a key held.
  for (auto [usage, down] : {std::pair(225, true), {4, true}, {4, false}, {225, false}, {4, true}}) {
    hands.key({static_cast<uint16_t>(usage), down});
  }
  hands.clientLeft();
  EXPECT_TRUE(eventually([&] { return value(mail) == "Aa"; })) << value(mail);

  PointerSampler sampler(*input, *capture);
  auto sample = sampler.sample();
  ASSERT_TRUE(sample && sample->shape);
  EXPECT_LT(std::abs(sample->location.x - field.center().x), 1);
  EXPECT_TRUE(Desktop::Picture::decoded(sample->shape->png));
  EXPECT_FALSE(sampler.sample()->shape) << "it looks the same";
}

TEST_F(StreamTest, TellsWhatIsCopied) {
  auto clipboard = Desktop::makeClipboard();
  clipboard->setText("before");
  policy.clipboardInterval = 0.01;
  policy.clipboardMaxBytes = 6;
  std::mutex lock;
  std::vector<std::string> copied;
  ClipboardWatch watch(*clipboard, policy, [&](const std::string& text) {
    std::lock_guard hold(lock);
    copied.push_back(text);
  });
  auto copy = [&](const std::string& text, size_t count) {
    clipboard->setText(text);
    return eventually([&] {
      std::lock_guard hold(lock);
      return copied.size() == count;
    });
  };
  EXPECT_TRUE(copy("한글", 1));
  EXPECT_TRUE(copy("한글", 2)) << "the same text again";
  clipboard->setText("seven b");
  Base::pause(Base::monotonicClock(), 0.1);
  EXPECT_TRUE(copy("last", 3));
  EXPECT_EQ(copied, (std::vector<std::string>{"한글", "한글", "last"}));
}

TEST_F(StreamTest, ListsAndPicturesTheWindowsOfAPerson) {
  TestApp app = TestApp::own("QtFields"), editor("mousepad");
  Desktop::Window shown = app.window(), hidden = editor.window();
  EXPECT_EQ(windows->minimise(hidden.number, true), Desktop::Code::ok);
  std::vector<CatalogWindow> all;
  EXPECT_TRUE(eventually([&] { return (all = WindowCatalog::read(*windows, *apps, policy)).size() == 2; }));
  auto of = [&](uint32_t number) { return *std::ranges::find(all, number, &CatalogWindow::id); };
  EXPECT_EQ(of(shown.number).title, "Qt Fields");
  EXPECT_TRUE(of(shown.number).onScreen);
  EXPECT_EQ(of(hidden.number).bundleID, "org.xfce.mousepad");
  EXPECT_FALSE(of(hidden.number).onScreen);
  policy.switcherMinWindowSide = 5000;
  EXPECT_TRUE(WindowCatalog::read(*windows, *apps, policy).empty());

  auto picture = Desktop::Picture::decoded(*WindowPictures::thumbnail(*capture, shown.number, 240));
  EXPECT_EQ(std::max(picture->width(), picture->height()), 240);
  EXPECT_FALSE(WindowPictures::thumbnail(*capture, 7, 240));
  EXPECT_TRUE(WindowPictures::icon(*apps, "org.xfce.mousepad", 64));
  EXPECT_FALSE(WindowPictures::icon(*apps, "org.none", 64));
}

TEST_F(StreamTest, AgentsCanHaveADisplayOfTheirOwn) {
  uint32_t id = 0;
  {
    VirtualDisplay display(*windows, "plim", 1000, 700);
    id = display.id();
    EXPECT_TRUE(display.online(3));
    EXPECT_EQ(windows->displays().back().id, id);
  }
  EXPECT_EQ(windows->displays().size(), 1u);
  EXPECT_THROW(VirtualDisplay(*windows, "plim", 100000, 700), VirtualDisplay::Failure);
}
