#include "plim-host/OwnWindows/HostWindows.h"

#include "System/Library.h"

namespace plim_host {

std::unique_ptr<HostWindows> HostWindows::open() {
  static const System::Library library = System::Library::own("plim-host-windows.so");
  return std::unique_ptr<HostWindows>(library.get<HostWindows*()>("openHostWindows")());
}

}  // namespace plim_host
