#pragma once

#include <QLabel>
#include <string>

namespace plim_host {

/// The text as it is, whoever wrote it; the person can select and copy it.
QLabel* label(const std::string& text);
/// The same over as many lines as it needs.
QLabel* paragraph(const std::string& text);

}  // namespace plim_host
