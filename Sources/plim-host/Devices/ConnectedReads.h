#pragma once

#include "Base/Threads/Task.h"
#include "PlimHost/Stream/ClipboardWatch.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Event.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

class AXReader;
class DeviceScreen;
struct HostDesktop;

/// Looks at the desktop again and again for devices: pointer, windows, clipboard and prompts. What it sees becomes
/// events (DeviceNews.h). It runs only while a device is connected.
class ConnectedReads {
 public:
  /// References outlive it.
  struct Services {
    const PlimCore::Policy& policy;
    HostDesktop& desktop;
    AXReader& reader;
    const DeviceScreen* screen;  ///< may be missing
    PlimWords::Lang language;
  };
  /// Its end waits for readings that are under way, each as long as the slowest application takes to answer.
  ConnectedReads(const Services& services, const Post& post);

 private:
  Base::Task pointer_, windows_;
  ClipboardWatch clipboard_;
  Base::Task prompts_;
};

/// For the first device that comes, and when the last one has gone. Neither waits.
void startReads(Host& host);
void endReads(Host& host);

}  // namespace plim_host
