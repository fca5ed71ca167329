#pragma once

#include <QWidget>

#include "PlimProtocol/History/HistoryView.h"

namespace plim_host {

/// A comment as the person left it: where it was pinned in the picture, its text, and the agent's answer.
QWidget* historyComment(const PlimProtocol::HistoryComment& comment);
/// What an agent asked of plim's makers, and their answer.
QWidget* historyNeed(const PlimProtocol::HistoryNeed& need);

}  // namespace plim_host
