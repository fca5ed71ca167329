#pragma once

#include <functional>
#include <string>
#include <vector>

#include "PlimWords/Phrase.h"

namespace PlimWords {

/// In which the person at this machine reads: the first of their languages that plim speaks, and English where there is
/// none. Korean counts only where a font shows it.
Lang langHere(const std::vector<std::string>& tags, const std::function<bool()>& showsKorean);

}  // namespace PlimWords
