#pragma once

#include "PlimCore/Settings/BrowserPolicy.h"
#include "PlimCore/Settings/DevicePolicy.h"
#include "PlimCore/Settings/HostPolicy.h"
#include "PlimCore/Settings/LinkPolicy.h"
#include "PlimCore/Settings/ToolPolicy.h"
#include "PlimCore/Settings/VaultPolicy.h"

namespace PlimCore {

/// The system's tuning constants: the values of each room have a header of their own, and a room's code is handed its
/// own part. To change one, change its row there; nothing reads them from a file or a peer.
///
/// A service is handed `const Policy&` and keeps the reference; the program has one record, `Policy::standard()`. A
/// test makes its own, changes what it needs and lets it live longer than the service.
///
/// Durations are seconds and lengths of text are characters, unless the name or the row says otherwise: ...Ms
/// milliseconds, ...Days days, ...Kbps kilobits per second, ...Bytes bytes. A leading "~" is the home folder.
struct Policy : BrowserPolicy, DevicePolicy, HostPolicy, LinkPolicy, ToolPolicy, VaultPolicy {
  static const Policy& standard();

  Policy();
  Policy(const Policy&);
  Policy& operator=(const Policy&);
  ~Policy();
  bool operator==(const Policy&) const;
};

}  // namespace PlimCore
