#pragma once

#include <optional>
#include <vector>

#include "PlimCore/Person/PersonPrompt.h"
#include "PlimMCP/Approval/CardDesk.h"
#include "PlimProtocol/Messages/PromptCards.h"
#include "plim-host/Loop/Event.h"

/// The cards on devices: the host's own (`Host::cards`) and those for prompts of the system.
namespace plim_host {

struct Client;
struct Host;
struct PlimCard;

/// Puts a card of the host on every device, and keeps it for those that come later.
void putCard(Host& host, PlimCard card);
/// Takes it off them all; missing when it is not up.
std::optional<PlimCard> takeCard(Host& host, int64_t id);

/// The person is asked something.
Event cardAsked(PlimMCP::DeskCard card);
/// It was answered, ran out or was taken back. `number` is the desk's.
Event cardGone(int64_t number);
/// The vault was locked: cards that need it open ask anew, so that their yes asks for the owner first.
Event vaultLocked();

/// Every open card, in the device's language.
void sendCards(const Host& host, const Client& client);

/// A device is gone that counted as connected for as long as it was merely silent. Cards from then wake it now.
void wakeForMissed(Host& host, const Client& gone);

/// Whether any device can still answer it.
bool isUp(const Host& host, int64_t card);
/// The person pressed a button; `who` is the device's name.
void cardChosen(Host& host, const PlimProtocol::PromptChoice& choice, const std::string& who,
                const std::optional<std::string>& key = {});

/// All prompts of the system that wait for the person now.
Event promptsRead(std::vector<PlimCore::PersonPrompt> prompts);

}  // namespace plim_host
