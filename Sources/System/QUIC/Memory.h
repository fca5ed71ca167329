#pragma once

#include <ngtcp2/ngtcp2.h>

#include <cstddef>

namespace System::QUIC {

/// What the library takes for one connection. It loses some of it where parts of a lost message arrived after all; that
/// too is given back with this.
class Memory {
 public:
  Memory() = default;
  Memory(const Memory&) = delete;
  Memory& operator=(const Memory&) = delete;
  ~Memory();

  const ngtcp2_mem* calls() const { return &calls_; }

 private:
  /// Stands before each piece.
  struct alignas(std::max_align_t) Piece {
    Piece* before;
    Piece* next;
  };

  static void* take(size_t size, void* memory);
  static void* takeEmpty(size_t count, size_t size, void* memory);
  static void* resize(void* piece, size_t size, void* memory);
  static void giveBack(void* piece, void* memory);
  void* add(Piece* piece);
  void remove(Piece* piece);

  Piece* first_ = nullptr;
  const ngtcp2_mem calls_{this, take, giveBack, takeEmpty, resize};
};

}  // namespace System::QUIC
