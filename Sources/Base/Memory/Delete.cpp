#include <malloc.h>

#include <cstdlib>
#include <cstring>
#include <new>

// Overwrites all memory that C++ code frees, so that no text of the person stays behind in it. Every program of ours is
// linked with this file. The sanitizers bring their own.

#if !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer)

void operator delete(void* memory) noexcept {
  if (!memory) return;
  explicit_bzero(memory, malloc_usable_size(memory));
  std::free(memory);
}
void operator delete(void* memory, size_t) noexcept { operator delete(memory); }
void operator delete(void* memory, std::align_val_t) noexcept { operator delete(memory); }
void operator delete(void* memory, size_t, std::align_val_t) noexcept { operator delete(memory); }

#endif
