#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Desktop/Accessibility/Element.h"
#include "PlimCore/Secrets/TextSource.h"
#include "PlimCore/Secrets/WorkedBook.h"

namespace plim_host {

class AXReader;

/// Keeps agents from reading a hidden value by changing the text that it stands in: what a step of theirs leaves behind
/// decides, whatever changed the text. Where it opened a value, the field is concealed, and agents do nothing in that
/// program but edit until the value is whole again or gone. A part of one that a program copies meanwhile counts as
/// concealed too. Any thread.
class WorkedTexts {
 public:
  explicit WorkedTexts(AXReader& reader) : reader_(reader) {}
  ~WorkedTexts();

  /// To be called before an agent's step, which lasts as long as what this gives; with its end `StepResult::opened` is
  /// noted when a field was concealed. `fields`: where the step works; `on`: that of them which it is aimed at;
  /// `written`: the text that it puts in; `carries`: whether it could bring elsewhere what is selected or stands there.
  /// Null when there is nothing to see to. Throws a PlimCore::AgentError when the step could bring a part of a hidden
  /// value to where nothing knows it: into a file, a field to search in, a menu.
  std::shared_ptr<const void> watch(const std::vector<Desktop::Element>& fields, const Desktop::Element& on,
                                    std::string written, const std::function<bool()>& carries);
  /// Throws one while an agent has left a value open in a text of that program.
  void checkWhole(
      const std::string& program, const std::function<bool()>& carries = [] { return true; });

 private:
  class Step;
  struct Text {
    Desktop::Element field;
    PlimCore::TextSource source;
    PlimCore::CoveredText covered;
  };
  /// What programs showed that have ended is kept no longer: it holds values.
  void forgetEnded();
  PlimCore::CoveredText covered(std::string_view text, const PlimCore::TextSource& source);
  /// The fields of a program in which a value stands, or stood.
  std::vector<Desktop::Element> known(const std::string& program);
  AXReader& reader_;
  PlimCore::WorkedBook<Desktop::Element> book_;
};

/// Whether a part of a hidden value is selected where that process has the keyboard: nothing would know it as one.
bool selectsPartOfValue(AXReader& reader, int32_t pid);
/// What is selected in the field, as long as agents can read all of it there.
std::optional<std::string> openSelection(AXReader& reader, const Desktop::Element& field);

}  // namespace plim_host
