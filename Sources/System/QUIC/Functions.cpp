#include "System/QUIC/Functions.h"

#include "System/Library.h"

namespace System::QUIC {

#define QUIC_POINTER(name) decltype(::name)* name = nullptr;
QUIC_FUNCTIONS(QUIC_POINTER)
#undef QUIC_POINTER

void loadFunctions() {
  static const Library library = [] {
    const Library loaded("libngtcp2_crypto_gnutls.so.2");  // it needs the others, and so has their functions too
#define QUIC_POINTER(name) name = loaded.get<decltype(::name)>(#name);
    QUIC_FUNCTIONS(QUIC_POINTER)
#undef QUIC_POINTER
    return loaded;
  }();
}

}  // namespace System::QUIC
