#include "Desktop/Accessibility/RichText.h"

#include <atspi/atspi-constants.h>
#include <glib.h>

#include <algorithm>
#include <memory>
#include <vector>

#include "Base/Text/Text.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Values.h"

namespace Desktop::RichText {

namespace {

constexpr std::string_view mark = "\uFFFC";
constexpr size_t mostParts = 2000;

struct Part {
  Element element;
  uint32_t role = 0;
  std::string text;
  std::vector<Part> parts = {};

  /// With what is in it.
  std::string whole() const {
    std::string whole;
    auto part = parts.begin();
    size_t from = 0;
    for (size_t at; (at = text.find(mark, from)) != text.npos; from = at + mark.size()) {
      whole += text.substr(from, at - from);
      // Plain words have no mark: they are in the text.
      part = std::find_if(part, parts.end(), [](const Part& each) { return each.role != ATSPI_ROLE_STATIC; });
      if (part == parts.end()) continue;
      const bool inLine = part->role == ATSPI_ROLE_LINK || part->role == ATSPI_ROLE_IMAGE;
      if (!inLine && !whole.empty() && !whole.ends_with('\n')) whole += '\n';
      whole += part->whole();
      if (!inLine) whole += '\n';
      part++;
    }
    whole += text.substr(from);
    if (!parts.empty() && whole.ends_with('\n')) whole.pop_back();
    return whole;
  }
};

/// Reads the parts of a text level by level.
class Reader : public std::enable_shared_from_this<Reader> {
 public:
  Reader(Conversation& conversation, Part top, std::function<void(std::optional<std::string>)> done)
      : conversation_(conversation), top_(std::move(top)), done_(std::move(done)) {}

  void begin() { askParts(top_); }

 private:
  void askParts(Part& of) {
    ask(of.element, Bus::getChildren, nullptr, [this, &of](GVariant* values) {
      std::vector<Element> children = Values::elements(values);
      count_ += children.size();
      if (count_ > mostParts) return;
      for (Element& each : children) of.parts.push_back({.element = std::move(each)});
      for (Part& each : of.parts) askPart(each);
    });
  }

  void askPart(Part& part) {
    ask(part.element, Bus::getRole, nullptr,
        [&part](GVariant* values) { part.role = static_cast<uint32_t>(Values::number(values).value_or(0)); });
    ask(part.element, Bus::getText, g_variant_new("(ii)", 0, -1), [this, &part](GVariant* values) {
      part.text = Values::text(values);
      if (hasMarks(part.text)) askParts(part);
    });
  }

  void ask(const Element& whom, Method method, GVariant* arguments, std::function<void(GVariant*)> take) {
    open_++;
    conversation_.ask(whom, method, arguments,
                      [reader = shared_from_this(), take = std::move(take)](Code, GVariant* values) {
                        take(values);
                        if (--reader->open_ == 0) reader->finish();
                      });
  }

  void finish() { done_(count_ > mostParts ? std::nullopt : std::optional(top_.whole())); }

  Conversation& conversation_;
  Part top_;
  const std::function<void(std::optional<std::string>)> done_;
  size_t count_ = 0;
  int open_ = 0;
};

}  // namespace

bool hasMarks(const std::string& text) { return text.find(mark) != text.npos; }

std::string withoutMarks(const std::string& text) { return std::string(Base::trimmed(Base::replaced(text, mark, ""))); }

void read(Conversation& conversation, const Element& element, std::string text,
          std::function<void(std::optional<std::string>)> done) {
  std::make_shared<Reader>(conversation, Part{.element = element, .text = std::move(text)}, std::move(done))->begin();
}

}  // namespace Desktop::RichText
