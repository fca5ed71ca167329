#pragma once

#include <QAbstractButton>
#include <functional>

namespace plim_host {

/// For buttons that show whether something is chosen: they go on showing that, and leave a pick to whoever is told of
/// it. It may be made with the pointer, the keyboard, or by a program that reads the screen.
void onPick(QAbstractButton& button, std::function<void()> picked);

/// Shows that it is chosen, or not, without a pick.
void showChosen(QAbstractButton& button, bool chosen);

/// It is pressed as a whole, whatever a layout put on it.
void pressWhole(QAbstractButton& button);

}  // namespace plim_host
