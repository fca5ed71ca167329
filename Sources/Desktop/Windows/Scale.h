#pragma once

namespace Desktop {

/// How much larger the desktop draws its windows than programs of Qt hear. Xfce tells the factor only to those of GTK.
double scaleBeyondQt();

}  // namespace Desktop
