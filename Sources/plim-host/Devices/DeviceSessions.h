#pragma once

#include <memory>
#include <string>

#include "PlimLink/QUICLink.h"
#include "plim-host/Loop/Event.h"

namespace PlimProtocol {
struct Goodbye;
}

/// The sessions of phones and tablets that are paired.
namespace plim_host {

struct Host;
class PictureFlow;

/// Something happened on a device's link.
void deviceHeard(Host& host, const std::shared_ptr<PlimLink::QUICLink>& link, const PlimLink::LinkEvent& event);

/// The device is paired: it becomes a client and hears how things stand.
void accept(Host& host, uint64_t number, const std::shared_ptr<PlimLink::VideoTransport>& link,
            const std::optional<std::string>& key);
/// Ends the silent links of devices that went on over a newer one: they come back to none, and pictures for them would
/// hold up those for the newer.
void leaveOldLinks(Host& host);

/// The session ends; the link is left as it is.
void leave(Host& host, uint64_t link, const std::string& reason);

/// The same for a device that is to go: nothing that it still sends counts.
void turnOut(Host& host, uint64_t link, const PlimProtocol::Goodbye& goodbye, const std::string& reason);

/// Who has the cards that are shown may have changed: agents wait for an answer only while somebody could give one.
void noteAudience(Host& host);

/// What devices show has changed: the picture is made only while somebody looks at it.
void watchersChanged(Host& host);

/// A picture for all devices that look; `flow` has heard that it was encoded.
Event pictured(std::shared_ptr<const PlimProtocol::VideoFrame> frame, std::shared_ptr<PictureFlow> flow);
/// Has the encoder make a keyframe, unless one is on its way.
void wantKeyframe(Host& host);

}  // namespace plim_host
