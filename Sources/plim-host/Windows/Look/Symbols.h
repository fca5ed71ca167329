#pragma once

#include <QIcon>
#include <string>

namespace plim_host {

/// A line drawing such as "smartphone"; the names stand in Symbols.cpp. Nothing is drawn for an unknown one.
QPixmap symbol(const std::string& name, int side, QRgb color);

/// A round spot that tells by its colour how something stands.
QPixmap dot(int side, QRgb color);

/// The picture by which the person knows the program: two windows, one over the other, with a light edge that also
/// shows on a light tray. The number of devices stands in its corner, since trays show no text, and a
/// mark tells that something waits for the person.
QIcon ownIcon(int devices = 0, bool waits = false);

}  // namespace plim_host
