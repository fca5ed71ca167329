#include "plim-host/Host/HostWindows.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include "Base/Threads/Timer.h"
#include "Desktop/Capture/Capture.h"
#include "Desktop/TextReader/TextReader.h"
#include "Fakes/TestDesktop.h"
#include "PlimHost/Review/ReviewAlerts.h"

namespace plim_host {
namespace {

using testing::HasSubstr;

struct HostWindowsTest : TestDesktop {
  /// This program's window of that title, once it has the keyboard; an empty one when it never does.
  Desktop::Window front(const std::string& title) {
    std::optional<Desktop::Window> active;
    const bool came = eventually([&] {
      active = windows->active();
      return active && active->pid == getpid() && active->title == title;
    });
    EXPECT_TRUE(came) << title;
    return came ? *active : Desktop::Window();
  }
  bool goes(const Desktop::Window& window) {
    return eventually([&] { return !windows->window(window.number); });
  }
  /// Waits until a person would read the text in the window; agents never see the host's own.
  void expectText(const Desktop::Window& window, const std::string& text) {
    std::string all;
    eventually([&] {
      const Desktop::Picture picture = capture->still({.subject = {Desktop::Subject::Kind::window, window.number}});
      all.clear();
      for (const Desktop::TextLine& line : reader->recognise(picture, {"en-US"})) all += line.text + "\n";
      return all.find(text) != all.npos;
    });
    EXPECT_THAT(all, HasSubstr(text));
  }

  const Base::Path folder = std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "bin";
  std::unique_ptr<Desktop::Capture> capture =
      Desktop::makeCapture(*windows, [](const Desktop::Window&) { return false; });
  Base::Timer timer{Base::monotonicClock()};
  std::unique_ptr<Desktop::TextReader> reader = Desktop::makeTextReader(timer);
};

TEST_F(HostWindowsTest, ShowReviewAlertsUntilTheyAreClosed) {
  const std::unique_ptr<HostWindows> own = HostWindows::open(folder);
  Base::Task person("person", [&] {
    ReviewAlerts& alerts = own->reviewAlerts();
    alerts.show({"Code", "Enter these digits", "1111 2222", "Close"});
    const Desktop::Window first = front("Code");
    alerts.show({"Newer", "Enter these digits", "1234 5678", "Close"});
    EXPECT_TRUE(goes(first));
    const Desktop::Window code = front("Newer");
    expectText(code, "1234 ");
    alerts.closeCode();
    EXPECT_TRUE(goes(code));

    alerts.show({"Linked", "Phone is linked", "", "Close"});
    const Desktop::Window linked = front("Linked");
    alerts.closeCode();
    expectText(linked, "Phone is linked");
    keys({"Return"});
    EXPECT_TRUE(goes(linked));
    own->end();
  });
  own->run();
}

}  // namespace
}  // namespace plim_host
