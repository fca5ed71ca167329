#pragma once

#include "PlimHost/Person/Outcome.h"
#include "PlimProtocol/History/HistoryView.h"
#include "PlimProtocol/Messages/Keeping.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimProtocol/Messages/PromptCards.h"
#include "PlimProtocol/Messages/SessionMessages.h"
#include "plim-host/Loop/Event.h"

/// What the person picks in this desktop's own windows, as events for the host's loop. What comes of it is in what the
/// windows are shown next.
namespace plim_host::MenuPicks {

Event stopAgents(bool stopped);
Event quality(PlimProtocol::StreamQuality quality);
/// To a card that devices show too.
Event answer(PlimProtocol::PromptChoice choice);
/// One of this program's windows.
Event keepAbove(uint32_t window, bool above);
/// Ends the session of a device, by the number of its link.
Event drop(uint64_t link);
/// A window with options opens: they are read afresh.
Event optionsWanted();
Event history(PlimProtocol::HistoryAsk ask);

// `Host.menuAnswered` grows once these were dealt with. What becomes of it is told to whoever waits for a reply.

Event option(PlimProtocol::ChangeOption change, Reply reply);
Event keep(PlimProtocol::KeepValue value, Reply reply);
Event shelve(std::vector<std::string> names, std::optional<std::string> collection, Reply reply);

}  // namespace plim_host::MenuPicks
