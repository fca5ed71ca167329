#include "System/QUIC/Memory.h"

#include <cstdlib>

namespace System::QUIC {

Memory::~Memory() {
  while (Piece* piece = first_) {
    remove(piece);
    std::free(piece);
  }
}

void* Memory::add(Piece* piece) {
  if (!piece) return nullptr;
  *piece = {nullptr, first_};
  if (first_) first_->before = piece;
  first_ = piece;
  return piece + 1;
}

void Memory::remove(Piece* piece) {
  (piece->before ? piece->before->next : first_) = piece->next;
  if (piece->next) piece->next->before = piece->before;
}

void* Memory::take(size_t size, void* memory) {
  if (__builtin_add_overflow(size, sizeof(Piece), &size)) return nullptr;
  return static_cast<Memory*>(memory)->add(static_cast<Piece*>(std::malloc(size)));
}

void* Memory::takeEmpty(size_t count, size_t size, void* memory) {
  if (__builtin_mul_overflow(count, size, &size) || __builtin_add_overflow(size, sizeof(Piece), &size)) return nullptr;
  return static_cast<Memory*>(memory)->add(static_cast<Piece*>(std::calloc(1, size)));
}

void* Memory::resize(void* piece, size_t size, void* memory) {
  if (!piece) return take(size, memory);
  if (__builtin_add_overflow(size, sizeof(Piece), &size)) return nullptr;
  auto& all = *static_cast<Memory*>(memory);
  Piece* const old = static_cast<Piece*>(piece) - 1;
  all.remove(old);
  if (void* moved = std::realloc(old, size)) return all.add(static_cast<Piece*>(moved));
  all.add(old);
  return nullptr;
}

void Memory::giveBack(void* piece, void* memory) {
  if (!piece) return;
  Piece* const old = static_cast<Piece*>(piece) - 1;
  static_cast<Memory*>(memory)->remove(old);
  std::free(old);
}

}  // namespace System::QUIC
