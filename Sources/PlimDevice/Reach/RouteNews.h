#pragma once

#include "Base/Files/Files.h"

namespace System {

/// Tells when this machine's interfaces, addresses or routes change. Throws NetError when the system does not tell.
class RouteNews {
 public:
  RouteNews();

  /// Readable when something has changed since `forget`.
  int descriptor() const { return socket_.get(); }
  void forget() const;

 private:
  Base::Descriptor socket_;
};

}  // namespace System
