#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "Base/Threads/Monitor.h"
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
  /// `isUnseen` tells those windows. They live longer.
  SeeThroughInput(std::unique_ptr<Desktop::Input> input, Desktop::Windows& windows,
                  std::function<bool(const Desktop::Window&)> isUnseen)
      : input_(std::move(input)), windows_(windows), isUnseen_(std::move(isUnseen)) {}

  bool allowed() override { return input_->allowed(); }
  bool move(Desktop::Point to) override { return input_->move(to); }
  bool button(Desktop::Point at, Desktop::Button button, bool down, int count) override;
  bool scroll(std::optional<Desktop::Point> at, double dx, double dy, Scroll how) override;
  bool key(uint16_t code, bool down, uint64_t modifiers) override { return input_->key(code, down, modifiers); }
  void settle() override { input_->settle(); }
  void keepComposed() override { input_->keepComposed(); }
  bool type(std::string_view text) override { return input_->type(text); }
  std::shared_ptr<const void> prepare(std::string_view text) override { return input_->prepare(text); }
  std::optional<Desktop::Point> pointer() override { return input_->pointer(); }
  std::vector<Desktop::HotKey> hotKeys() override { return input_->hotKeys(); }

 private:
  std::shared_ptr<const void> through(std::optional<Desktop::Point> at);

  const std::unique_ptr<Desktop::Input> input_;
  Desktop::Windows& windows_;
  const std::function<bool(const Desktop::Window&)> isUnseen_;
  Base::Monitor monitor_;
  std::shared_ptr<const void> held_ GUARDED_BY(monitor_);  ///< while a button is down
};

}  // namespace plim_host
