#pragma once

#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

namespace PlimCore {

/// Which ends of host names are public: anyone may register a name of their own below them. So it tells which hosts
/// belong to one site. It never changes.
class PublicSuffixes {
 public:
  /// Rules as the Public Suffix List writes them ("com", "*.ck", "!www.ck"), between white space and without comments.
  explicit PublicSuffixes(std::string_view rules);
  /// The system's list, read at the first use. Where there is none, every host is a site of its own.
  static const PublicSuffixes& standard();

  /// The public suffix of a host and one label more. An address, and a public suffix itself, is returned whole.
  std::string registrable(std::string_view host) const;
  /// How many labels at a host's end are its public suffix.
  size_t suffixLength(const std::vector<std::string_view>& labels) const;
  /// An address in numbers, not a name.
  static bool isAddress(std::string_view host);

 private:
  void add(std::string_view rule);

  std::unordered_set<std::string> exact_, wild_, exceptions_;
};

}  // namespace PlimCore
