#pragma once

#include "Desktop/TextReader/TextReader.h"

namespace Desktop {

/// A word as the recogniser gives it.
struct ReadWord {
  struct Symbol {
    std::string text;
    Rectangle box;
  };

  Rectangle box;
  std::vector<Symbol> symbols;
};

/// Puts words together that stand beside each other, and the pieces of words that fell apart. From top to bottom.
std::vector<TextLine> linesOf(std::vector<ReadWord> words);

}  // namespace Desktop
