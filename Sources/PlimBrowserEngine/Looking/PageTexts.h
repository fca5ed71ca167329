#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimBrowserEngine/Reading/PageTree.h"
#include "PlimCore/Secrets/TextSource.h"
#include "PlimCore/Secrets/WorkedBook.h"

namespace PlimCore {
class SecretFilter;
}

namespace PlimBrowserEngine {

/// Keeps agents from reading a hidden value by changing the text of a page that it stands in: what a step of theirs
/// leaves behind decides, whatever changed the text. Any thread.
class PageTexts {
 public:
  explicit PageTexts(const PlimCore::SecretFilter& filter) : filter_(filter) {}

  /// A step of an agent begins in a tab. `written`: the text that it puts in; `chooses`: it is aimed at what may bring
  /// another text into a field, as a link.
  void step(const std::string& tab, std::string written, bool chooses);
  /// To be told what a field of the tab holds before anybody reads it. True when the last step has opened a value
  /// there.
  bool isOpened(const std::string& tab, const PageNode& field, std::string_view text, const PlimCore::TextPlace& at);
  /// Those fields of the tab in which a value stands, or stood.
  std::vector<PageNode> fields(const std::string& tab) const { return in(tab, book_.fields()); }
  /// Those in which an agent has left a value open, which whoever saves the page would show.
  std::vector<PageNode> leftOpen(const std::string& tab) const { return in(tab, book_.leftOpen()); }
  /// Whether that is still so, by what the field holds now; none when it is gone. Forgets it otherwise.
  bool isLeftOpen(const std::string& tab, const PageNode& field, const std::optional<std::string>& text,
                  const PlimCore::TextPlace& at);
  /// Whether the text between two others, of which it was copied, is a part of a hidden value.
  bool isPartOfValue(const std::string& before, const std::string& copied, const std::string& behind,
                     const PlimCore::TextPlace& at) const;

 private:
  using Field = std::pair<std::string, PageNode>;  ///< with its tab
  struct Step {
    double at = 0;  ///< on the monotonic clock
    std::string written;
    bool chooses = false;
  };

  static std::vector<PageNode> in(const std::string& tab, const std::vector<Field>& all);
  PlimCore::CoveredText covered(std::string_view text, const PlimCore::TextPlace& at);

  const PlimCore::SecretFilter& filter_;
  PlimCore::WorkedBook<Field> book_;
  Base::Monitor monitor_;
  std::map<std::string, Step> steps_ GUARDED_BY(monitor_);  // the last one of each tab
};

}  // namespace PlimBrowserEngine
