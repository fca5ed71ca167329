#pragma once

#include <algorithm>
#include <cmath>
#include <set>

#include "Base/Threads/Within.h"
#include "Desktop/Capture/Capture.h"
#include "Fakes/TestDesktop.h"

/// Somebody who works a program's windows by keys alone, and hears or hardly sees them.
class WindowWalk {
 public:
  WindowWalk(TestDesktop& desktop, pid_t program) : desktop_(desktop), program_(program) {}

  /// Where the keyboard is; missing while nothing in the program has it.
  std::optional<Desktop::Properties> here() {
    const auto application = desktop_.accessibility->application(program_);
    if (!application) return std::nullopt;
    const auto focus = desktop_.accessibility->focus(*application);
    if (!focus.element) return std::nullopt;
    at_ = focus.element->element;
    return desktop_.accessibility->read(*at_);
  }

  /// Presses the key and waits until the keyboard is elsewhere. False when it stays.
  bool go(const char* key) {
    const std::optional<Desktop::Element> before = at_;
    TestDesktop::keys({key});
    return Base::within(5, 0.02, [&] { return here() && at_ != before; });
  }

  /// Presses the key until the keyboard is on what sounds like this.
  bool goTo(const std::string& label, const char* key) {
    constexpr int most = 100;
    for (int i = 0; i < most; i++) {
      const std::optional<Desktop::Properties> it = here();
      if (it && it->label() == label) return true;
      if (!go(key)) return false;
    }
    return false;
  }

  /// With the key through the window that has the keyboard, until it is where it was before. Fails on a control without
  /// a name, on two that sound alike, on an edge that is hard to see, and on a password that is told. Gives what was
  /// heard.
  std::vector<std::string> hear(const std::string& where, const char* key = "Tab") {
    std::vector<std::string> all;
    std::vector<Desktop::Element> seen;
    std::set<std::string> rows;
    while (std::optional<Desktop::Properties> it = here()) {
      if (it->role == "AXOutline" || it->role == "AXCell") {  // a list tells its row a moment after itself
        Base::pause(Base::monotonicClock(), 0.3);
        it = here();
      }
      // The row of a list is another element each time.
      const bool isSeenRow = it->role == "AXCell" && !rows.insert(it->label()).second;
      if (isSeenRow || std::ranges::find(seen, *at_) != seen.end()) break;
      seen.push_back(*at_);
      // A menu's name holds what is chosen, and reads as its value.
      const std::string name = it->role == "AXPopUpButton" ? it->value.value_or("") : it->label();
      const std::string said = name + " / " + it->role + " / " + (it->title.empty() ? "" : it->description);
      EXPECT_FALSE(name.empty()) << where << ": " << it->role << " has no name, after "
                                 << (all.empty() ? "" : all.back());
      EXPECT_EQ(std::ranges::count(all, said), 0) << where << ": two sound alike: " << said;
      EXPECT_FALSE(it->role == "AXSecureTextField" && it->value) << where << ": " << name << " is heard as it is typed";
      all.push_back(said);
      if (!go(key)) break;
      // Read again, as it may lie elsewhere by now. Buttons that have just come are faint for a moment.
      EXPECT_TRUE(Base::within(3, 0.2, [&] { return hasClearEdge(desktop_.accessibility->read(seen.back())); }))
          << where << ": the edge of " << name << " is too faint";
    }
    return all;
  }

 private:
  /// As the eye sees it, from 0 to 1.
  static double light(const uint8_t* pixel) {
    const auto part = [](uint8_t value) {
      const double share = value / 255.0;
      return share <= 0.03928 ? share / 12.92 : std::pow((share + 0.055) / 1.055, 2.4);
    };
    return 0.0722 * part(pixel[0]) + 0.7152 * part(pixel[1]) + 0.2126 * part(pixel[2]);
  }

  /// A row of a list needs none: nothing but its text is to be seen.
  static bool hasEdge(const Desktop::Properties& it) {
    const std::set<std::string> kinds = {"AXButton",    "AXCheckBox",        "AXRadioButton",
                                         "AXTextField", "AXSecureTextField", "AXPopUpButton"};
    const bool isRow = !it.role.ends_with("TextField") && it.frame && it.frame->width > 6 * it.frame->height;
    return kinds.contains(it.role) && it.frame && !isRow && it.enabled.value_or(true);
  }

  /// Compares what lies around the middle of each side with the ground outside of it.
  bool hasClearEdge(const Desktop::Properties& it) {
    const auto window = desktop_.windows->active();
    if (!hasEdge(it) || !window) return true;
    const Desktop::Picture picture = capture_->still({.subject = {Desktop::Subject::Kind::window, window->number}});
    const auto lightAt = [&](double x, double y) {
      const int column = std::clamp(int(x - window->frame.x), 0, picture.width() - 1);
      const int row = std::clamp(int(y - window->frame.y), 0, picture.height() - 1);
      return light(picture.pixels() + size_t(row) * picture.stride() + size_t(column) * 4);
    };
    constexpr double outside = 3, inside = 4;
    const Desktop::Rectangle& frame = *it.frame;
    const double middle = frame.y + frame.height / 2, centre = frame.x + frame.width / 2;
    double best = 1;
    for (double step = 1 - outside; step < inside; step++) {
      for (const auto& [edge, ground] :
           {std::pair(lightAt(frame.x + step, middle), lightAt(frame.x - outside, middle)),
            std::pair(lightAt(centre, frame.y + step), lightAt(centre, frame.y - outside))}) {
        best = std::max(best, (std::max(edge, ground) + 0.05) / (std::min(edge, ground) + 0.05));
      }
    }
    return best >= 3;
  }

  TestDesktop& desktop_;
  const pid_t program_;
  std::optional<Desktop::Element> at_;
  const std::unique_ptr<Desktop::Capture> capture_ =
      Desktop::makeCapture(*desktop_.windows, [](const Desktop::Window&) { return false; });
};
