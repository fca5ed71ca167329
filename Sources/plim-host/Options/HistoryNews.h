#pragma once

#include "PlimProtocol/History/HistoryView.h"
#include "plim-host/Loop/Event.h"

/// The history on this desktop and on devices.
namespace plim_host {

/// Something was added to it. Whoever looks at it gets it anew a moment later, with all that came meanwhile.
Event historyChanged();

/// A device looks at the history, at another part of it, or no longer; it gets the view at once.
void watchHistory(Host& host, const PlimProtocol::HistoryAsk& ask, uint64_t link);
/// The same for this desktop's own pane, which shows `host.history.shown`.
void watchHistory(Host& host, const PlimProtocol::HistoryAsk& ask);

PlimProtocol::HistoryView historyView(const Host& host, const PlimProtocol::HistoryAsk& ask, PlimWords::Lang lang);

}  // namespace plim_host
