#pragma once

#include <QWidget>

#include "PlimProtocol/History/HistoryView.h"

/// The rows in which the steps of a run stand below each other, along one line.
namespace plim_host::Timeline {

/// What the agent said that it would do.
QWidget* chapter(const std::string& said);
/// `unfold` shows or hides the times of a step that was done several times.
QWidget* step(const PlimProtocol::HistoryStep& step, bool unfolded, std::function<void()> unfold);

}  // namespace plim_host::Timeline
