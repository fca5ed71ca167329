#include "plim-host/OwnWindows/HostWindows.h"

#include "System/Library.h"
#include "plim-host/OwnWindows/QtScale.h"

namespace plim_host {

std::unique_ptr<HostWindows> HostWindows::open() {
  static const System::Library library = System::Library::own("plim-host-windows.so");
  const QtScale scale;
  return std::unique_ptr<HostWindows>(library.get<HostWindows*()>("openHostWindows")());
}

}  // namespace plim_host
