#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace PlimCore {

/// What a list of advertising rules says about elements to hide; its rules about addresses are not used.
struct HidingRules {
  using Selectors = std::vector<std::string>;
  using BySite = std::map<std::string, Selectors, std::less<>>;

  Selectors generic;  ///< on every site
  BySite site;
  BySite allowed;  ///< not on this site

  HidingRules() = default;
  explicit HidingRules(std::string_view list);
  bool operator==(const HidingRules&) const = default;
};

/// Hides noise in the pages that agents read.
class NoiseFilter {
 public:
  virtual ~NoiseFilter() = default;
  /// The style sheet for a page of that host; empty when nothing is hidden.
  virtual std::string styles(std::string_view host) const = 0;
};

class NoNoise : public NoiseFilter {
 public:
  std::string styles(std::string_view) const override { return {}; }
};

class ListNoise : public NoiseFilter {
 public:
  explicit ListNoise(std::shared_ptr<const HidingRules> rules) : rules_(std::move(rules)) {}
  std::string styles(std::string_view host) const override;

 private:
  std::shared_ptr<const HidingRules> rules_;
};

}  // namespace PlimCore
