#pragma once

#include <cstdint>
#include <string>

#include "PlimProtocol/Messages/Fill.h"

/// What devices ask of the vault. Each returns at once and answers that device when it is there.
namespace plim_host {

struct Host;

void sendFillTarget(Host& host, uint64_t link);
/// An input: nobody but the person on a device may send it.
void fillField(Host& host, PlimProtocol::FillValue pick, uint64_t link);
void sendNote(Host& host, std::string name, uint64_t link);

}  // namespace plim_host
