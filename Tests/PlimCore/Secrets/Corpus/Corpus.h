#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Text/Pattern.h"

/// Texts as agents meet them, in which the secrets are marked. Nothing in them is real: «...» is a secret, ‹...› only
/// looks like one. Both are made of parts with "|" between them; a part such as *hex:40 stands for so many characters
/// of an alphabet, drawn anew for each place. So no text in this folder holds a whole key.
struct Sample {
  std::string_view kind;
  std::string_view text;
};

struct Expected {
  std::string text;
  std::vector<Base::Range> secrets;
};
/// The text with all its parts drawn, and where the secrets stand in it. Each round draws others.
Expected drawn(const Sample& sample, uint32_t round = 0);

/// The values that are kept in the vault of the texts.
std::vector<std::string> vaultOfCorpus();

std::vector<Sample> corpus();

// By subject, each in a file of its own.
std::span<const Sample> shellSamples();
std::span<const Sample> codeSamples();
std::span<const Sample> dataSamples();
std::span<const Sample> letterSamples();
std::span<const Sample> koreanSamples();
std::span<const Sample> mixedSamples();
std::span<const Sample> keySamples();
