#pragma once

#include <QPixmap>
#include <string>

namespace plim_host {

/// A line drawing such as "smartphone"; the names stand in Symbols.cpp. Nothing is drawn for an unknown one.
QPixmap symbol(const std::string& name, int side, QRgb color);

}  // namespace plim_host
