#include "System/QUIC/Functions.h"

#include "System/Library.h"

namespace System::QUIC {

#define QUIC_POINTER(name) decltype(::name)* name = nullptr;
QUIC_FUNCTIONS(QUIC_POINTER)
#undef QUIC_POINTER

#define QUIC_TEXT(name) #name  // of what an earlier name stands for

void loadFunctions() {
  static const Library library = [] {
    const Library loaded(LIBRARY_ngtcp2_crypto_gnutls);  // it needs the others, and so has their functions too
#define QUIC_POINTER(name) name = loaded.get<decltype(::name)>(QUIC_TEXT(name));
    QUIC_FUNCTIONS(QUIC_POINTER)
#undef QUIC_POINTER
    return loaded;
  }();
}

}  // namespace System::QUIC
