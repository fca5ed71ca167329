#pragma once

#include "PlimCore/Vault/MoveNotes.h"

/// Notes of moves that are kept in memory; a digest is the item itself.
struct MemoryMoveNotes : PlimCore::MoveNotes {
  std::string digest(const PlimCore::StoredItem& item) const override {
    return Base::toJSON(item.item).encoded() + item.value;
  }
  std::map<std::string, Left> load() override { return places; }
  void save(const std::map<std::string, Left>& now) override { places = now; }

  std::map<std::string, Left> places;
};
