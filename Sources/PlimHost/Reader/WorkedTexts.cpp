#include "PlimHost/Reader/WorkedTexts.h"

#include <algorithm>
#include <map>

#include "Base/Text/Text.h"
#include "Base/Time/Clock.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Apps/Apps.h"
#include "PlimCore/Records/StepResult.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimHost/Reader/AXReader.h"

namespace plim_host {

using Desktop::Element;
using PlimCore::CoveredText;

namespace {

/// What is there to be chosen: a step on it may bring another text into a field.
bool isChoice(std::string_view role) {
  constexpr std::string_view roles[] = {"AXRow",   "AXCell", "AXTab",   "AXLink",
                                        "AXImage", "AXList", "AXTable", "AXOutline"};
  return std::ranges::count(roles, role) > 0;
}

PlimCore::TextSource sourceOf(AXReader& reader, const Element& element, const Desktop::Properties& its) {
  return PlimCore::TextSource::element(its.ownRole(), {.app = reader.owner(element).id});
}

/// Whether the selection ends within one of the values.
bool cuts(Desktop::TextRange selection, std::string_view text, const std::vector<Base::Range>& hidden) {
  const auto place = [&](size_t at) { return std::ssize(Base::codePoints(text.substr(0, at))); };
  const int64_t from = selection.from, to = from + selection.length;
  return selection.length > 0 && std::ranges::any_of(hidden, [&](const Base::Range& each) {
           const int64_t begin = place(each.from), end = place(each.to);
           return from < end && to > begin && (from > begin || to < end);
         });
}

bool selectsPartOfValue(AXReader& reader, const Element& element) {
  const Desktop::Properties its = reader.accessibility().readContents(element);
  if (!its.value || its.concealed) return false;
  const std::vector<Base::Range> hidden = reader.services().filter.spans(*its.value, sourceOf(reader, element, its));
  const auto selection = hidden.empty() ? std::nullopt : reader.accessibility().selection(element).value;
  return selection && cuts(*selection, *its.value, hidden);
}

}  // namespace

/// Judges what the step has left behind when it ends.
class WorkedTexts::Step {
 public:
  Step(WorkedTexts& all, std::vector<Text> texts, std::vector<Text> concealed, std::string written, bool chooses,
       std::optional<int32_t> copies)
      : all_(all),
        texts_(std::move(texts)),
        concealed_(std::move(concealed)),
        written_(std::move(written)),
        chooses_(chooses),
        copies_(copies) {}
  Step(const Step&) = delete;
  Step& operator=(const Step&) = delete;

  ~Step() {
    const double now = Base::monotonicClock().now();
    Desktop::Accessibility& accessibility = all_.reader_.accessibility();
    if (copies_) accessibility.concealCopies(*copies_, began_, now + 1);
    std::vector<Element> fields;
    for (const Text& each : texts_) {
      accessibility.watch(each.field, opening(each), now + PlimCore::effectTime);
      fields.push_back(each.field);
    }
    const std::vector<Desktop::Properties> after = accessibility.readContents(fields);
    const auto isConcealed = [](const Desktop::Properties& each) { return each.concealed; };
    if (std::ranges::any_of(after, isConcealed)) {
      PlimCore::StepResult::note(&PlimCore::StepResult::opened);
    }
    for (const Text& each : concealed_) {
      const Desktop::Properties its = accessibility.readContents(each.field);
      if (its.value) opening(each)(*its.value);
    }
  }

 private:
  std::function<bool(const std::string&)> opening(const Text& text) const {
    return [text = text, written = written_, chooses = chooses_, &all = all_](const std::string& now) {
      return all.book_.isOpened(text.field, text.covered, all.covered(now, text.source), written, chooses);
    };
  }

  WorkedTexts& all_;
  const std::vector<Text> texts_;
  const std::vector<Text> concealed_;  ///< agents read nothing there, and could still save it
  const std::string written_;
  const bool chooses_;
  const std::optional<int32_t> copies_;  ///< the process in which a part of a value was selected
  const double began_ = Base::monotonicClock().now();
};

WorkedTexts::~WorkedTexts() {
  for (const Element& each : book_.fields()) reader_.accessibility().watch(each, {}, 0);  // nobody judges any more
}

std::shared_ptr<const void> WorkedTexts::watch(const std::vector<Element>& fields, const Element& on,
                                               std::string written, const std::function<bool()>& carries) {
  forgetEnded();
  checkWhole(on.program(), carries);
  std::vector<Element> all = fields;
  for (const Element& field : fields) {
    for (const Element& each : known(field.program())) {
      if (std::ranges::count(all, each) == 0) all.push_back(each);
    }
  }
  Desktop::Accessibility& accessibility = reader_.accessibility();
  const std::vector<Desktop::Properties> its = accessibility.readContents(all);
  std::vector<Text> texts, concealed;
  std::optional<int32_t> copies;
  bool chooses = false;
  for (size_t i = 0; i < all.size(); i++) {
    if (all[i] == on) chooses = isChoice(its[i].role);
    if (!its[i].value) continue;
    const PlimCore::TextSource source = sourceOf(reader_, all[i], its[i]);
    if (its[i].concealed) {
      Text text{all[i], source, book_.remember(all[i], covered(*its[i].value, source))};
      if (text.covered.holdsAny()) concealed.push_back(std::move(text));
      continue;
    }
    const std::vector<Base::Range> hidden = reader_.services().filter.spans(*its[i].value, source);
    if (!hidden.empty() && std::ranges::count(fields, all[i]) > 0) {
      const auto selection = accessibility.selection(all[i]).value;
      const std::optional<int32_t> pid = accessibility.pid(all[i]);
      const double now = Base::monotonicClock().now();
      if (pid) accessibility.concealCopies(*pid, now, now);  // the time of the step before is over
      const bool isCut = selection && cuts(*selection, *its[i].value, hidden);
      if (isCut) copies = pid;
      if (isCut && all[i].program() == on.program() && carries()) {
        throw PlimCore::AgentError(
            "a part of a value that you do not see is selected there, and this could show it elsewhere; select all of "
            "it or nothing first, as with an arrow key. Nothing was done");
      }
    }
    const bool isTerminal = its[i].subrole == "AXTerminal";  // work goes on there
    Text text{all[i], source, book_.remember(all[i], covered(*its[i].value, source))};
    if (!isTerminal && text.covered.holdsAny()) texts.push_back(std::move(text));
  }
  book_.step(written, [&](const Element& each) { return each.program() == on.program(); });
  if (texts.empty() && concealed.empty() && !copies) return nullptr;
  return std::make_shared<Step>(*this, std::move(texts), std::move(concealed), std::move(written), chooses, copies);
}

void WorkedTexts::forgetEnded() {
  std::map<std::string, Element> programs;  // with one of their fields
  for (const auto& all : {book_.fields(), book_.leftOpen()}) {
    for (const Element& each : all) programs.emplace(each.program(), each);
  }
  for (const auto& [program, field] : programs) {
    bool isThere = false;
    const bool isTold = reader_.accessibility().isTold([&] { isThere = bool(reader_.accessibility().pid(field)); });
    if (isTold && !isThere) book_.forget([&program](const Element& each) { return each.program() == program; });
  }
}

void WorkedTexts::checkWhole(const std::string& program, const std::function<bool()>& carries) {
  std::vector<Element> all = book_.leftOpen();
  std::erase_if(all, [&](const Element& each) { return each.program() != program; });
  if (all.empty() || !carries()) return;
  for (const Element& each : all) {
    const Desktop::Properties its = reader_.accessibility().readContents(each);
    const auto now = its.value ? std::optional(covered(*its.value, sourceOf(reader_, each, its))) : std::nullopt;
    // A program that is busy tells nothing new.
    if (!its.answered || book_.isLeftOpen(each, now)) {
      throw PlimCore::AgentError(
          "a value that you do not see is no longer whole in a text there, and this could save or show it; undo your "
          "change with ctrl+z, or remove all of the value, first. Nothing was done");
    }
  }
}

CoveredText WorkedTexts::covered(std::string_view text, const PlimCore::TextSource& source) {
  return book_.covered(text, reader_.services().filter.spans(text, source));
}

std::vector<Element> WorkedTexts::known(const std::string& program) {
  std::vector<Element> fields = reader_.coveredFields(program);
  for (const Element& each : book_.fields()) {
    if (each.program() == program && std::ranges::count(fields, each) == 0) fields.push_back(each);
  }
  return fields;
}

bool selectsPartOfValue(AXReader& reader, int32_t pid) {
  const auto application = reader.accessibility().application(pid);
  const auto focused = application ? reader.accessibility().focused(*application).value : std::nullopt;
  return focused && selectsPartOfValue(reader, *focused);
}

std::optional<std::string> openSelection(AXReader& reader, const Element& field) {
  const Desktop::Properties its = reader.accessibility().readContents(field);
  if (!its.value || its.concealed || its.role == "AXSecureTextField") return std::nullopt;
  const std::optional<Desktop::TextRange> selection = reader.accessibility().selection(field).value;
  const std::u32string points = Base::codePoints(*its.value);
  if (!selection || selection->length <= 0 || selection->from < 0) return std::nullopt;
  const auto from = static_cast<size_t>(selection->from), length = static_cast<size_t>(selection->length);
  if (from + length > points.size()) return std::nullopt;
  const std::string text = Base::utf8(points.substr(from, length));
  const size_t begin = Base::utf8(points.substr(0, from)).size(), end = begin + text.size();
  const std::vector<Base::Range> hidden = reader.services().filter.spans(*its.value, sourceOf(reader, field, its));
  const bool isOpen =
      std::ranges::none_of(hidden, [&](const Base::Range& each) { return each.from < end && each.to > begin; });
  return isOpen ? std::optional(text) : std::nullopt;
}

}  // namespace plim_host
