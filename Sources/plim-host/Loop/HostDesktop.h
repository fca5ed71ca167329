#pragma once

#include <memory>

#include "Base/Threads/Timer.h"
#include "PlimCore/Session/Activity.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimWords/Phrase.h"

namespace Desktop {
class Accessibility;
class Apps;
class Capture;
class Clipboard;
class Input;
class Session;
class TextReader;
class Windows;
}  // namespace Desktop

namespace plim_host {

/// The person's desktop as the host uses it. Nothing is connected or loaded before it is needed, so the host also
/// starts without a display.
struct HostDesktop {
  explicit HostDesktop(const PlimCore::Policy& policy);
  ~HostDesktop();

  PlimCore::Activity activity;
  Base::Timer timer;
  std::unique_ptr<Desktop::Session> session;
  std::unique_ptr<Desktop::Windows> windows;
  std::unique_ptr<Desktop::Apps> apps;
  std::unique_ptr<Desktop::Accessibility> accessibility;
  std::unique_ptr<Desktop::Input> input;
  std::unique_ptr<Desktop::Clipboard> clipboard;
  std::unique_ptr<Desktop::Capture> capture;
  std::unique_ptr<Desktop::TextReader> text;
};

/// What the person does where no picture can be taken, and no key pressed.
PlimWords::Phrase screenAdvice();
/// What they do where other programs do not tell what they show.
PlimWords::Phrase readingAdvice();

}  // namespace plim_host
