#pragma once

#include <memory>
#include <vector>

#include "Base/Files/Files.h"
#include "Desktop/Accessibility/Element.h"
#include "System/Processes/Child.h"

namespace Desktop {

/// An act that a program may still be within. The connection that it came by stays open as long as this lives, and when
/// it was let go, as long as the program does.
struct OpenAct {
  OpenAct(Element element, std::vector<Element> before, Base::Descriptor socket);

  Element element;
  std::vector<Element> before;  ///< the dialogs that the program had before the act
  /// Another process that reads what comes over the connection: this one may end at any moment.
  /// Null when none could be started.
  std::unique_ptr<System::Child> reader;
};

}  // namespace Desktop
