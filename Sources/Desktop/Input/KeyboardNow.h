#pragma once

#include "Desktop/Input/Input.h"
#include "Desktop/X11/Connection.h"

namespace Desktop {

Keyboard keyboardNow(X11::Connection& x);

/// Whether keys still go where they went then; one question and one answer.
bool isStillAt(X11::Connection& x, const Keyboard& there);

}  // namespace Desktop
