#include "Corpus.h"

#include <array>
#include <map>
#include <random>
#include <stdexcept>

#include "Base/Text/Coding.h"
#include "Base/Text/Hash.h"
#include "Base/Text/Text.h"

namespace {

constexpr std::string_view upper = "ABCDEFGHIJKLMNOPQRSTUVWXYZ", lower = "abcdefghijklmnopqrstuvwxyz",
                           digits = "0123456789";

std::string alphabet(std::string_view name) {
  const std::string letters = std::string(upper) + std::string(lower) + std::string(digits);
  const std::map<std::string_view, std::string> all = {{"hex", "0123456789abcdef"},
                                                       {"HEX", "0123456789ABCDEF"},
                                                       {"digits", std::string(digits)},
                                                       {"low", std::string(lower) + std::string(digits)},
                                                       {"caps", std::string(upper) + "234567"},
                                                       {"letters", letters},
                                                       {"base64", letters + "+/"},
                                                       {"url", letters + "-_"},
                                                       {"hangul", "강산바람구름나무거북이고래별빛달밤숲길돌담"},
                                                       {"plainsigns", letters + "!#%*+-.:=?@^_~"},
                                                       {"signs", letters + "!#$%&()*+,-./:;<=>?@[]^_{|}~"}};
  auto found = all.find(name);
  if (found == all.end()) throw std::invalid_argument("no such alphabet: " + std::string(name));
  return found->second;
}

std::string part(std::string_view text, std::mt19937& random) {
  if (!text.starts_with('*')) return std::string(text);
  const size_t colon = text.find(':');
  const std::string_view name = text.substr(1, colon - 1);
  const int64_t count = *Base::wholeNumber(text.substr(colon + 1));
  std::string out;
  if (name == "login") return Base::base64("ann:" + part("*signs:" + std::to_string(count), random));
  const std::string from = alphabet(name);
  const size_t bytes = name == "hangul" ? 3 : 1;  // of a character
  for (int64_t left = count; left > 0; left--) out += from.substr(random() % (from.size() / bytes) * bytes, bytes);
  return out;
}

}  // namespace

Expected drawn(const Sample& sample, uint32_t round) {
  constexpr std::string_view open = "«", close = "»", openOther = "‹", closeOther = "›";
  std::mt19937 random(static_cast<uint32_t>(Base::hash(sample.text)) + round);
  Expected expected;
  for (size_t at = 0; at < sample.text.size();) {
    const std::string_view rest = sample.text.substr(at);
    const bool isSecret = rest.starts_with(open);
    if (!isSecret && !rest.starts_with(openOther)) {
      expected.text += sample.text[at++];
      continue;
    }
    const std::string_view begin = isSecret ? open : openOther, end = isSecret ? close : closeOther;
    const size_t to = rest.find(end);
    const size_t from = expected.text.size();
    for (std::string_view each : Base::split(rest.substr(begin.size(), to - begin.size()), '|', true)) {
      expected.text += part(each, random);
    }
    if (isSecret) expected.secrets.push_back({from, expected.text.size()});
    at += to + end.size();
  }
  return expected;
}

std::vector<std::string> vaultOfCorpus() {
  return {"pine-Kettle-42-moon", "Tr0ub&dor/3\"x", "8Lq.vz+Rt2#kW", "정원의돌멩이7", "4711", "korb-und-deckel", "Zx9"};
}

std::vector<Sample> corpus() {
  std::vector<Sample> all;
  for (auto samples :
       {shellSamples(), codeSamples(), dataSamples(), letterSamples(), koreanSamples(), mixedSamples(), keySamples()}) {
    all.insert(all.end(), samples.begin(), samples.end());
  }
  return all;
}
