#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "PlimHost/Keys/RecordFile.h"

namespace plim_host {

/// What a sub-command says that lists the credentials in a book, or cuts them off.
struct BookCommand {
  std::string_view word;     ///< the sub-command
  std::string_view one;      ///< a credential
  std::string_view none;     ///< the book is empty
  std::string_view unknown;  ///< before an id that is not in the book
  std::string_view refused;  ///< after what was cut off

  /// Gives the exit status. `line` describes one credential.
  template <class T, class Store>
  int run(const std::vector<std::string>& arguments, RecordFile<T, Store>& book,
          const std::function<std::string(const T&)>& line) const {
    if (arguments.empty()) {
      std::vector<std::string> lines;
      for (const T& each : book.load()) lines.push_back(line(each));
      return list(lines);
    }
    if (arguments[0] != "revoke" || arguments.size() < 2) return usage();
    const std::string& id = arguments[1];
    size_t cut = 0;
    const bool kept = id == "all" ? book.clear(cut) : book.change([&](std::vector<T>& all) {
      cut = std::erase_if(all, [&](const T& each) { return each.id == id; });
    });
    return revoked(id, kept, cut);
  }

 private:
  int list(const std::vector<std::string>& lines) const;
  int usage() const;
  int revoked(const std::string& id, bool kept, size_t cut) const;
};

}  // namespace plim_host
