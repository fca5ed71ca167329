#include "plim-host/Devices/VaultMessages.h"

#include "PlimHost/Fill/FieldFill.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DeviceScreen.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostVault.h"
#include "plim-host/Loop/NotesRead.h"

namespace plim_host {
namespace {

using PlimProtocol::MessageKind;

/// `work` makes the message, away from the loop; it gets the device as it was when it asked.
template <class Work>
void answer(Host& host, uint64_t link, MessageKind kind, Work work) {
  const Client* asking = host.client(link);
  if (!asking) return;
  host.work.start(
      [post = host.post, link, kind, work = std::move(work), device = asking->name, language = asking->language] {
        std::string message = PlimProtocol::JSONWire::encode(work(device, language));
        post({"vaultAnswer", [link, kind, message = std::move(message)](Host& host) {
                if (const Client* client = host.client(link)) client->send(kind, message);
              }});
      });
}

}  // namespace

void sendFillTarget(Host& host, uint64_t link) {
  answer(host, link, MessageKind::fillTarget,
         [&fill = host.fieldFill, screen = host.screen](const std::string&, PlimWords::Lang language) {
           if (screen) screen->comeToFront();
           return fill.target(language);
         });
}

void fillField(Host& host, PlimProtocol::FillValue pick, uint64_t link) {
  answer(host, link, MessageKind::fillTarget,
         [&fill = host.fieldFill, screen = host.screen, pick = std::move(pick)](const std::string& device,
                                                                                PlimWords::Lang language) {
           if (screen) screen->comeToFront();
           return fill.fill(pick, device, language);
         });
}

void sendNote(Host& host, std::string name, uint64_t link) {
  // The phone had its owner agree, as for a value.
  if (!host.vault.gate->isOpen()) host.vault.gate->open();
  answer(host, link, MessageKind::noteText,
         [&fill = host.fieldFill, name = std::move(name), read = notesRead(host, link)](const std::string& device,
                                                                                        PlimWords::Lang language) {
           PlimProtocol::NoteText note = fill.note(name, device, language);
           if (note.text) read->add(name, *note.text);
           return note;
         });
}

}  // namespace plim_host
