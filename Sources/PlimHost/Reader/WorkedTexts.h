#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Desktop/Accessibility/Element.h"
#include "PlimCore/Secrets/CoveredText.h"
#include "PlimCore/Secrets/TextSource.h"

namespace plim_host {

class AXReader;

/// Keeps agents from reading a hidden value by changing the text that it stands in: what a step of theirs leaves behind
/// decides, whatever changed the text. Where it opened a value, the field is concealed. A part of one that a program
/// copies meanwhile counts as concealed too. Any thread.
class WorkedTexts {
 public:
  explicit WorkedTexts(AXReader& reader) : reader_(reader) {}
  ~WorkedTexts();

  /// To be called before an agent's step, which lasts as long as what this gives; with its end `CallStep::opened` is
  /// noted when a field was concealed. `fields`: where the step works; `on`: that of them which it is aimed at;
  /// `written`: the text that it puts in. Null when there is nothing to see to.
  std::shared_ptr<const void> watch(const std::vector<Desktop::Element>& fields, const Desktop::Element& on,
                                    std::string written);

 private:
  class Step;
  struct Text {
    Desktop::Element field;
    PlimCore::TextSource source;
    PlimCore::CoveredText covered;
  };
  PlimCore::CoveredText covered(std::string_view text, const PlimCore::TextSource& source);
  /// The fields of a program in which a value stands, or stood.
  std::vector<Desktop::Element> known(const std::string& program);
  /// A text with what is remembered of its field.
  PlimCore::CoveredText remembered(const Desktop::Element& field, PlimCore::CoveredText now);

  AXReader& reader_;
  Base::Monitor monitor_;
  std::unordered_map<Desktop::Element, PlimCore::CoveredText> texts_ GUARDED_BY(monitor_);
  PlimCore::WrittenText written_ GUARDED_BY(monitor_);
};

/// Whether a part of a hidden value is selected where that process has the keyboard: nothing would know it as one.
bool selectsPartOfValue(AXReader& reader, int32_t pid);

}  // namespace plim_host
