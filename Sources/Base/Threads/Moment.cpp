#include "Base/Threads/Moment.h"

#include <atomic>
#include <cstdint>
#include <utility>

namespace Base::Moment {
namespace {

std::atomic<uint64_t> common = 0;  // moments that ended for all threads

struct Memory {
  int keeping = 0;  ///< how many want it
  uint64_t common = 0;
  std::any kept;
};
thread_local Memory own;

}  // namespace

Keeping::Keeping() { own.keeping++; }
Keeping::~Keeping() {
  if (--own.keeping == 0) own.kept.reset();
}

void passes() { own.kept.reset(); }
void changes() { common++; }

std::any* memory() {
  if (own.keeping == 0) return nullptr;
  const uint64_t now = common;
  if (std::exchange(own.common, now) != now) own.kept.reset();
  return &own.kept;
}

}  // namespace Base::Moment
