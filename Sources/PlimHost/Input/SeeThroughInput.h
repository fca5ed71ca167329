#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Timer.h"
#include "Desktop/Input/Input.h"

namespace Desktop {
struct Window;
class Windows;
}  // namespace Desktop

namespace plim_host {

/// What is pressed for agents and devices goes through the windows that they do not see, to what their picture shows in
/// that place. The person's own presses count in those windows as ever.
class SeeThroughInput : public Desktop::Input {
 public:
  /// `isUnseen` tells those windows. All of them live longer.
  SeeThroughInput(std::unique_ptr<Desktop::Input> input, Desktop::Windows& windows, Base::Timer& timer,
                  std::function<bool(const Desktop::Window&)> isUnseen)
      : input_(std::move(input)), windows_(windows), timer_(timer), isUnseen_(std::move(isUnseen)) {}

  bool allowed() override { return input_->allowed(); }
  bool move(Desktop::Point to) override { return input_->move(to); }
  bool button(Desktop::Point at, Desktop::Button button, bool down, int count) override;
  bool scroll(std::optional<Desktop::Point> at, double dx, double dy, Scroll how) override;
  bool key(uint16_t code, bool down, uint64_t modifiers) override { return input_->key(code, down, modifiers); }
  void settle() override { input_->settle(); }
  void keepComposed() override { input_->keepComposed(); }
  bool type(std::string_view text) override { return input_->type(text); }
  Desktop::Keyboard keyboard() override { return input_->keyboard(); }
  bool keyAt(const Desktop::Keyboard& there, uint16_t code, uint64_t modifiers) override {
    return input_->keyAt(there, code, modifiers);
  }
  size_t typeAt(const Desktop::Keyboard& there, std::string_view text) override { return input_->typeAt(there, text); }
  void keepOut(uint32_t window, uint32_t home) override { input_->keepOut(window, home); }
  std::shared_ptr<const void> prepare(std::string_view text) override { return input_->prepare(text); }
  std::optional<Desktop::Point> pointer() override { return input_->pointer(); }
  std::vector<Desktop::HotKey> hotKeys() override { return input_->hotKeys(); }

 private:
  void open(Desktop::Point at) HOLDING(monitor_);
  void closeSoon();

  const std::unique_ptr<Desktop::Input> input_;
  Desktop::Windows& windows_;
  Base::Timer& timer_;
  const std::function<bool(const Desktop::Window&)> isUnseen_;
  Base::Monitor monitor_;
  std::map<uint32_t, std::shared_ptr<const void>> open_ GUARDED_BY(monitor_);  ///< windows that let presses through
  bool isDown_ GUARDED_BY(monitor_) = false;                                   ///< a button
  double closes_ GUARDED_BY(monitor_) = 0;                                     ///< on the monotonic clock
  Base::Timer::Alarm closing_ GUARDED_BY(monitor_);
};

}  // namespace plim_host
