#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "Desktop/Input/Input.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shared/Errors.h"

namespace plim_host {

class KeyboardOwner;

/// An input that cannot be made; the message is for the agent.
struct InputError : PlimCore::AgentError {
  using AgentError::AgentError;

  /// Throws unless the display took the event.
  static void unless(bool taken);
  static InputError outOfReach(Desktop::Point place);
};

/// Turns actions into pointer and keyboard events, at points of the screen. Elements are found by the reader first.
/// Before each piece it looks who would get it now.
class InputPoster : public PlimCore::InputSink {
 public:
  /// All live longer; without an owner nobody is asked.
  InputPoster(Desktop::Input& input, const PlimCore::Policy& policy, KeyboardOwner* owner = nullptr)
      : input_(input), policy_(policy), owner_(owner) {}

  bool allowed() const { return input_.allowed(); }

  using InputSink::perform;
  /// Throws InputError for what is no input, aims at an element, or is not taken by the display.
  void perform(const PlimCore::Action& action) override;

  std::optional<Desktop::Point> pointer() { return input_.pointer(); }

  /// Types the text; line breaks, tabs and backspaces are keys.
  void type(std::string_view text);
  void press(const PlimCore::KeyCombo& combo);
  /// Gets the keyboard ready for a text that is typed in pieces; hold on to the answer until the last.
  [[nodiscard]] std::shared_ptr<const void> prepare(std::string_view text) { return input_.prepare(text); }

 private:
  void ask() const;
  template <class Send>
  void sendKeys(Send send);
  void click(const PlimCore::Action::Click& click);
  void drag(const PlimCore::Action::Drag& drag);
  void show(PlimCore::DesktopAction action);

  Desktop::Input& input_;
  const PlimCore::Policy& policy_;
  KeyboardOwner* const owner_;
};

}  // namespace plim_host
