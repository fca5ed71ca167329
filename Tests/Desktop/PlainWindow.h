#pragma once

#include <gtest/gtest.h>

#include "Desktop/Windows/Windows.h"
#include "Desktop/X11/Clients.h"
#include "Fakes/Eventually.h"

/// A bare window of the test itself, of which nobody draws or handles anything. Shown when this returns.
class PlainWindow {
 public:
  explicit PlainWindow(Desktop::Rectangle frame, std::string title = "", bool unmanaged = false)
      : number_(xcb_generate_id(*x_)) {
    uint32_t values[] = {unmanaged, 0};
    xcb_create_window(*x_, XCB_COPY_FROM_PARENT, number_, x_->root(), frame.x, frame.y, frame.width, frame.height, 0,
                      XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, XCB_CW_OVERRIDE_REDIRECT | XCB_CW_EVENT_MASK,
                      values);
    setText("_NET_WM_NAME", title);
    setText("WM_CLASS", std::string("plain\0Plain\0", 12));
    show();
  }
  /// The server gives the number to another window soon, so the manager has to have noticed before.
  ~PlainWindow() {
    xcb_destroy_window(*x_, number_);
    x_->synchronise();
    EXPECT_TRUE(eventually([&] {
      auto listed = Desktop::X11::managedWindows(*x_);
      return std::find(listed.begin(), listed.end(), number_) == listed.end();
    }));
  }

  uint32_t number() const { return number_; }
  Desktop::X11::Connection& x() { return *x_; }

  void setText(std::string_view property, const std::string& text) {
    xcb_change_property(*x_, XCB_PROP_MODE_REPLACE, number_, x_->atom(property), x_->atom("UTF8_STRING"), 8,
                        text.size(), text.data());
  }
  void setNumbers(std::string_view property, xcb_atom_t type, const std::vector<uint32_t>& numbers) {
    xcb_change_property(*x_, XCB_PROP_MODE_REPLACE, number_, x_->atom(property), type, 32, numbers.size(),
                        numbers.data());
    x_->synchronise();
  }
  void show() {
    xcb_map_window(*x_, number_);
    x_->synchronise();
    EXPECT_TRUE(eventually([&] {
      auto now = windows_->window(number_);
      return now && now->onScreen;
    }));
  }
  /// Fills it with a colour, as 0xRRGGBB.
  void paint(uint32_t colour) {
    xcb_change_window_attributes(*x_, number_, XCB_CW_BACK_PIXEL, &colour);
    xcb_clear_area(*x_, false, number_, 0, 0, 0, 0);
    x_->synchronise();
  }

 private:
  std::shared_ptr<Desktop::X11::Connection> x_ = Desktop::X11::Connection::open();
  std::unique_ptr<Desktop::Windows> windows_ = Desktop::makeWindows();
  const uint32_t number_;
};
